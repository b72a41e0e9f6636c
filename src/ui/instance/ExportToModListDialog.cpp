// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ExportToModListDialog.h"
#include "ui_ExportToModListDialog.h"

#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "resources/Mod.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/Markdown.h"

#include <QDebug>
#include <QPushButton>

using ExportToModList::Formats;

namespace {

/// In the order of the combo box: the formats of `ExportToModList`, then the player's template.
struct ModListFormat
{
    // Begins with a dot and becomes the ending of the suggested file name; the player's template
    // is saved as .txt.
    const char* extension;
    // Shown as an example in the template field; the built-in formats are exported without it.
    const char* defaultTemplate;
};
constexpr ModListFormat modListFormats[] = {
    {".html", R"(<li><a href="{url}">{name}</a> [{version}] by {authors}</li>)"},
    {".md", "[{name}]({url}) [{version}] by {authors}"},
    {".txt", "{name} ({url}) [{version}] by {authors}"},
    {".json", R"({"name":"{name}","url":"{url}","version":"{version}","authors":"{authors}"},)"},
    {".csv", R"({name},{url},{version},"{authors}")"},
    {".txt", ""},
};
// The table has six rows, so this is 5, the row of the player's template.
constexpr int customFormat = int(std::size(modListFormats)) - 1;

} // namespace

ExportToModListDialog::ExportToModListDialog(const QString& name, const QList<Mod*>& mods, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::ExportToModListDialog>()), m_name(name), m_mods(mods)
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->buttonBox->button(QDialogButtonBox::Save)->setText(tr("Save"));
    connectControls();
    // The combo box reports only changes, so the first format is applied by hand. This also fills
    // the template field.
    formatChanged(m_format);
}

ExportToModListDialog::~ExportToModListDialog() = default;

QList<ExportToModListDialog::Choice> ExportToModListDialog::choices() const
{
    return {{ExportToModList::VERSION, m_ui->versionCheckBox, m_ui->versionButton, "{version}"},
            {ExportToModList::AUTHORS, m_ui->authorsCheckBox, m_ui->authorsButton, "{authors}"},
            {ExportToModList::URL, m_ui->urlCheckBox, m_ui->urlButton, "{url}"},
            {ExportToModList::FILENAME, m_ui->filenameCheckBox, m_ui->filenameButton, "{filename}"}};
}

void ExportToModListDialog::connectControls()
{
    connect(m_ui->formatComboBox, &QComboBox::currentIndexChanged, this, &ExportToModListDialog::formatChanged);
    connect(m_ui->templateText, &QTextEdit::textChanged, this, &ExportToModListDialog::templateEdited);
    connect(m_ui->copyButton, &QPushButton::clicked, this, &ExportToModListDialog::copy);
    for (const Choice& choice : choices()) {
        connect(choice.check, &QCheckBox::toggled, this, &ExportToModListDialog::triggerImp);
        // The choice is captured by value, as the list from choices() is gone after the loop.
        // Inserting the placeholder changes the text, so templateEdited runs and the list is
        // exported again.
        connect(choice.button, &QPushButton::clicked, m_ui->templateText,
                [edit = m_ui->templateText, choice] { edit->insertPlainText(choice.placeholder); });
    }
}

void ExportToModListDialog::enableCustom(bool custom)
{
    for (const Choice& choice : choices()) {
        choice.check->setVisible(!custom);
        choice.button->setVisible(custom);
    }
}

void ExportToModListDialog::formatChanged(int index)
{
    // Set first, as triggerImp and templateEdited both depend on the current format.
    m_format = index;
    // Once true, it stays true. It must be set before triggerImp, which would otherwise replace
    // the template with the empty default of the custom format.
    m_hasOwnTemplate = m_hasOwnTemplate || index == customFormat;
    enableCustom(index == customFormat);
    m_ui->resultText->setVisible(index == int(Formats::HTML) || index == int(Formats::MARKDOWN));
    triggerImp();
}

// Exports into the text field, which copy and save read back, so both hand out exactly what is
// shown.
void ExportToModListDialog::triggerImp()
{
    const QString text = exportedText();
    m_ui->finalText->setPlainText(text);
    showPreview(text);
    // Setting the text calls templateEdited, which finds the default of the current format and
    // does nothing.
    if (!m_hasOwnTemplate)
        m_ui->templateText->setPlainText(defaultTemplate());
}

QString ExportToModListDialog::exportedText() const
{
    QList<Mod*> mods = m_mods;
    // Sorts a copy, as m_mods is const and keeps the caller's order.
    std::ranges::sort(mods, {}, &Mod::name);
    if (m_format == customFormat)
        return ExportToModList::exportToModList(mods, m_ui->templateText->toPlainText());
    ExportToModList::OptionalData details;
    for (const Choice& choice : choices())
        details.setFlag(choice.detail, choice.check->isChecked());
    // The cast needs the combo box to list the formats in the order of the enum.
    return ExportToModList::exportToModList(mods, Formats(m_format), details);
}

void ExportToModListDialog::showPreview(const QString& text)
{
    if (m_format == int(Formats::HTML))
        m_ui->resultText->setHtml(StringUtils::htmlListPatch(text));
    else if (m_format == int(Formats::MARKDOWN))
        m_ui->resultText->setHtml(StringUtils::htmlListPatch(markdownToHTML(text)));
}

// With a built-in format chosen, a text other than its example switches the combo box to the
// template, and formatChanged then exports it.
void ExportToModListDialog::templateEdited()
{
    if (m_format == customFormat)
        triggerImp();
    else if (m_ui->templateText->toPlainText() != defaultTemplate())
        m_ui->formatComboBox->setCurrentIndex(customFormat);
}

void ExportToModListDialog::copy()
{
    // The widget copies just its selection, so the whole text is selected first.
    m_ui->finalText->selectAll();
    m_ui->finalText->copy();
}

QString ExportToModListDialog::defaultTemplate() const
{
    // m_format must be a valid row of the table, so the combo box may not have more entries than
    // the table.
    return modListFormats[m_format].defaultTemplate;
}

QString ExportToModListDialog::extension() const
{
    return modListFormats[m_format].extension;
}

void ExportToModListDialog::done(int result)
{
    if (result == Accepted) {
        const QString path = FileDialogs::chooseSavePath({.parent = this,
                                                          .purpose = "modlist",
                                                          .caption = tr("Export %1").arg(m_name),
                                                          .filter = tr("File") + " (*.txt *.html *.md *.json *.csv)"},
                                                         {.title = m_name, .ending = extension()});
        if (path.isEmpty())
            return;
        save(path);
    }
    // Also reached after a failed write: save shows the error, and the dialog closes anyway.
    Dialog::done(result);
}

void ExportToModListDialog::save(const QString& path)
{
    try {
        FS::write(path, m_ui->finalText->toPlainText().toUtf8());
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to save mod list file :" << error.what();
        // The box belongs to the parent window, as this dialog is closing.
        CustomMessageBox::showError(parentWidget(), tr("Error"), error.what());
    }
}
