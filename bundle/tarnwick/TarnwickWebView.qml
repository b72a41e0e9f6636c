// SPDX-License-Identifier: GPL-3.0-or-later
import QtWebView

WebView {
    objectName: "tarnwickWebView"

    signal pageReady(url address)
    signal pageFailed()

    function evaluate(script) {
        runJavaScript(script)
    }

    onLoadingChanged: request => {
        if (request.status === WebView.LoadSucceededStatus)
            pageReady(request.url)
        else if (request.status === WebView.LoadFailedStatus)
            pageFailed()
    }
}
