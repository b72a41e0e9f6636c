// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/Dialog.h"

#include <memory>

class QButtonGroup;
namespace Ui {
class ChooseProviderDialog;
}

/// Asks on which mod platform to look up a file without metadata. Closing the dialog skips the file.
class ChooseProviderDialog : public Dialog
{
    Q_OBJECT

public:
    struct Choice
    {
        bool skipRemaining = false;
        bool confirmRemaining = false;
        bool tryOtherProviders = false;
        ModPlatform::ResourceProvider provider = ModPlatform::ResourceProvider::Modrinth;
    };

    /// `isSingle` hides the buttons that apply the choice to all remaining files.
    explicit ChooseProviderDialog(QWidget* parent, bool isSingle = false, bool mayBeSkipped = true);
    ~ChooseProviderDialog() override;

    void setDescription(const QString& text);
    Choice choice() const { return m_choice; }

private:
    void addProviders();
    void skip(bool isForAll);
    void confirm(bool isForAll);

    const std::unique_ptr<Ui::ChooseProviderDialog> m_ui;
    QButtonGroup* const m_providers;
    Choice m_choice;
};
