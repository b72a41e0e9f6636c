// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/ExternalToolsPage.h"
#include "ui_ExternalToolsPage.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "game/MCEditTool.h"
#include "game/Profilers.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/LabelLinks.h"

#include <QPointer>
#include <QStandardPaths>

namespace {

// A name without a folder is looked up in the working directory here, not in the search path.
bool isProgram(const QString& path)
{
    const QFileInfo file(path);
    return file.isFile() && file.isExecutable(); // a folder is executable, too
}

/// Replaces the name of an installed program by its path.
QString locateProgram(const QString& text)
{
    // An empty text stays empty, so the player can clear the setting.
    if (text.isEmpty() || isProgram(text))
        return text;
    // Searches the system's path: "vim" may become "/usr/bin/vim", while a name that isn't found
    // stays as typed.
    const QString found = QStandardPaths::findExecutable(text);
    return found.isEmpty() ? text : found;
}

/// Hides the label when there is neither an address nor a text to show.
void showToolLink(QLabel* label, const QString& address, const QString& name, const QString& use = {})
{
    // Collecting the parts first puts the dash between them only when both exist.
    QStringList parts;
    if (!address.isEmpty())
        parts += QString("<a href=\"%1\">%2</a>").arg(address, name);
    if (!use.isEmpty())
        parts += use;
    label->setText(parts.join(" - "));
    label->setHidden(parts.isEmpty());
    enableLinks(label);
}

// The returned function keeps its own copy of the name and looks up the profiler at each check.
// The name must belong to a registered profiler, as the result of the lookup is used directly.
auto makeProfilerChecker(const QString& name)
{
    return [name](const QString& path, QString& reason) {
        return AppServices::instance()->profilers().value(name)->check(path, &reason);
    };
}

} // namespace

// Built anew at each call, so its texts are in the current language. `%1` in the fault text takes
// the reason given by the checker. The edit field still belongs to the form.
ExternalToolsPage::Tool ExternalToolsPage::jprofiler() const
{
    return {"jprofiler",
            tr("JProfiler Folder"),
            true,
            m_ui->jprofilerPathEdit,
            makeProfilerChecker("jprofiler"),
            tr("Error while checking JProfiler install:\n%1"),
            tr("JProfiler setup seems to be OK")};
}

// Unlike the other two tools, this one is chosen as a file, not as a folder.
ExternalToolsPage::Tool ExternalToolsPage::jvisualvm() const
{
    return {"jvisualvm",
            tr("VisualVM Executable"),
            false,
            m_ui->jvisualvmPathEdit,
            makeProfilerChecker("jvisualvm"),
            tr("Error while checking VisualVM install:\n%1"),
            tr("VisualVM setup seems to be OK")};
}

// Uses the check of `MCEditTool` directly, as this tool isn't looked up among the profilers.
ExternalToolsPage::Tool ExternalToolsPage::mcedit() const
{
    return {"mcedit",
            tr("MCEdit Application"),
            true,
            m_ui->mceditPathEdit,
            &MCEditTool::check,
            tr("Error while checking MCEdit install:\n%1"),
            tr("MCEdit setup seems to be OK")};
}

ExternalToolsPage::ExternalToolsPage(QWidget* parent)
    : QWidget(parent), m_ui(std::make_unique<Ui::ExternalToolsPage>()), m_form(AppServices::instance()->settings())
{
    m_ui->setupUi(this);
    showLinks();
    // Binding has to come before loading, which fills only the bound fields.
    bindSettings();
    connectButtons();
    loadSettings();
}

ExternalToolsPage::~ExternalToolsPage() = default;

void ExternalToolsPage::showLinks()
{
    showToolLink(m_ui->mceditLink, BuildConfig.mceditPageURL, "MCEdit Website",
                 "Used as world editor in the instance Worlds menu.");
    showToolLink(m_ui->jprofilerLink, BuildConfig.jprofilerPageURL, "JProfiler Website");
    showToolLink(m_ui->jvisualvmLink, BuildConfig.visualVMPageURL, "VisualVM Website");
}

void ExternalToolsPage::bindSettings()
{
    m_form.bind(m_ui->jprofilerPathEdit, "JProfilerPath");
    m_form.bind(m_ui->jvisualvmPathEdit, "JVisualVMPath");
    m_form.bind(m_ui->mceditPathEdit, "MCEditPath");
    // Bound with functions of its own, as the value stored may differ from the text shown: a
    // program's name is resolved to its path when the settings are applied.
    m_form.bind(
        "JsonEditor", [this](const QVariant& value) { m_ui->jsonEditorTextBox->setText(value.toString()); },
        [this] { return locateProgram(m_ui->jsonEditorTextBox->text()); });
}

