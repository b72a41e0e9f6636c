// SPDX-License-Identifier: GPL-3.0-or-later
// The part of `PackInstallTask` that adds components to the instance.
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "core/Version.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/RuntimeContext.h"
#include "meta/Version.h"
#include "meta/VersionFile.h"
#include "meta/VersionList.h"
#include "modpacks/AtlLibraries.h"
#include "modpacks/AtlPackInstallTask.h"
#include "modpacks/AtlUserInteractionSupport.h"
#include "modpacks/PackLoaders.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

#include <algorithm>

namespace ATLauncher {

namespace {

/// Whether one of the others is the same library in this or a newer version.
bool containsSameOrNewer(const QList<LibraryPtr>& others, const GradleSpecifier& library)
{
    // If the pack has guava 17.0 and a component brings 21.0, the pack's copy is dropped. With
    // 15.0 in the component, the result is false and the pack's copy is used. The versions are
    // compared as `Version`, not as text.
    return std::any_of(others.begin(), others.end(), [&](const LibraryPtr& other) {
        return other->name.sameArtifact(library) && Version(library.version()) <= Version(other->name.version());
    });
}

VersionFilePtr newPatch(const QString& name)
{
    auto patch = std::make_shared<VersionFile>();
    // The random part keeps the uids apart, as one installation can add two patches: the libraries
    // and the pack itself.
    patch->uid = "org.bellweir.atlauncher." + QUuid::createUuid().toString(QUuid::WithoutBraces);
    patch->name = name;
    return patch;
}

QStringList tweakClassesOf(const QString& arguments)
{
    const QString option = "--tweakClass";
    QStringList classes;
    QString previous;
    // Accepts both ways to write the option: "--tweakClass a.B --tweakClass=c.D" gives a.B and
    // c.D. Empty parts are skipped, as a double space would otherwise put an empty piece between
    // the option and its class.
    for (const QString& piece : arguments.split(' ', Qt::SkipEmptyParts)) {
        if (piece.startsWith(option + '='))
            classes += piece.mid(option.size() + 1);
        else if (previous == option)
            classes += piece;
        // Set for every piece, so that only the one directly after the option is taken as its
        // class.
        previous = piece;
    }
    return classes;
}

} // namespace

/// If the component cannot be loaded, the returned version has no data. Null when the installation has ended.
PackInstallTask::VersionPtr PackInstallTask::loadComponent(const QString& uid, const QString& version)
{
    Meta::Index& index = *AppServices::instance()->metadataIndex();
    // The object is fetched before the load, which fills it in place. Callers that keep the
    // pointer therefore see the data.
    const VersionPtr component = index.get(uid, version);
    return runPartAllowingFailure(index.loadVersion(uid, version, Net::Mode::Online)) ? component : nullptr;
}

bool PackInstallTask::loadComponents()
{
    setStatus(tr("Installing modpack"));
    // The libraries are searched for LiteLoader, which is added as a component. `fetchLibraries`
    // makes the same test to leave out its file.
    for (const VersionLibrary& library : std::as_const(m_packVersion.libraries)) {
        const QString version = liteLoaderVersion(library);
        if (version.isEmpty())
            continue;
        const VersionPtr liteLoader = loadComponent("com.mumfrey.liteloader", version);
        if (!liteLoader)
            return false;
        m_extraComponents["com.mumfrey.liteloader"] = liteLoader;
    }

    const QString& type = m_packVersion.loader.type;
    // A pack without a loader is fine. It may still have got Forge from its mods or LiteLoader
    // from the loop above.
    if (type.isEmpty())
        return true;
    const PackLoader* const loader = findPackLoader(type);
    if (!loader || type == "quilt") { // the service names no version of Quilt
        m_errorMessage = tr("Unknown loader type: ") + type;
        return false;
    }
    const QString version = getVersionForLoader(loader->uid);
    // The error message is already set, unless the installation ended while the list was loaded or
    // the player was asked.
    if (version.isEmpty())
        return false;
    m_loaderUid = loader->uid;
    m_loaderVersion = version;
    return true;
}

/// Returns an empty text when the installation cannot continue.
QString PackInstallTask::getVersionForLoader(const QString& uid)
{
    const auto& loader = m_packVersion.loader;
    // Without any of the three flags the pack names a fixed version, so no list has to be loaded.
    if (!loader.recommended && !loader.latest && !loader.choose) {
        if (loader.version.isEmpty())
            m_errorMessage = tr("No loader version set for modpack!");
        return loader.version;
    }

    const Meta::VersionList::Ptr versions = AppServices::instance()->metadataIndex()->get(uid);
    // The task is kept even if it need not run, as its reason for failing is used in the message
    // below.
    const Task::Ptr loading = versions->getLoadTask(false);
    // Returns only when the installation has ended. After a failed load it goes on with the
    // versions that the list has, and finding none is reported below.
    if (!versions->isLoaded() && !runPartAllowingFailure(loading))
        return {};
    // Versions of the Fabric loader do not depend on the game version, so none is passed to narrow
    // the list.
    const QString gameVersion = loader.type == "fabric" ? QString() : m_packVersion.minecraft;
    // Only `choose` is left here: the player is not asked if the pack also sets `recommended` or
    // `latest`.
    if (!loader.recommended && !loader.latest) {
        const auto choice = ask([&] {
            const QString version = m_support->chooseVersion(versions, gameVersion);
            // An empty text, as from a dialog that was closed, has to count as no answer and not
            // as a chosen version.
            return version.isEmpty() ? std::nullopt : std::optional(version);
        });
        return choice.value_or(QString());
    }

    // If both flags are set, `recommended` decides.
    const QString version = newestLoaderVersion(*versions, gameVersion, loader.recommended);
    if (version.isEmpty())
        m_errorMessage =
            StringUtils::withReason(tr("Failed to find version for %1 loader").arg(loader.type), loading->failReason());
    return version;
}

/// Downloads the libraries into the instance now, as a launch could not verify them: the service only has MD5 digests.
bool PackInstallTask::fetchLibraries()
{
    QList<LibraryPtr> provided;
    for (const VersionPtr& version : m_extraComponents.values() + QList{m_gameVersion}) {
        // A component that failed to load has no data. Its libraries are then unknown, and the
        // pack's own are downloaded.
        if (version->data())
            provided += version->data()->libraries;
    }

    const QString folder = FS::PathCombine(stagingFolder(), "libraries");
    QSet<QString> fileNames; // libraries of different groups may have the same
    const auto job = makeShared<NetJob>(tr("Library download"), AppServices::instance()->network());
    for (const VersionLibrary& entry : std::as_const(m_packVersion.libraries)) {
        const GradleSpecifier name(detectLibrary(entry));
        // Skipping comes before the check of the download type, so a library that is not needed
        // cannot fail the installation.
        if (!liteLoaderVersion(entry).isEmpty() || containsSameOrNewer(provided, name))
            continue;
        // Unlike mods, libraries cannot be fetched by the player in a browser.
        if (entry.download != DownloadKind::Server && entry.download != DownloadKind::Direct) {
            m_errorMessage = tr("Unknown or unsupported download type: %1").arg(entry.downloadText);
            return false;
        }
        const auto library = std::make_shared<Library>();
        library->name = name;
        library->absoluteUrl =
            entry.download == DownloadKind::Server ? BuildConfig.atlDownloadBaseURL + entry.url : entry.url;
        library->hint = "local";
        // "a:core:1" and "b:core:1" would both be "core-1.jar", so the second gets another name.
        // The override must be set before `jarPath` is called below, so that the file is saved
        // where the library will be looked for.
        const QString fileName = takeFreeName(name.fileName(), fileNames);
        if (fileName != name.fileName())
            library->fileNameOverride = fileName;
        m_libraries += library;
        const auto download = Net::ApiDownload::makeFile(QUrl(library->absoluteUrl), library->jarPath({}, folder));
        download->addValidator(new Net::ChecksumValidator(QCryptographicHash::Md5, entry.md5));
        job->addNetAction(download);
    }
    return runJob(job);
}

bool PackInstallTask::createLibrariesComponent(PackProfile& components)
{
    // A pack without libraries of its own gets no component for them, which is a success.
    if (m_libraries.isEmpty())
        return true;
    const auto patch = newPatch(m_packName + ' ' + m_versionName + " (libraries)");
    patch->libraries = m_libraries;
    if (components.installPatch(patch))
        return true;
    m_errorMessage = tr("Failed to create libraries component");
    return false;
}

bool PackInstallTask::createPackComponent(PackProfile& components)
{
    // The pack can tie its main class and arguments to a mod by name. They apply if no mod is
    // named or if the pack's list has it.
    const auto isWanted = [this](const QString& mod) {
        const QList<VersionMod>& mods = m_packVersion.mods;
        return mod.isEmpty() ||
               std::any_of(mods.begin(), mods.end(), [&](const VersionMod& other) { return other.name == mod; });
    };
    // The fields are bound by position, so their order in the two structs matters.
    const auto& [mainClass, mainClassDepends] = m_packVersion.mainClass;
    const auto& [arguments, argumentsDepend] = m_packVersion.extraArguments;

    const auto patch = newPatch(m_packName + ' ' + m_versionName);
    if (isWanted(mainClassDepends))
        patch->mainClass = mainClass;
    if (isWanted(argumentsDepend))
        patch->tweakers = tweakClassesOf(arguments);
    // Removes what a component already brings, so that nothing is set twice. If the pack has the
    // tweakers [A, B] and Forge has [A], only [B] remains.
    for (const VersionPtr& version : std::as_const(m_extraComponents)) {
        const auto file = version->data();
        if (!file)
            continue;
        if (file->mainClass == patch->mainClass)
            patch->mainClass.clear();
        patch->tweakers.removeIf([&](const QString& tweaker) { return file->tweakers.contains(tweaker); });
    }
    // When nothing is left, no patch is installed, and that counts as success.
    if ((patch->mainClass.isEmpty() && patch->tweakers.isEmpty()) || components.installPatch(patch))
        return true;
    m_errorMessage = tr("Failed to create pack component");
    return false;
}

} // namespace ATLauncher
