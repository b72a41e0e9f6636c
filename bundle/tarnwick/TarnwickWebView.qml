// SPDX-License-Identifier: GPL-3.0-or-later
import QtQuick
import QtWebView

WebView {
    id: webView
    objectName: "tarnwickWebView"

    /// The item that renders the pages. On Linux, it is a `WebEngineView`, which has more settings than `WebView`.
    readonly property Item engine: Array.from(children).find(child => child.settings) ?? null

    property bool isBusy: false ///< has not yet run the script of `requestClose`

    /// `hasErrorStatus` is true for a page that the site itself shows instead, as wikis do for missing articles.
    signal pageReady(url address, bool hasErrorStatus)
    signal pageFailed()
    /// Emitted when the player clicks a link that needs a new window. The view opens none.
    signal windowRequested(url address)
    /// Emitted when Tab moves the focus past the last link, or Shift+Tab past the first one.
    signal keyboardLeft(bool forward)
    /// Emitted when the page offers a file for download.
    signal downloadRequested(url address)
    /// Emitted for a context menu. The engine's own one is English, and has entries that do nothing here.
    signal menuRequested(QtObject request)
    /// Emitted for messages and questions of a page's script, and before the player leaves a page with unsaved text.
    signal dialogRequested(QtObject request)
    /// Emitted after `requestClose`, unless the page has unsaved text. The view stays open.
    signal closeAccepted()
    /// Emitted when the page has run a script of `evaluate`.
    signal evaluated()

    function evaluate(script) {
        runJavaScript(script, () => evaluated())
    }

    /// `action` is a `WebEngineView.WebAction`.
    function trigger(action) {
        engine.triggerWebAction(action)
    }

    /// First waits for the page to run a script, as the engine would close a page that is busy for half a second without
    /// asking about unsaved text. A page that has not run the script by the next call hangs.
    function requestClose() {
        if (isBusy) {
            closeAccepted()
            return
        }
        isBusy = true
        runJavaScript("", () => {
            isBusy = false
            if (!visible)
                trigger(28) // `WebEngineView.RequestClose`
        })
    }

    function exitFullScreen() {
        trigger(27) // `WebEngineView.ExitFullScreen`
    }

    /// Freezes a hidden page, unless it is loading or playing sound.
    function rest() {
        engine.lifecycleState = Math.min(engine.recommendedState, 1) // `WebEngineView.LifecycleState.Frozen`
    }

    // The engine passes on the keys that the page does not use, but for Escape only the release.
    Keys.onReleased: event => {
        if (event.key === Qt.Key_Escape)
            exitFullScreen()
    }
    onVisibleChanged: {
        isBusy = false
        if (!visible)
            exitFullScreen()
    }

    Component.onCompleted: {
        const settings = engine?.settings
        if (!settings)
            return
        // Links with unknown schemes would make the desktop start programs.
        settings.unknownUrlSchemePolicy = 1 // `WebEngineSettings.DisallowUnknownUrlSchemes`
        // Adds failed pages to the history, so that going back from one opens the page before it.
        settings.errorPageEnabled = true
        settings.javascriptCanAccessClipboard = true // only for writing
        settings.fullScreenSupportEnabled = true
        engine.focus = true
        engine.activeFocusOnTab = false // otherwise Shift+Tab would move from the page to the engine on Wayland
    }

    /// Gets the focus when Tab leaves the last link, or Shift+Tab the first one.
    component Edge: Item {
        property bool isEnd

        activeFocusOnTab: true
        onFocusChanged: {
            if (!focus)
                return
            webView.engine?.forceActiveFocus() // so that the page has the focus when the player returns
            webView.keyboardLeft(isEnd)
        }
    }
    Edge { isEnd: true }
    Edge { isEnd: false }

    Connections {
        target: webView.engine?.profile ?? null
        ignoreUnknownSignals: true

        /// All views have the same profile.
        function onDownloadRequested(download) {
            if (download.view === webView.engine)
                webView.downloadRequested(download.url)
        }
    }

    Connections {
        target: webView.engine
        ignoreUnknownSignals: true

        function onLoadingChanged(info) {
            const hasFailed = info.status === 3 // `WebEngineView.LoadFailedStatus`
            const isFromSite = info.errorDomain === 7 && !info.isErrorPage // `WebEngineView.HttpStatusCodeDomain`
            if (info.status === 2 || hasFailed && isFromSite)
                webView.pageReady(info.url, hasFailed)
            else if (hasFailed)
                webView.pageFailed()
        }
        function onFullScreenRequested(request) {
            request.accept() // fills the view
        }
        function onContextMenuRequested(request) {
            request.accepted = true
            webView.menuRequested(request)
        }
        function onJavaScriptDialogRequested(request) {
            if (request.type === 2) // `JavaScriptDialogRequest.DialogTypePrompt`, which the engine shows itself
                return
            request.accepted = true
            webView.dialogRequested(request)
        }
        /// Shows the site's own page when a name and a password are missing. The engine would ask for them in English.
        function onAuthenticationDialogRequested(request) {
            request.accepted = true
            request.dialogReject()
        }
        function onWindowCloseRequested() {
            webView.closeAccepted()
        }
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
