// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TemporaryData.h"

#include <QDir>

#include <filesystem>

namespace {

/// Keeps files that tests delete out of the developer's trash. This home lies on the same disk as the folders of the
/// tests, or the system would use another trash.
class TemporaryHome
{
public:
    TemporaryHome()
    {
        qputenv("HOME", m_folder.path().toUtf8());
        qunsetenv("XDG_DATA_HOME");
    }

private:
    const QTemporaryDir m_folder;
};

const TemporaryHome temporaryHome;

} // namespace

TemporaryData::TemporaryData() : m_previousFolder(QDir::currentPath())
{
    if (!m_folder.isValid() || !QDir::setCurrent(m_folder.path()))
        qFatal("no temporary folder: %s", qPrintable(m_folder.errorString()));
}

TemporaryData::~TemporaryData()
{
    QDir::setCurrent(m_previousFolder);
    std::error_code ignored;
    std::filesystem::remove_all(m_folder.path().toStdString(), ignored); // Qt skips names that are no valid text
}
