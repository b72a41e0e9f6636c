// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/NewComponentDialog.h"
#include "ui_NewComponentDialog.h"

#include <QPushButton>
#include <QRegularExpression>

// Asks for a name and a uid and offers a uid made from the name as the field's placeholder. An
// edit of either field runs `updateDialogState`, which renews that placeholder and then decides
// whether OK is enabled.
NewComponentDialog::NewComponentDialog(const QString& initialName, const QString& initialUid, QWidget* parent)
    : Dialog(parent), m_ui(std::make_unique<Ui::NewComponentDialog>())
{
    m_ui->setupUi(this);
    m_originalPlaceholder = m_ui->uidTextBox->placeholderText();
    setWindowIcon(QIcon::fromTheme("copy"));
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_ui->nameTextBox->setText(initialName);
    m_ui->uidTextBox->setText(initialUid);
    for (const QLineEdit* field : {m_ui->nameTextBox, m_ui->uidTextBox})
        connect(field, &QLineEdit::textChanged, this, &NewComponentDialog::updateDialogState);
    m_ui->nameTextBox->setFocus();
    updateDialogState();
}

NewComponentDialog::~NewComponentDialog() = default;

QString NewComponentDialog::name() const
{
    return m_ui->nameTextBox->text().trimmed();
}

QString NewComponentDialog::uid() const
{
    const QString typed = m_ui->uidTextBox->text();
    // Typed text wins over the suggestion. Spaces alone count as typed and give an empty uid.
    if (!typed.isEmpty())
        return typed.trimmed();
    const QString suggested = m_ui->uidTextBox->placeholderText();
    return suggested == m_originalPlaceholder ? QString() : suggested;
}

void NewComponentDialog::updateDialogState()
{
    static const QRegularExpression others("[^a-z]");
    // "My Mod 2" becomes "mymod". A name without such letters brings back the original
    // placeholder.
    const QString letters = m_ui->nameTextBox->text().toLower().remove(others);
    m_ui->uidTextBox->setPlaceholderText(letters.isEmpty() ? m_originalPlaceholder : "org.bellweir.custom." + letters);

    // Has to follow the new placeholder, which `uid` reads.
    const bool isNew = !name().isEmpty() && !uid().isEmpty() && !m_blacklist.contains(uid());
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(isNew);
}
