// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ChooseProviderDialog.h"
#include "ui_ChooseProviderDialog.h"

#include <QButtonGroup>
#include <QRadioButton>

using ModPlatform::ResourceProvider;

// The defaults in `m_choice` are set before this body runs, so `addProviders()` can already read
// which platform to preselect. A single file that may be skipped leaves only the "skip one" and
// "confirm one" buttons.
ChooseProviderDialog::ChooseProviderDialog(QWidget* parent, bool isSingle, bool mayBeSkipped)
    : Dialog(parent), m_ui(std::make_unique<Ui::ChooseProviderDialog>()), m_providers(new QButtonGroup(this))
{
    m_ui->setupUi(this);
    addProviders();
    m_ui->skipOneButton->setVisible(mayBeSkipped);
    m_ui->skipAllButton->setVisible(mayBeSkipped && !isSingle);
    m_ui->confirmAllButton->setVisible(!isSingle);
    connect(m_ui->skipOneButton, &QPushButton::clicked, this, [this] { skip(false); });
    connect(m_ui->skipAllButton, &QPushButton::clicked, this, [this] { skip(true); });
    connect(m_ui->confirmOneButton, &QPushButton::clicked, this, [this] { confirm(false); });
    connect(m_ui->confirmAllButton, &QPushButton::clicked, this, [this] { confirm(true); });
}

ChooseProviderDialog::~ChooseProviderDialog() = default;

void ChooseProviderDialog::addProviders()
{
    QWidget* previous = nullptr;
    for (const auto provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
        auto* button = new QRadioButton(ModPlatform::ProviderCapabilities::readableName(provider), this);
        button->setChecked(provider == m_choice.provider);
        // The enum value serves as the button's id, which lets `confirm()` cast `checkedId()`
        // straight back to a provider.
        m_providers->addButton(button, int(provider));
        m_ui->providersLayout->addRow(button);
        previous = button;
    }
    // The radio buttons are created after `setupUi()`, so Tab would reach them last. This chain
    // puts the other widgets behind the last radio button: `std::exchange` yields the previous
    // widget and stores the current one for the next round.
    for (QWidget* widget :
         std::initializer_list<QWidget*>{m_ui->tryOthersCheckbox, m_ui->skipOneButton, m_ui->skipAllButton,
                                         m_ui->confirmAllButton, m_ui->confirmOneButton})
        setTabOrder(std::exchange(previous, widget), widget);
}

void ChooseProviderDialog::setDescription(const QString& text)
{
    m_ui->explanationLabel->setText(text);
}

void ChooseProviderDialog::skip(bool isForAll)
{
    m_choice.skipRemaining = isForAll;
    reject();
}

void ChooseProviderDialog::confirm(bool isForAll)
{
    // `m_choice` must be complete before `accept()`, which ends the dialog and notifies the
    // caller. One radio button is checked from the start and the group is exclusive, so
    // `checkedId()` is a real provider here.
    m_choice.confirmRemaining = isForAll;
    m_choice.tryOtherProviders = m_ui->tryOthersCheckbox->isChecked();
    m_choice.provider = ResourceProvider(m_providers->checkedId());
    accept();
}
