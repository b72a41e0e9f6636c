// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/FtbAppInstance.h"
#include "tasks/WorkerTask.h"
#include "ui/newinstance/PackFilterModel.h"

#include <QHash>
#include <QIcon>
#include <QTemporaryDir>

namespace FTBImportAPP {

/// Returns the data folder of the FTB App.
QString getFTBRoot();
/// Returns the instances folder in the settings of the FTB App, or an empty string without the app.
QString getDynamicPath();

/// The instances of the FTB App on this machine. Searches the folders once, and again when the player adds one.
class ListModel : public PackList<Modpack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

    /// Also searches this folder from now on.
    void setPath(const QString& path);
    QString getUserPath() const;

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

protected:
    void fetch() override;
    PackInfo packInfo(int row) const override;

private:
    struct Picture
    {
        QString file;
        QIcon icon;
    };

    void loadPicture(const QString& folder);
    void showPicture(const QString& folder, const QString& file);

    shared_qobject_ptr<WorkerTask<QList<Modpack>>> m_search;
    QHash<QString, Picture> m_pictures; ///< by instance folder; empty while loading, or when there is none
    const QTemporaryDir m_pictureFiles;
};

class FilterModel : public PackFilter<Modpack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace FTBImportAPP
