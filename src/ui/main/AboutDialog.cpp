// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/AboutDialog.h"
#include "ui_AboutDialog.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/StringUtils.h"
#include "ui/common/LabelLinks.h"
#include "ui/common/Markdown.h"

#include <QFile>

namespace {

// Fills a dialog about the launcher from the values in BuildConfig and from two documents in the
// Qt resources. The constructor creates the widgets first, then fills the build labels and the two
// text views once; after that, only the buttons and links react. A document that can't be opened
// is logged and read as empty text, so the dialog still opens.
QString readDocument(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning() << "Failed to open file" << path << "for reading:" << file.errorString();
        return {};
    }
    return QString::fromUtf8(file.readAll());
}

/// Shows a text about the build, or hides the label if `value` is empty.
void setOptionalText(QLabel* label, const QString& text, const QString& value)
{
    label->setText(text);
    // The test is on `value`, since `text` still holds a label such as "Commit: " when the build
    // has no commit.
    label->setHidden(value.isEmpty());
}

} // namespace

AboutDialog::AboutDialog(QWidget* parent) : Dialog(parent), m_ui(std::make_unique<Ui::AboutDialog>())
{
    m_ui->setupUi(this);
    setWindowTitle(tr("About %1").arg(BuildConfig.displayName));
    m_ui->icon->setPixmap(AppServices::instance()->logo().pixmap(64, 64));
    m_ui->title->setText(BuildConfig.displayName);
    m_ui->versionLabel->setText(BuildConfig.printableVersionString());
    enableLinks(m_ui->urlLabel);
    showBuildInfo();
    showDocuments();
    connect(m_ui->aboutQt, &QPushButton::clicked, qApp, &QApplication::aboutQt);
    connect(m_ui->closeButton, &QPushButton::clicked, this, &QDialog::close);
}

AboutDialog::~AboutDialog() = default;

void AboutDialog::showBuildInfo()
{
    const QString source = BuildConfig.sourceRepositoryURL;
    // One `arg` call replaces both markers, so the address is the target of the link and also its
    // visible text.
    const QString link = "<html><head/><body><p><a href=\"%1\">%1</a></p></body></html>";
    // The address is escaped because it goes into an HTML attribute and into HTML text.
    setOptionalText(m_ui->urlLabel, link.arg(source.toHtmlEscaped()), source);
    m_ui->copyLabel->setText(BuildConfig.legalNotice);
    setOptionalText(m_ui->platformLabel, tr("Platform") + ": " + BuildConfig.buildPlatform, BuildConfig.buildPlatform);
    setOptionalText(m_ui->buildDateLabel, tr("Build date: %1").arg(BuildConfig.buildDate), BuildConfig.buildDate);
    setOptionalText(m_ui->commitLabel, tr("Commit: %1").arg(BuildConfig.gitCommit), BuildConfig.gitCommit);
    setOptionalText(m_ui->channelLabel, tr("Channel") + ": " + BuildConfig.versionChannel, BuildConfig.versionChannel);
}

void AboutDialog::showDocuments()
{
    const QString credits = readDocument(":/documents/credits.html");
    if (!credits.isEmpty()) {
        // The three texts are filled in by a single `arg` call, so a percent sign in the
        // launcher's name is not taken for another marker.
        m_ui->creditsText->setHtml(
            StringUtils::htmlListPatch(credits.arg(tr("%1 Developers").arg(BuildConfig.displayName.toHtmlEscaped()),
                                                   tr("Bellweir Developers"), tr("With special thanks to"))));
    }
    m_ui->licenseText->setHtml(StringUtils::htmlListPatch(markdownToHTML(readDocument(":/documents/COPYING.md"))));
}