void ExternalToolsPage::connectButtons()
{
    using Page = ExternalToolsPage;
    connect(m_ui->jprofilerPathBtn, &QPushButton::clicked, this, &Page::on_jprofilerPathBtn_clicked);
    connect(m_ui->jprofilerCheckBtn, &QPushButton::clicked, this, &Page::on_jprofilerCheckBtn_clicked);
    connect(m_ui->jvisualvmPathBtn, &QPushButton::clicked, this, &Page::on_jvisualvmPathBtn_clicked);
    connect(m_ui->jvisualvmCheckBtn, &QPushButton::clicked, this, &Page::on_jvisualvmCheckBtn_clicked);
    connect(m_ui->mceditPathBtn, &QPushButton::clicked, this, &Page::on_mceditPathBtn_clicked);
    connect(m_ui->mceditCheckBtn, &QPushButton::clicked, this, &Page::on_mceditCheckBtn_clicked);
    connect(m_ui->jsonEditorBrowseBtn, &QPushButton::clicked, this, &Page::on_jsonEditorBrowseBtn_clicked);
}

// Asks again until the choice passes the tool's check or the player cancels. Only the field
// changes; the setting is stored when the page is applied.
void ExternalToolsPage::browse(const Tool& tool)
{
    const QPointer<ExternalToolsPage> page(this); // the page may be deleted while a dialog is open
    FileDialogs::Options options{
        .parent = this, .purpose = tool.name, .caption = tool.caption, .chosen = tool.pathEdit->text()};
    for (;;) {
        // `chosen` is both where the dialog starts and what it returns, so after a refused choice
        // the next dialog starts from that choice instead of the path in the field.
        options.chosen = tool.isFolder ? FileDialogs::chooseFolder(options) : FileDialogs::chooseFile(options);
        if (options.chosen.isEmpty())
            return;
        // Normalized before the check, so the path that was checked is exactly the one put into
        // the field.
        const QString path = FS::NormalizePath(options.chosen);
        QString reason;
        if (tool.check(path, reason)) {
            tool.pathEdit->setText(path);
            return;
        }
        CustomMessageBox::plain(this, tr("Error"), tool.fault.arg(reason), QMessageBox::Critical)->exec();
        // Another round would use the page as the parent of a dialog and write to its field, and
        // both are gone once the page is deleted.
        if (!page)
            return;
    }
}

// Tests the text as it stands in the field, including changes not yet applied, and changes nothing
// itself.
void ExternalToolsPage::check(const Tool& tool)
{
    QString reason;
    if (tool.check(tool.pathEdit->text(), reason))
        CustomMessageBox::showMessage(this, tr("OK"), tool.approval);
    else
        CustomMessageBox::showError(this, tr("Error"), tool.fault.arg(reason));
}

void ExternalToolsPage::on_jsonEditorBrowseBtn_clicked()
{
    // `value(0)` gives an empty folder when the system names no location for applications, where
    // indexing the list would go out of range.
    const QString chosen = FileDialogs::chooseFile(
        {.parent = this,
         .purpose = "text editor",
         .caption = tr("Text Editor"),
         .folder = QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation).value(0),
         .chosen = m_ui->jsonEditorTextBox->text()});
    if (chosen.isEmpty())
        return;
    // A refused file leaves the old text in place. Unlike `browse`, this shows a message and ends,
    // so the player has to press the button again.
    if (isProgram(chosen))
        m_ui->jsonEditorTextBox->setText(FS::NormalizePath(chosen));
    else
        CustomMessageBox::showMessage(this, tr("Invalid"), tr("The file chosen does not seem to be an executable"),
                                      QMessageBox::Warning);
}

void ExternalToolsPage::loadSettings()
{
    m_form.load();
}

void ExternalToolsPage::applySettings()
{
    m_form.apply();
}

// Stores the paths without running the tools' checks, so a path typed by hand is kept even if its
// check would fail.
bool ExternalToolsPage::apply()
{
    applySettings();
    return true;
}

void ExternalToolsPage::retranslate()
{
    m_ui->retranslateUi(this);
}
