// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "core/FolderWatch.h"
#include "ui/skins/SkinModel.h"

#include <QAbstractListModel>
#include <QJsonArray>

/// The list of the skins in the skins folder. Always includes the skin that the account wears. "index.json" in the
/// folder stores the cape and the arms that the player chose for each skin.
class SkinList : public QAbstractListModel
{
    Q_OBJECT

public:
    SkinList(QObject* parent, const QString& path, MinecraftAccount::Ptr account);
    ~SkinList() override;

    /// Reads the folder again. Saves the player's latest choices first.
    bool update();
    void save();
    void startWatching();
    void stopWatching();

    /// The absolute path, even if the path in the settings is relative to the data folder.
    QString getDir() const { return m_dir.absolutePath(); }

    /// Copies a file into the folder, under `name` or its own name. Returns an error message, or an empty text.
    QString installSkin(const QString& file, const QString& name = {});
    void installSkins(const QStringList& files);
    /// Copies a file, which must be a skin, into the folder, under this name or the next free one. Leaves out dots
    /// at its start. Returns the new path, or an empty text when that failed.
    QString addFile(const QString& file, QString name);

    /// These return -1 or null when there is no skin with this name.
    int getSkinIndex(const QString& key) const;
    const SkinModel* skin(const QString& key) const;
    SkinModel* skin(const QString& key);
    /// The row of the skin that the account wears, or -1.
    int getSelectedAccountSkin() const;
    /// Call this when the account wears the skin `key`, so that no copy of it counts as the worn skin.
    void markAsWorn(const QString& key);

    bool deleteSkin(const QString& key, bool trash);
    /// Updates the cape, arms and URL of a skin. Adds the skin if it is not listed yet.
    void updateSkin(const SkinModel& skin);

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QStringList mimeTypes() const override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction; }
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;

public slots:
    void directoryChanged(const QString& path);

signals:
    /// Emitted when the player has added this file. The list shows it after the next `update`.
    void skinInstalled(const QString& path);

private:
    QJsonArray readIndexEntries() const;
    QList<SkinModel> readIndexedSkins() const;
    bool addWornSkin(QList<SkinModel>& skins);
    QString writeWornSkin() const;
    bool addUnindexedSkins(QList<SkinModel>& skins) const;
    void setSkins(QList<SkinModel> skins);

    FolderWatch m_watcher;
    QList<SkinModel> m_skins;
    QDir m_dir;
    const MinecraftAccount::Ptr m_account;
    QJsonArray m_knownEntries;      ///< the index as it was last read or written
    bool m_isIndexOutdated = false; ///< the last attempt to write the index failed
    QStringList m_knownOutfit;      ///< what the account wore when its skin was last updated
};
