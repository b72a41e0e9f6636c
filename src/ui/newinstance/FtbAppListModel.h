// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FtbAppInstance.h"
#include "tasks/WorkerTask.h"
#include "ui/newinstance/PackFilterModel.h"

#include <QHash>
#include <QIcon>
#include <QTemporaryDir>

namespace FTBImportAPP {

/// Where the FTB App keeps its own files.
QString getFTBRoot();
/// The folder of its instances, as its settings name it. Empty without the app.
QString getDynamicPath();

/// The instances of the FTB App on this machine. They are looked for once, and again in each folder that the player
/// chooses.
class ListModel : public PackList<Modpack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

    /// Also looks there, from now on.
    void setPath(const QString& path);
    QString getUserPath() const;

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

protected:
    void fetch() override;
    PackLook lookOf(int row) const override;

private:
    struct Picture
    {
        QString file;
        QIcon icon;
    };

    void loadPicture(const QString& folder);
    void showPicture(const QString& folder, const QString& file);

    shared_qobject_ptr<WorkerTask<QList<Modpack>>> m_search;
    QHash<QString, Picture> m_pictures; ///< by the folder of the instance; empty ones are on their way, or missing
    const QTemporaryDir m_pictureFiles;
};

class FilterModel : public PackFilter<Modpack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace FTBImportAPP
