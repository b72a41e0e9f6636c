// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlUserInteractionSupportImpl.h"

#include "meta/Version.h"
#include "meta/VersionList.h"
#include "ui/common/TextBrowser.h"
#include "ui/common/VersionSelectDialog.h"
#include "ui/modpacks/AtlOptionalModDialog.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

/// Returns the recommended version, or an empty text. An empty `gameVersion` stands for any version of the game.
QString recommendedVersion(const Meta::VersionList& versions, const QString& gameVersion)
{
    // The first match in the order of the list is returned.
    for (const Meta::Version::Ptr& version : versions.versions()) {
        const Meta::Require* const game = Meta::findRequirement(version->requirements(), "net.minecraft");
        // A version that states no requirement on the game matches only if `gameVersion` is empty.
        // Otherwise the text must be equal: "1.20" does not match "1.20.1".
        if (version->isRecommended() && (gameVersion.isEmpty() || (game && game->equals == gameVersion)))
            return version->descriptor();
    }
    return {};
}

} // namespace

QWidget* AtlUserInteractionSupportImpl::window() const
{
    // An open modal dialog comes first, so that the new one does not end up behind it. `m_parent`
    // becomes null when its widget is deleted, and the new dialog then has no parent.
    QWidget* const front = QApplication::activeModalWidget();
    return front ? front : m_parent.data();
}

// This object may be deleted while a dialog is open.

std::optional<QStringList> AtlUserInteractionSupportImpl::chooseOptionalMods(const ATLauncher::PackVersion& version,
                                                                             QList<ATLauncher::VersionMod> mods)
{
    AtlOptionalModDialog dialog(window(), version, mods);
    // Only the local dialog is used after exec(). An empty list means that no optional mod is
    // wanted, while no value means that the player cancelled.
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.getResult()) : std::nullopt;
}

// `versions` is taken by value, which keeps the list alive while the dialog works with the plain
// pointer.
QString AtlUserInteractionSupportImpl::chooseVersion(std::shared_ptr<Meta::VersionList> versions, QString gameVersion)
{
    VersionSelectDialog dialog(versions.get(), "Choose Version", window(), false);
    dialog.setQuestion(tr("Choose the version of %1 for this modpack:").arg(versions->humanReadable()));
    dialog.setEmptyString(tr("No versions are currently available"));
    // Without a game version, the list stays unfiltered and keeps the general text from above.
    if (!gameVersion.isEmpty()) {
        dialog.setExactFilter(BaseVersionList::ParentGameVersionRole, gameVersion);
        dialog.setEmptyString(tr("No versions are currently available for Minecraft %1").arg(gameVersion));
    }
    dialog.setEmptyErrorString(tr("Couldn't load or download the version lists!"));
    dialog.setPreferredVersion(recommendedVersion(*versions, gameVersion));
    dialog.exec(); // the selected version is also used when the dialog is only closed
    const BaseVersion::Ptr version = dialog.selectedVersion();
    // The text is empty if no version was selected.
    return version ? version->descriptor() : QString();
}

void AtlUserInteractionSupportImpl::displayMessage(QString message)
{
    // The dialog lives on the stack and owns the widgets created below, which are deleted with it
    // on return.
    Dialog dialog(window());
    dialog.setWindowTitle(tr("Installing"));
    dialog.resize(450, 260);
    auto* const text = new TextBrowser(&dialog);
    text->setText(message);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok, &dialog);
    buttons->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    auto* const layout = new QVBoxLayout(&dialog);
    layout->addWidget(text);
    layout->addWidget(buttons);
    // Otherwise the text, which comes first, could take the focus, and the keyboard would not
    // reach the button at once.
    buttons->button(QDialogButtonBox::Ok)->setFocus();
    // Returns only when the dialog is closed, so the caller waits until then.
    dialog.exec();
}
