// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/instance/ExternalResourcesPage.h"

class DataPackFolderModel;

/// The data packs of one world, or those that all worlds of an instance share.
class DataPackPage : public ExternalResourcesPage
{
    Q_OBJECT

public:
    DataPackPage(BaseInstance* instance, DataPackFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "datapacks"; }
    QString displayName() const override { return QObject::tr("Data Packs"); }
    QIcon icon() const override { return QIcon::fromTheme("datapacks"); }
    QString helpPage() const override { return "Data-packs"; }

protected:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;
};
