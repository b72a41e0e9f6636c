// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileIconProvider>

/// Gives every file the same icon and every folder another, so that a large tree shows at once: the usual provider
/// looks into the files.
class FastFileIconProvider : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& info) const override;
};
