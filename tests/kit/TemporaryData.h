// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTemporaryDir>

/// An empty data folder, which is also the working directory while it lives.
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
