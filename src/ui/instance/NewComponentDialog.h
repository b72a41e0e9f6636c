// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class NewComponentDialog;
}

/// Asks for the name and uid of a new component. The default uid is made from the name.
class NewComponentDialog : public Dialog
{
    Q_OBJECT

public:
    explicit NewComponentDialog(const QString& initialName = {}, const QString& initialUid = {},
                                QWidget* parent = nullptr);
    ~NewComponentDialog() override;

    /// Sets the uids that are already in use. Takes effect when a text is next edited.
    void setBlacklist(const QStringList& uids) { m_blacklist = uids; }

    QString name() const;
    QString uid() const;

private slots:
    void updateDialogState();

private:
    std::unique_ptr<Ui::NewComponentDialog> m_ui;
    QString m_originalPlaceholder; ///< of the uid field, while there is no default uid
    QStringList m_blacklist;
};
