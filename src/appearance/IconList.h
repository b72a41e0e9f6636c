// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "appearance/BWRIcon.h"

#include <QAbstractListModel>
#include <QDir>
#include <QFileSystemWatcher>
#include <QHash>
#include <QSet>

#include <functional>

class Setting;

/// The icons that players can choose for an instance, by key: those of the icon theme, and every picture in the
/// icons folder and below. A file is known by its name without suffix and covers a theme icon of that name.
///
/// Files that are deleted, added or changed by anybody show up once the folder's watch reports them. Of two files with
/// one key the first one is shown as long as it is there.
/// The key "default" stands for "grass", except where it names a file.
class IconList : public QAbstractListModel
{
    Q_OBJECT

public:
    /// Each file in `builtinPaths` names an icon of the icon theme.
    IconList(const QStringList& builtinPaths, const QString& path, QObject* parent = nullptr);

    /// Grass for an unknown key.
    QIcon getIcon(const QString& key) const;
    /// Null for an unknown key. Valid until the list changes.
    const BWRIcon* icon(const QString& key) const;
    /// The row, or -1.
    int getIconIndex(const QString& key) const;
    bool iconFileExists(const QString& key) const;
    void saveIcon(const QString& key, const QString& path, const char* format) const;

    QString getDirectory() const { return m_iconsDir.absolutePath(); }
    /// Where the icon's file lies, or the icons folder.
    QString iconDirectory(const QString& key) const;

    /// Takes a picture for an instance, and returns its key: that of an icon with the same picture, else a new one,
    /// made from `name` or the file's own name. What other instances show never changes by that. Empty when there is no
    /// picture, or no room for it.
    QString installIcon(const QString& file, const QString& name = {});
    void installIcons(const QStringList& files);
    bool deleteIcon(const QString& key);
    bool trashIcon(const QString& key);
    /// Tells which keys instances have. New pictures do not get these, also where the instance has lost its own.
    void setUsedKeys(std::function<bool(const QString& key)> isUsed) { m_isUsed = std::move(isUsed); }

    /// The key lies under `Qt::UserRole`.
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QStringList mimeTypes() const override;
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction; }
    Qt::ItemFlags flags(const QModelIndex& index) const override;

public slots:
    /// Takes `path` as the icons folder and reads it again.
    void directoryChanged(const QString& path);
    void fileChanged(const QString& path);
    /// For the setting "IconsDir".
    void SettingChanged(const Setting& setting, const QVariant& value);

signals:
    /// Any change of the folder sends this for every key in the list, so compare the key before doing anything.
    void iconUpdated(const QString& key);
    /// Also when the picture was there already.
    void iconInstalled(const QString& key);

private:
    void rescan();
    void listFiles(const QString& folder, QSet<QString>& files);
    bool addFile(const QString& path);
    void removeFile(int row);
    void sort();
    void reindex();
    void reportChange(int row);
    QString filePath(const QString& key) const;
    QString keyOfPicture(const QString& file) const;
    QString freePath(QString name, QString suffix) const;

    QList<BWRIcon> m_entries;
    QHash<QString, int> m_keyIndex;
    QDir m_iconsDir;
    QFileSystemWatcher m_watcher;
    bool m_isWatching = false;
    std::function<bool(const QString& key)> m_isUsed = [](const QString&) { return false; };
};
