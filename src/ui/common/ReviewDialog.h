// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

/// Shows texts from others word for word, such as commands, before anything comes of them. The player accepts them all
/// or none. Whatever they hold, none can look like another one, like a label or like nothing.
class ReviewDialog : public Dialog
{
    Q_OBJECT

public:
    struct Entry
    {
        QString label; ///< may be the same as that of the entry before, and stands there once then
        QString text;
    };

    ReviewDialog(const QString& title, const QString& question, const QList<Entry>& entries, const QString& acceptText,
                 const QString& rejectText, QWidget* parent);
};
