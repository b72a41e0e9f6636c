// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"
#include "core/FolderWatch.h"
#include "ui/skins/SkinModel.h"

#include <QAbstractListModel>
#include <QJsonArray>

/// The skins folder as a list, for one account: what that wears is always in it. "index.json" in the folder keeps the
/// cape and the arms that the player chose for each skin.
class SkinList : public QAbstractListModel
{
    Q_OBJECT

public:
    SkinList(QObject* parent, const QString& path, MinecraftAccount::Ptr account);
    ~SkinList() override;

    /// Reads the folder anew. What was chosen for a skin since then is saved first.
    bool update();
    void save();
    void startWatching();
    void stopWatching();

    /// Whole, also where the settings name it relative to the data folder.
    QString getDir() const { return m_dir.absolutePath(); }

    /// Copies a file into the folder, under its own name or the one given. Says why not, or nothing.
    QString installSkin(const QString& file, const QString& name = {});
    void installSkins(const QStringList& files);
    /// Copies a file, which is known to be a skin, into the folder, under this name or the next free one. Returns its
    /// path there, or nothing when that failed.
    QString addFile(const QString& file, const QString& name);

    /// Row -1 and null when there is no skin of this name.
    int getSkinIndex(const QString& key) const;
    const SkinModel* skin(const QString& key) const;
    SkinModel* skin(const QString& key);
    /// The row of what the account wears, or -1.
    int getSelectedAccountSkin() const;
    /// To be called once the account wears the skin `key`, so that no copy of it counts as the worn one.
    void setSelectedAccountSkin(const QString& key);

    bool deleteSkin(const QString& key, bool trash);
    /// Takes over what is known of a skin whose file is new.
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
    /// The player has given this file to the list, which shows it once the folder is read anew.
    void skinInstalled(const QString& path);

private:
    QJsonArray readEntries() const;
    QList<SkinModel> readIndex() const;
    bool addWornSkin(QList<SkinModel>& skins);
    QString writeWornSkin() const;
    bool addOtherFiles(QList<SkinModel>& skins) const;
    void showSkins(QList<SkinModel> skins);

    FolderWatch m_watcher;
    QList<SkinModel> m_skins;
    QDir m_dir;
    const MinecraftAccount::Ptr m_account;
    QJsonArray m_knownEntries;      ///< the skins as the index was last read or written
    bool m_isIndexOutdated = false; ///< because it could not be written
    QStringList m_knownOutfit;      ///< of the account, when its skin in the list was last brought up to date
};
