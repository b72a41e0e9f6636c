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

/// The icons that players can choose for an instance: those of the icon theme, and every picture in the icons folder
/// and its subfolders. The key of a file is its name without suffix. A file hides a theme icon with the same key.
///
/// The list watches the folder for changes. Of two files with the same key, the first one is shown while it exists. The
/// key "default" shows "grass"; only functions about files use it for a file of that name.
class IconList : public QAbstractListModel
{
    Q_OBJECT

public:
    /// Lists an icon of the icon theme for each file name in the folders `builtinPaths`.
    IconList(const QStringList& builtinPaths, const QString& path, QObject* parent = nullptr);

    /// Returns "grass" for an unknown key.
    QIcon getIcon(const QString& key) const;
    /// Null for an unknown key. Valid until the list changes.
    const BWRIcon* icon(const QString& key) const;
    /// Returns the row, or -1.
    int getIconIndex(const QString& key) const;
    bool iconFileExists(const QString& key) const;
    void saveIcon(const QString& key, const QString& path, const char* format) const;

    QString getDirectory() const { return m_iconsDir.absolutePath(); }
    /// The folder of the icon's file, or the icons folder when there is no file.
    QString iconDirectory(const QString& key) const;

    /// Adds a picture as an icon and returns its key: that of an icon with the same content, or a new one, made from
    /// `name` or the file name. Never changes the icons of other instances. Empty when the file is no picture, takes
    /// seconds to paint, or cannot be copied.
    QString installIcon(const QString& file, const QString& name = {});
    void installIcons(const QStringList& files);
    bool deleteIcon(const QString& key);
    bool trashIcon(const QString& key);
    /// `isUsed` returns whether an instance uses a key. New icons never get such a key, even if no icon has it.
    void setUsedKeys(std::function<bool(const QString& key)> isUsed) { m_isUsed = std::move(isUsed); }

    /// The model has the key as `Qt::UserRole`.
    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QStringList mimeTypes() const override;
    bool dropMimeData(const QMimeData* data, Qt::DropAction action, int row, int column,
                      const QModelIndex& parent) override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction; }
    Qt::ItemFlags flags(const QModelIndex& index) const override;

public slots:
    /// Changes the icons folder. Reads the folder again, even if it is the same.
    void directoryChanged(const QString& path);
    void fileChanged(const QString& path);
    /// Follows the setting "IconsDir".
    void SettingChanged(const Setting& setting, const QVariant& value);

signals:
    /// Emitted for every key in the list when the folder changes, so compare the key first.
    void iconUpdated(const QString& key);
    /// Also emitted when the list already had the picture.
    void iconInstalled(const QString& key);

private:
    void rescan();
    void listFiles(const QString& folder, QSet<QString>& files);
    bool addFile(const QString& path);
    void forgetDeletedFile(int row);
    void sortIcons();
    void reindex();
    void reportChange(int row);
    QString filePath(const QString& key) const;
    QString findIdenticalIcon(const QString& file) const;
    QString freePath(QString name, QString suffix) const;

    QList<BWRIcon> m_entries;
    QHash<QString, int> m_keyIndex;
    QDir m_iconsDir;
    QFileSystemWatcher m_watcher;
    bool m_isWatching = false;
    std::function<bool(const QString& key)> m_isUsed = [](const QString&) { return false; };
};
