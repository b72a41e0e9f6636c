// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"

enum class WorldSaveFormat {
    Single, ///< contains the folder of a world
    Multi,  ///< contains a folder "saves" with worlds
    Invalid,
};

/// An archive or folder with a world, such as a download. For the worlds of an instance, see `World`.
class WorldSave : public Resource
{
    Q_OBJECT

public:
    explicit WorldSave(const QFileInfo& file) : Resource(file) {}

    WorldSaveFormat saveFormat() const { return m_format; }
    void setSaveFormat(WorldSaveFormat format) { m_format = format; }
    /// The folder of the first world.
    QString saveDirName() const { return m_dirName; }
    void setSaveDirName(const QString& name) { m_dirName = name; }

    bool valid() const override { return m_format != WorldSaveFormat::Invalid; }

private:
    WorldSaveFormat m_format = WorldSaveFormat::Invalid;
    QString m_dirName;
};
