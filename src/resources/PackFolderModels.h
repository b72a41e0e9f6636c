// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceFolderModel.h"

/// The data packs of an instance, or of one world.
class DataPackFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    DataPackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                        QObject* parent = nullptr);

private:
    static QList<ResourceColumn> packColumns();
};

class ResourcePackFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    ResourcePackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                            QObject* parent = nullptr);

private:
    static QList<ResourceColumn> packColumns();
};

class TexturePackFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    TexturePackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                           QObject* parent = nullptr);

private:
    static QList<ResourceColumn> packColumns();
};

/// The metadata files of shader packs are next to them. Older versions had them in ".index"; they are moved.
class ShaderPackFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    ShaderPackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                          QObject* parent = nullptr);

    QDir indexDir() const override { return dir(); }

protected:
    Task* createPreUpdateTask() override;
};
