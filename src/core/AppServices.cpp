// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/AppServices.h"

#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/UnsavedFiles.h"
#include "core/UpdateFramework.h"

#include <QCoreApplication>
#include <QIcon>
#include <QMutexLocker>
#include <QThreadPool>
#include <QUrlQuery>

#include <atomic>

namespace {
// Implements what the applications' service classes share: the pointer to the running object,
// settings that override built-in values, the handling of files and links, and the register of
// temporary save paths. The pointer is atomic because worker threads ask for it through
// `instance()` while the constructor or destructor may be changing it.
std::atomic<AppServices*> runningServices = nullptr;
}

AppServices::AppServices(QObject* parent) : QObject(parent), m_unsavedFiles(std::make_unique<UnsavedFiles>())
{
    Q_ASSERT(!runningServices);
    runningServices = this;
    connect(this, &AppServices::globalSettingsApplied, m_unsavedFiles.get(), &UnsavedFiles::resetFileWarning);
}

AppServices::~AppServices()
{
    // Cleared before the wait, so that workers asking from now on get null. Those that already
    // hold the pointer can still use the save paths, as members are destroyed only after this body
    // has ended.
    runningServices = nullptr;
    QThreadPool::globalInstance()->waitForDone(); // worker threads may still call `checkQSavePath`
}

AppServices* AppServices::instance()
{
    return runningServices;
}

QString AppServices::getMSAClientID() const
{
    const QString own = settings()->get("MSAClientIDOverride").toString();
    return own.isEmpty() ? BuildConfig.msaClientID : own;
}

QString AppServices::getFlameAPIKey() const
{
    const QString own = settings()->get("FlameKeyOverride").toString();
    return own.isEmpty() ? BuildConfig.flameAPIKey : own;
}

QString AppServices::getModrinthAPIToken() const
{
    return settings()->get("ModrinthToken").toString();
}

QString AppServices::getUserAgent() const
{
    const QString own = settings()->get("UserAgentOverride").toString();
    // Only the player's own text has the placeholder replaced: "Mine/$LAUNCHER_VER" becomes
    // "Mine/1.2" if the version is 1.2.
    return own.isEmpty() ? BuildConfig.userAgent
                         : QString(own).replace("$LAUNCHER_VER", BuildConfig.printableVersionString());
}

QString AppServices::javaPath() const
{
    return settings()->get("JavaDir").toString();
}

QString AppServices::getJarPath(const QString& jarFile) const
{
    const QString program = QCoreApplication::applicationDirPath();
    // Relative to the program's folder, not the working directory. The first folder that has the
    // file wins.
    for (const char* folder :
         {"../Resources/jars", "../../jars", "jars", "../jars", "../share/tarnwick-launcher/jars"}) {
        const QString path = FS::PathCombine(program, folder, jarFile);
        if (QFileInfo(path).isFile())
            return path;
    }
    return {};
}

QIcon AppServices::logo() const
{
    return QIcon(":/tarnwick/icon.png");
}

bool AppServices::openJsonEditor(const QString& filename) const
{
    const QString path = QDir::current().absoluteFilePath(filename);
    const QString editor = settings()->get("JsonEditor").toString();
    return editor.isEmpty() ? DesktopServices::openPath(path) : DesktopServices::run(editor, {path});
}

QUrl AppServices::normalizeImportUrl(const QString& url)
{
    const QFileInfo file(url);
    // An existing file comes first, so "pack.zip" is a local file if the working directory has
    // one, and is otherwise read as a web address.
    return file.exists() ? QUrl::fromLocalFile(file.absoluteFilePath()) : QUrl::fromUserInput(url);
}

bool AppServices::handleOAuthReply(const QUrl& link)
{
    // The path is compared without regard to case because `QUrl` puts only scheme and host in
    // lower case.
    if (link.scheme() != BuildConfig.binaryName || link.host() == "install" || link.host() == "import" ||
        link.path().startsWith("/import", Qt::CaseInsensitive))
        return false;
    QVariantMap reply;
    for (const auto& [name, value] : QUrlQuery(link).queryItems())
        reply.insert(name, value);
    emit oauthReplyRecieved(reply);
    return true;
}

bool AppServices::updaterEnabled()
{
    return BuildConfig.updaterEnabled && UpdateFramework::system();
}

void AppServices::addQSavePath(const QString& prefix)
{
    QMutexLocker lock(&m_savePathsMutex);
    // Counted, since several files can share a prefix: after two additions and one removal the
    // count is 1, and the prefix still matches.
    ++m_savePaths[prefix];
}

void AppServices::removeQSavePath(const QString& prefix)
{
    QMutexLocker lock(&m_savePathsMutex);
    // An unknown prefix is ignored, and the entry goes when its count reaches 0, because
    // `checkQSavePath` looks at the keys alone.
    if (const auto it = m_savePaths.find(prefix); it != m_savePaths.end() && --*it <= 0)
        m_savePaths.erase(it);
}

bool AppServices::checkQSavePath(const QString& path) const
{
    QMutexLocker lock(&m_savePathsMutex);
    return std::any_of(m_savePaths.keyBegin(), m_savePaths.keyEnd(),
                       [&path](const QString& prefix) { return path.startsWith(prefix); });
}
