// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceCopyPrefs.h"

#include <QDialog>

#include <memory>

class BaseInstance;

namespace Ui {
class CopyInstanceDialog;
}

/// Asks how an instance is to be copied.
class CopyInstanceDialog : public QDialog
{
    Q_OBJECT

public:
    explicit CopyInstanceDialog(BaseInstance* source, QWidget* parent = nullptr);
    ~CopyInstanceDialog() override;

    QString instName() const;
    QString instGroup() const;
    QString iconKey() const { return m_iconKey; }
    const InstanceCopyPrefs& getChosenOptions() const { return m_options; }

private:
    std::unique_ptr<Ui::CopyInstanceDialog> m_ui;
    QString m_iconKey;
    InstanceCopyPrefs m_options;
};
