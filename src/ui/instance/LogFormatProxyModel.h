// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFont>
#include <QIdentityProxyModel>

/// Gives the lines of a log model their font and the colours of their levels.
/// Nothing may be logged in here: the launcher's own log is shown through it, and would get another line for each.
class LogFormatProxyModel : public QIdentityProxyModel
{
    Q_OBJECT

public:
    using QIdentityProxyModel::QIdentityProxyModel;

    QVariant data(const QModelIndex& index, int role) const override;
    QFont font() const { return m_font; }
    void setFont(const QFont& font) { m_font = font; }

private:
    QFont m_font;
};
