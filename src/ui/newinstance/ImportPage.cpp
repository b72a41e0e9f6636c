// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ImportPage.h"
#include "ui_ImportPage.h"

#include "core/BuildConfig.h"
#include "instances/InstanceImportTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/newinstance/FlameLink.h"
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui/newinstance/UrlValidator.h"

#include <QFileInfo>
#include <QMimeDatabase>

using namespace std::chrono_literals;

namespace {

/// Checks the file's name and, if that is not enough, its first bytes.
bool isModpackFile(const QString& path)
{
    const QFileInfo file(path);
    // The suffix `mrpack` is enough by itself. Other files pass if their type lists `zip` as a
    // suffix, so a zip archive without a suffix is accepted for its content.
    return file.exists() &&
           (file.suffix() == "mrpack" || QMimeDatabase().mimeTypeForFile(file).suffixes().contains("zip"));
}

} // namespace

ImportPage::ImportPage(NewInstanceDialog* dialog, QWidget* parent)
    : QWidget(parent), m_dialog(dialog), m_ui(std::make_unique<Ui::ImportPage>())
{
    m_ui->setupUi(this);
    retranslate();
    m_ui->modpackEdit->setValidator(new UrlValidator(m_ui->modpackEdit));
    connect(m_ui->modpackEdit, &QLineEdit::textChanged, this, &ImportPage::updateState);
    connect(m_ui->modpackEdit, &QLineEdit::returnPressed, this, &ImportPage::updateState); // retries after a failure
    // `updateState` stops this timer on each edit and starts it again for a CurseForge link that
    // is still unknown. The lookup therefore runs once the text has rested for 350 ms, not for
    // each typed character.
    m_pause.setSingleShot(true);
    m_pause.setInterval(350ms);
    connect(&m_pause, &QTimer::timeout, this, &ImportPage::fetchLinkedPackInfo);
    connect(m_ui->modpackBtn, &QPushButton::clicked, this, &ImportPage::on_modpackBtn_clicked);
}

ImportPage::~ImportPage() = default;

void ImportPage::retranslate()
{
    // Puts the placeholder back into the label, so that the next line can fill in the name again
    // after each change of language.
    m_ui->retranslateUi(this);
    m_ui->label_2->setText(m_ui->label_2->text().arg(BuildConfig.displayName));
}

void ImportPage::setUrl(const QString& url)
{
    // The signal `textChanged` leads to `updateState`. Setting the same text again emits nothing.
    m_ui->modpackEdit->setText(url);
}

void ImportPage::setExtraInfo(const QMap<QString, QString>& extraInfo)
{
    m_extraInfo = extraInfo;
    // Ties the data to the current text, so `setUrl` has to be called first. The text itself
    // doesn't change here, hence the explicit update, which replaces a suggestion made without the
    // data.
    m_extraInfoUrl = m_ui->modpackEdit->text();
    updateState();
}

void ImportPage::updateState()
{
    // A closed page must not change the dialog's suggestion. `openedImpl` calls this again, so
    // edits made meanwhile are not lost.
    if (!isOpen)
        return;
    m_dialog->setSuggestedPack(); // withdraws the suggestion for the previous text
    m_pause.stop();
    if (!m_ui->modpackEdit->hasAcceptableInput())
        return;

    QString text = m_ui->modpackEdit->text().trimmed();
    QUrl url = QUrl::fromUserInput(text);
    // A path to a missing or unsuitable file ends here without a suggestion.
    if (url.isLocalFile()) {
        if (isModpackFile(text))
            suggest(url, QFileInfo(text).fileName());
        return;
    }
    if (isFlameInstallLink(url)) {
        // Such a link takes two passes. The first starts the timer, and `fetchLinkedPackInfo` then
        // stores the file's data and calls this again, which finds the link known and suggests the
        // pack. Coming back to the same link needs no new lookup.
        if (text == m_flameLink)
            m_dialog->setSuggestedPack(m_flamePack.versionName,
                                       std::make_unique<InstanceImportTask>(m_flamePack, false, this));
        else
            m_pause.start();
        return;
    }

    const QString clientPage = "?client=y";
    // Turns the address of a download page into that of the file: `/files/12?client=y` becomes
    // `/files/12/file`.
    if (text.endsWith(clientPage)) {
        text.chop(clientPage.size());
        url = QUrl::fromUserInput(text + "/file");
    }
    suggest(url, url.fileName(QUrl::FullyDecoded));
}

void ImportPage::suggest(const QUrl& source, const QString& fileName)
{
    // Compares the whole text, so after any edit the data of another pack isn't passed on.
    auto extraInfo = m_ui->modpackEdit->text() == m_extraInfoUrl ? m_extraInfo : QMap<QString, QString>();
    qDebug() << "Pack Extra Info" << extraInfo;
    // Cuts off just the last suffix, so `pack-1.2.zip` is suggested as `pack-1.2`.
    m_dialog->setSuggestedPack(QFileInfo(fileName).completeBaseName(),
                               std::make_unique<InstanceImportTask>(source, false, this, std::move(extraInfo)));
}

void ImportPage::fetchLinkedPackInfo()
{
    const QString link = m_ui->modpackEdit->text().trimmed();
    // The page can be deleted, closed or edited while the file's data is fetched. `self` has to be
    // checked before any member is read, and an answer to an outdated link is dropped.
    const QPointer self(this);
    const auto file = fetchLinkedFileInfo(QUrl::fromUserInput(link), this);
    if (!file || !self || !isOpen || m_ui->modpackEdit->text().trimmed() != link)
        return;
    if (!file->fileName.endsWith(".zip")) {
        CustomMessageBox::showError(this, tr("Error"), tr("This url isn't a valid modpack !"));
        return;
    }
    // Without a usable address the file can't be downloaded from here, so the player is told its
    // name instead.
    if (!QUrl(file->downloadUrl).isValid()) {
        const QString problem = tr("The modpack %1 is blocked for third-parties! Please download it manually.");
        CustomMessageBox::showError(this, tr("Error"), problem.arg(file->fileName));
        return;
    }
    // Both have to be set before `updateState`, which compares the text with `m_flameLink`.
    // Otherwise it would start the timer again.
    m_flamePack = *file;
    m_flameLink = link;
    updateState();
}

void ImportPage::on_modpackBtn_clicked()
{
    const QMimeType zip = QMimeDatabase().mimeTypeForName("application/zip");
    const QStringList filters = {
        tr("Supported files") + QString(" (%1 *.mrpack)").arg(zip.globPatterns().join(' ')),
        zip.filterString(),
        tr("Modrinth pack") + " (*.mrpack)",
    };
    // For a link, `toLocalFile` is empty, so the dialog gets no earlier choice.
    const QString chosen =
        FileDialogs::chooseFile({.parent = this,
                                 .purpose = "modpacks",
                                 .caption = tr("Choose modpack"),
                                 .filter = filters.join(";;"),
                                 .chosen = QUrl::fromUserInput(m_ui->modpackEdit->text()).toLocalFile()});
    // The new text triggers `updateState`, so a picked file takes the same way as a typed path.
    if (!chosen.isEmpty())
        m_ui->modpackEdit->setText(chosen);
}
