// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTemporaryDir>

/// An empty data folder, which is the working directory while this object exists.
class TemporaryData
{
public:
    TemporaryData();
    ~TemporaryData();

    QString path(const QString& name = {}) const { return m_folder.filePath(name); }

private:
    QString m_previousFolder;
    QTemporaryDir m_folder;
};
