// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/CustomMessageBox.h"
#include "ui/common/VisibilityWatcher.h"
#include "ui/community/TarnwickSitePage.h"

#include <QAbstractButton>
#include <QMenu>
#include <QQuickItem>
#include <QQuickView>

/// Shows the context menu of a page.
void TarnwickSitePage::showMenu(QObject* request)
{
    // The numbers are passed to `trigger` as they are, so the gaps matter: Cut follows Reload as
    // 4, and SelectAll is 9.
    enum Action { // of `WebEngineView.WebAction`
        Back,
        Forward,
        Reload = 3,
        Cut,
        Copy,
        Paste,
        Undo,
        Redo,
        SelectAll,
        OpenLinkInNewWindow = 13,
        CopyLinkToClipboard = 15,
        CopyImageToClipboard = 17
    };
    // Bits that are combined: flags of 12 (4 + 8) enable Cut and Copy, but leave Paste (16) grey.
    enum EditFlag { CanUndo = 1, CanRedo = 2, CanCut = 4, CanCopy = 8, CanPaste = 16, CanSelectAll = 64 };
    constexpr int imageMedia = 1;

    auto* menu = new QMenu(this);
    // `popup` returns at once, so the menu must outlive this method and deletes itself when
    // closed.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QQuickItem* webView = m_view->rootObject();
    const auto add = [&](Action action, const Wording& wording, bool isEnabled = true) {
        // The inner function runs after this method has returned, so it copies what it needs. With
        // the web view as context, it is no longer called once the view has been deleted.
        menu->addAction(
                text(wording), webView,
                [webView, action] { QMetaObject::invokeMethod(webView, "trigger", Q_ARG(QVariant, int(action))); })
            ->setEnabled(isEnabled);
    };

    if (!request->property("linkUrl").toUrl().isEmpty()) {
        add(OpenLinkInNewWindow, {"Ouvrir le lien dans le navigateur", "Open Link in Browser"});
        add(CopyLinkToClipboard, {"Copier l’adresse du lien", "Copy Link Address"});
    }
    if (request->property("mediaType").toInt() == imageMedia)
        add(CopyImageToClipboard, {"Copier l’image", "Copy Image"});
    const int flags = request->property("editFlags").toInt();
    if (request->property("isContentEditable").toBool()) {
        add(Undo, {"Annuler", "Undo"}, flags & CanUndo);
        add(Redo, {"Rétablir", "Redo"}, flags & CanRedo);
        menu->addSeparator();
        add(Cut, {"Couper", "Cut"}, flags & CanCut);
        add(Copy, {"Copier", "Copy"}, flags & CanCopy);
        add(Paste, {"Coller", "Paste"}, flags & CanPaste);
        add(SelectAll, {"Tout sélectionner", "Select All"}, flags & CanSelectAll);
    } else if (!request->property("selectedText").toString().isEmpty()) {
        add(Copy, {"Copier", "Copy"});
    }
    // Navigation is only offered where nothing else applies, such as on plain text without a
    // selection.
    if (menu->isEmpty()) {
        add(Back, {"Page précédente", "Back"}, webView->property("canGoBack").toBool());
        add(Forward, {"Page suivante", "Forward"}, webView->property("canGoForward").toBool());
        add(Reload, {"Recharger la page", "Reload Page"});
    }
    menu->popup(m_container->mapToGlobal(request->property("position").toPoint()));
}

/// Shows a message or question from the script of a page, or asks whether to leave a page with unsaved text.
void TarnwickSitePage::showDialog(QObject* request)
{
    enum Type { Alert, Confirm, Prompt, BeforeUnload }; // of `JavaScriptDialogRequest.DialogType`
    const int type = request->property("type").toInt();
    const bool isLeaving = type == BeforeUnload;
    // The question proves that the page's script is running. If the timer ran on, it would replace
    // the view while the player is still deciding.
    if (isLeaving)
        m_answerTimer.stop();
    // Sends the player's choice to the page, at once or when the box closes. After a refusal to
    // leave, no new page will report that it is ready, so the state must be changed from Loading
    // here.
    const auto answer = [this, request, isLeaving](bool isAccepted) {
        QMetaObject::invokeMethod(request, isAccepted ? "dialogAccept" : "dialogReject");
        if (isLeaving && !isAccepted && m_state == State::Loading)
            setState(State::Loaded); // the old page stays
    };
    // Nobody would see the box, so the request is refused. When `requestUnload` has asked a hidden
    // page to close, this keeps the view and its unsaved text, and the unload timer tries again
    // later.
    if (!m_visibility->isVisible()) {
        answer(false);
        return;
    }

    const QString question = isLeaving ? text("Quitter cette page ? Le texte que vous y avez saisi sera perdu.",
                                              "Leave this page? The text that you typed there will be lost.")
                                       : request->property("message").toString();
    // An alert has nothing to refuse and gets no Cancel button, so the lookup of that button below
    // finds none.
    const auto cancel = type == Alert ? QMessageBox::NoButton : QMessageBox::Cancel;
    QMessageBox* box = CustomMessageBox::plain(m_container, displayName(), question,
                                               type == Alert ? QMessageBox::Information : QMessageBox::Question,
                                               QMessageBox::Ok | cancel, isLeaving ? cancel : QMessageBox::Ok);
    if (QAbstractButton* button = box->button(cancel))
        button->setText(text("Annuler", "Cancel"));
    request->setParent(box); // otherwise, QML would delete it
    // Every result except Ok counts as a refusal, also when `refresh` rejects the open boxes so
    // that the page stops waiting. The request is still alive here, as it belongs to the box.
    connect(box, &QDialog::finished, this, [answer](int button) { answer(button == QMessageBox::Ok); });
    // A page that asks again and again must not lock the player out of the launcher.
    box->setWindowModality(isLeaving ? Qt::WindowModal : Qt::NonModal);
    // Does not wait for the answer, so the launcher's event loop goes on while the page's script
    // is held up.
    box->show();
}
