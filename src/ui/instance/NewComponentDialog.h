// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

namespace Ui {
class NewComponentDialog;
}

/// Asks how a new component is called. Players who care for no uid get one that is made from the name.
class NewComponentDialog : public Dialog
{
    Q_OBJECT

public:
    explicit NewComponentDialog(const QString& initialName = {}, const QString& initialUid = {},
                                QWidget* parent = nullptr);
    ~NewComponentDialog() override;

    /// The uids that are taken. Counts from the next change of a text on.
    void setBlacklist(const QStringList& uids) { m_blacklist = uids; }

    QString name() const;
    QString uid() const;

private slots:
    void updateDialogState();

private:
    std::unique_ptr<Ui::NewComponentDialog> m_ui;
    QString m_originalPlaceholder; ///< of the uid, while there is none to suggest
    QStringList m_blacklist;
};
