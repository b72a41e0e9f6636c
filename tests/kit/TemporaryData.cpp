// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TemporaryData.h"

#include <QDir>

TemporaryData::TemporaryData() : m_previousFolder(QDir::currentPath())
{
    if (!m_folder.isValid() || !QDir::setCurrent(m_folder.path()))
        qFatal("no temporary folder: %s", qPrintable(m_folder.errorString()));
}

TemporaryData::~TemporaryData()
{
    QDir::setCurrent(m_previousFolder);
}
