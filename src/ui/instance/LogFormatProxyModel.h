// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFont>
#include <QIdentityProxyModel>

/// Adds the font and the colours of the levels to the lines of a log model. This class must not log anything, as the
/// launcher's own log is shown with it, and each line would add another one.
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
