// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ImportPage.h"
#include "ui_ImportPage.h"

#include "core/BuildConfig.h"
#include "instances/InstanceImportTask.h"
#include "ui/common/FileDialogs.h"
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui/newinstance/UrlValidator.h"

#include <QMimeDatabase>

namespace {

/// Looks at the name and, if that does not tell, at the beginning of the file.
bool isModpackFile(const QString& path)
{
    const QFileInfo file(path);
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
    connect(m_ui->modpackBtn, &QPushButton::clicked, this, &ImportPage::on_modpackBtn_clicked);
}

ImportPage::~ImportPage() = default;

void ImportPage::retranslate()
{
    m_ui->retranslateUi(this);
    m_ui->label_2->setText(m_ui->label_2->text().arg(BuildConfig.displayName));
}

void ImportPage::setUrl(const QString& url)
{
    m_ui->modpackEdit->setText(url);
}

void ImportPage::setExtraInfo(const QMap<QString, QString>& extraInfo)
{
    m_extraInfo = extraInfo;
    m_knownPack = m_ui->modpackEdit->text();
    updateState();
}

void ImportPage::updateState()
{
    if (!isOpen)
        return;
    m_dialog->setSuggestedPack(); // unless the text names something to import
    if (!m_ui->modpackEdit->hasAcceptableInput())
        return;

    QString text = m_ui->modpackEdit->text().trimmed();
    QUrl url = QUrl::fromUserInput(text);
    if (url.isLocalFile()) {
        if (isModpackFile(text))
            suggest(url, QFileInfo(text).fileName());
        return;
    }
    if (url.scheme() == "curseforge") // names a project, which only the platform can turn into a download
        return;

    const QString clientPage = "?client=y";
    if (text.endsWith(clientPage)) {
        text.chop(clientPage.size());
        url = QUrl::fromUserInput(text + "/file");
    }
    suggest(url, url.fileName(QUrl::FullyDecoded));
}

void ImportPage::suggest(const QUrl& source, const QString& fileName)
{
    auto extraInfo = m_ui->modpackEdit->text() == m_knownPack ? m_extraInfo : QMap<QString, QString>();
    qDebug() << "Pack Extra Info" << extraInfo;
    m_dialog->setSuggestedPack(QFileInfo(fileName).completeBaseName(),
                               std::make_unique<InstanceImportTask>(source, false, this, std::move(extraInfo)));
}

void ImportPage::on_modpackBtn_clicked()
{
    const QMimeType zip = QMimeDatabase().mimeTypeForName("application/zip");
    const QStringList filters = {
        tr("Supported files") + QString(" (%1 *.mrpack)").arg(zip.globPatterns().join(' ')),
        zip.filterString(),
        tr("Modrinth pack") + " (*.mrpack)",
    };
    const QString chosen =
        FileDialogs::chooseFile({.parent = this,
                                 .purpose = "modpacks",
                                 .caption = tr("Choose modpack"),
                                 .filter = filters.join(";;"),
                                 .chosen = QUrl::fromUserInput(m_ui->modpackEdit->text()).toLocalFile()});
    if (!chosen.isEmpty())
        m_ui->modpackEdit->setText(chosen);
}
