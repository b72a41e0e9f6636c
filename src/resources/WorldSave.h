// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/Resource.h"

enum class WorldSaveFormat {
    Single, ///< holds the folder of a world
    Multi,  ///< holds a folder "saves" with worlds
    Invalid,
};

/// A file or folder that somebody gave away with a world in it. The worlds of an instance are `World`s.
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
