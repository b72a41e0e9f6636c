// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogFormatProxyModel.h"

#include "appearance/ThemeManager.h"
#include "core/AppServices.h"

// Answers the font and colour roles for each log line and leaves the other roles to the source
// model, whose `Qt::UserRole` supplies the level that selects a colour.
QVariant LogFormatProxyModel::data(const QModelIndex& index, int role) const
{
    if (role == Qt::FontRole)
        return m_font;
    if (role == Qt::BackgroundRole || role == Qt::ForegroundRole) {
        const LogColors& colors = AppServices::instance()->themeManager()->logColors();
        const auto level = MessageLevel::Enum(QIdentityProxyModel::data(index, Qt::UserRole).toInt());
        const QColor color = (role == Qt::BackgroundRole ? colors.background : colors.foreground).value(level);
        // Without a valid colour, the source model's own answer is used.
        if (color.isValid())
            return color;
    }
    return QIdentityProxyModel::data(index, role);
}
