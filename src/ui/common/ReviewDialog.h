// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

/// Shows texts from others word for word, such as commands, before they are used. The player accepts all or none. No
/// text can be invisible, or look like another one or like a label.
class ReviewDialog : public Dialog
{
    Q_OBJECT

public:
    struct Entry
    {
        QString label; ///< shown once above successive entries with the same label
        QString text;
    };

    ReviewDialog(const QString& title, const QString& question, const QList<Entry>& entries, const QString& acceptText,
                 const QString& rejectText, QWidget* parent);
};
