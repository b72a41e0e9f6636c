// SPDX-License-Identifier: GPL-3.0-or-later
import QtQuick
import QtWebView

WebView {
    id: webView
    objectName: "tarnwickWebView"

    /// What the system draws pages with. On Linux it is a web engine, which can be told more than the view.
    readonly property Item engine: Array.from(children).find(child => child.settings) ?? null

    signal pageReady(url address)
    signal pageFailed()
    /// The player followed a link to a window of its own, which nobody opens here.
    signal windowRequested(url address)
    /// The tab key has come to the end of the page, or back to its beginning.
    signal keyboardLeft(bool forward)

    function evaluate(script) {
        runJavaScript(script)
    }

    /// A hidden page stands still, unless it loads or plays sound.
    function rest() {
        engine.lifecycleState = Math.min(engine.recommendedState, 1) // `WebEngineView.LifecycleState.Frozen`
    }

    onLoadingChanged: request => {
        if (request.status === WebView.LoadSucceededStatus)
            pageReady(request.url)
        else if (request.status === WebView.LoadFailedStatus)
            pageFailed()
    }

    Component.onCompleted: {
        const settings = engine?.settings
        if (!settings)
            return
        // Links of unknown kinds would have the desktop start programs.
        settings.unknownUrlSchemePolicy = 1 // `WebEngineSettings.DisallowUnknownUrlSchemes`
        // A page that failed is one in the history then, and the way back from it leads to the one before.
        settings.errorPageEnabled = true
        engine.focus = true
        engine.activeFocusOnTab = false // only its page, or Shift+Tab would lead from the page to the engine on Wayland
    }

    /// The tab key gets there behind the last link, and before the first one.
    component Edge: Item {
        property bool isEnd

        activeFocusOnTab: true
        onFocusChanged: {
            if (!focus)
                return
            webView.engine?.forceActiveFocus() // for the next time
            webView.keyboardLeft(isEnd)
        }
    }
    Edge { isEnd: true }
    Edge { isEnd: false }

    Connections {
        target: webView.engine
        ignoreUnknownSignals: true

        /// Without a handler, the engine writes the messages of all pages to the launcher's log.
        function onJavaScriptConsoleMessage() {}
        function onNewWindowRequested(request) {
            if (request.userInitiated)
                webView.windowRequested(request.requestedUrl)
        }
        function onRecommendedStateChanged() {
            Qt.callLater(webView.rest)
        }
        function onRenderProcessTerminated() {
            webView.pageFailed()
        }
    }
}
