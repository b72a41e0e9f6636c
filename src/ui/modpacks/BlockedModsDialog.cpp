// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/BlockedModsDialog.h"
#include "ui_BlockedModsDialog.h"

#include "core/DesktopServices.h"
#include "ui/common/FileDialogs.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>
#include <QStandardPaths>

using namespace std::chrono_literals;

namespace {

/// Keeps the scroll position, as the player may be reading.
void replaceText(TextBrowser& browser, const QString& html)
{
    // setHtml() scrolls back to the top. If the new text is shorter, the scroll bar limits the old
    // value to its new range.
    const int place = browser.verticalScrollBar()->value();
    browser.setHtml(html);
    browser.verticalScrollBar()->setValue(place);
}

} // namespace

// The finder and `m_mods` work on the caller's list, so that list must outlive the dialog. The
// finder records the files it finds there, and its signal leads through the timer to showFound(),
// which reads the list again.
BlockedModsDialog::BlockedModsDialog(QWidget* parent, const QString& title, const QString& text,
                                     QList<BlockedMod>& mods, const QString& hashType)
    : Dialog(parent), m_ui(std::make_unique<Ui::BlockedModsDialog>()), m_mods(mods), m_finder(mods, hashType)
{
    m_ui->setupUi(this);
    setWindowTitle(title);
    m_ui->labelDescription->setText(text);
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    // showFound() writes the folders as file URLs, which are turned back into paths here.
    m_ui->textBrowserWatched->setLinkHandler([](const QUrl& folder) {
        DesktopServices::openPath(folder.toLocalFile());
        return true;
    });
    connect(m_ui->openMissingButton, &QPushButton::clicked, this, &BlockedModsDialog::openMissingPages);
    connect(m_ui->downloadFolderButton, &QPushButton::clicked, this, &BlockedModsDialog::addDownloadFolder);
    setAcceptDrops(true);

    m_refresh.setSingleShot(true);
    m_refresh.setInterval(50ms);
    connect(&m_refresh, &QTimer::timeout, this, &BlockedModsDialog::showFound);
    // A running timer is not restarted, so a steady stream of changes still updates the text about
    // every 50 ms instead of delaying it until the stream ends.
    connect(&m_finder, &BlockedModFinder::changed, this, [this] {
        if (!m_refresh.isActive())
            m_refresh.start();
    });
    qDebug() << "[Blocked Mods Dialog] Mods List:" << mods;
    // The signal is connected before the start, so that no early change is missed. The direct call
    // then fills the dialog without waiting for a change.
    m_finder.start();
    showFound();
}

// Defined here because deleting the form requires its complete type.
BlockedModsDialog::~BlockedModsDialog() = default;

void BlockedModsDialog::done(int result)
{
    // Accepting and rejecting both lead here, so the search ends before the caller goes on with
    // its list.
    m_finder.stop();
    Dialog::done(result);
}

void BlockedModsDialog::dragEnterEvent(QDragEnterEvent* event)
{
    // Qt delivers the drop only if the drag was accepted here.
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void BlockedModsDialog::dropEvent(QDropEvent* event)
{
    for (QUrl url : event->mimeData()->urls()) {
        // isLocalFile() requires the scheme, so a bare "/tmp/a.jar" would be ignored without this.
        if (url.scheme().isEmpty())
            url.setScheme("file");
        // Other dropped URLs, such as web links, are skipped.
        if (url.isLocalFile())
            m_finder.addFile(url.toLocalFile());
    }
    event->setDropAction(Qt::CopyAction); // after a move, the source may delete the file too early
    event->accept();
}

void BlockedModsDialog::openMissingPages()
{
    for (const BlockedMod& mod : m_mods) {
        if (!mod.matched)
            DesktopServices::openLink(QUrl(mod.websiteUrl));
    }
}

void BlockedModsDialog::addDownloadFolder()
{
    const QString folder =
        FileDialogs::chooseFolder({.parent = this,
                                   .purpose = "downloads",
                                   .caption = tr("Select directory where you downloaded the mods"),
                                   .folder = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)});
    // The folder is empty if none was chosen.
    if (!folder.isEmpty())
        m_finder.watchPath(folder);
}

void BlockedModsDialog::showFound()
{
    // This also holds for an empty list, as nothing is missing then.
    const bool areAllFound = std::ranges::all_of(m_mods, &BlockedMod::matched);
    QString mods;
    for (const BlockedMod& mod : m_mods)
        mods += describe(mod);
    replaceText(*m_ui->textBrowserModsListing, mods);

    QString folders;
    // The target is percent-encoded and the shown path is escaped, as folder names may contain
    // characters that have a meaning in HTML. Passing both to one arg() call keeps a "%2" within
    // the first from being replaced.
    for (const QString& folder : m_finder.watchedFolders())
        folders += QString(R"(<a href="%1">%2</a><br/>)")
                       .arg(QString::fromLatin1(QUrl::fromLocalFile(folder).toEncoded()), folder.toHtmlEscaped());
    replaceText(*m_ui->textBrowserWatched, folders);

    m_ui->labelModsFound->setText(areAllFound ? R"(<span style="color:green">✔</span> )" + tr("All mods found")
                                              : tr("Please download the missing mods."));
    m_ui->openMissingButton->setEnabled(!areAllFound);
    QPushButton* const ok = m_ui->buttonBox->button(QDialogButtonBox::Ok);
    // The button does the same in both cases, and only its text tells the player that mods would
    // be left out.
    ok->setText(areAllFound ? tr("OK") : tr("Skip"));
    (areAllFound ? ok : m_ui->openMissingButton)->setDefault(true); // Enter must not skip missing mods
}

QString BlockedModsDialog::describe(const BlockedMod& mod)
{
    // The %1 is filled with `text` below, before the result goes into the paragraph.
    const QString state = mod.matched ? R"(<span style="color:green"> &#x2714; %1 </span>)"
                                      : R"(<span style="color:red"> &#x2718; %1 </span>)";
    const QString text = mod.matched ? tr("Found at %1").arg(mod.localPath.toHtmlEscaped()) : tr("Not Found");
    // All four values are inserted in one pass, so a mod name that contains "%3" stays as it is.
    return QString(R"(<p>%1: <a href="%2">%2</a><br/>%3 %4</p>)")
        .arg(mod.name.toHtmlEscaped(), mod.websiteUrl.toHtmlEscaped(), tr("Hash: %1").arg(mod.hash.toHtmlEscaped()),
             state.arg(text));
}
