// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/FlameLink.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/StringUtils.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/RunWithProgress.h"

#include <QCoreApplication>
#include <QUrlQuery>

namespace {

/// The translation context of these texts is `MainWindow`.
struct FlameLinkText
{
    Q_DECLARE_TR_FUNCTIONS(MainWindow)
};

/// Returns an id that is safe as a part of a URL, or an empty string.
QString idIn(const QUrlQuery& query, const QString& key)
{
    // A missing key gives an empty value, so the result is then empty whatever canBeId says.
    const QString id = query.queryItemValue(key);
    return ResourceAPI::of(ModPlatform::ResourceProvider::CurseForge).canBeId(id) ? id : QString();
}

std::optional<ModPlatform::IndexedVersion> readLinkedFile(const QJsonDocument& answer)
{
    try {
        return FlameMod::loadIndexedPackVersion(Json::requireIsType<QJsonObject>(Json::requireObject(answer), "data"));
    } catch (const Json::JsonException& e) {
        qWarning() << "Error while reading a file of CurseForge:" << e.what() << answer;
        return {};
    }
}

QString whyNotRead(const Net::JsonRequest& request)
{
    // Called for failed requests and for successful ones with an unusable answer, which keep their
    // reasons in different places.
    const QString reason = request.wasSuccessful() ? request.unreadableReason() : request.failReason();
    // Without this capability, the reason alone would not tell the player what to do, so the hint
    // about the key is joined to it.
    if (AppServices::instance()->capabilities().testFlag(AppServices::SupportsFlame))
        return reason;
    const QString missing =
        FlameLinkText::tr("CurseForge needs a key, which you can enter in the settings, under Services.");
    return StringUtils::withReason(missing, reason);
}

} // namespace

bool isFlameInstallLink(const QUrl& link)
{
    // With the launcher's own scheme, the host must be "install" as well. For "curseforge" the
    // scheme is enough here, and the ids are checked only when the file is fetched.
    return link.scheme() == "curseforge" || (link.scheme() == BuildConfig.binaryName && link.host() == "install");
}

std::optional<ModPlatform::IndexedVersion> fetchLinkedFileInfo(const QUrl& link, const QPointer<QWidget>& window)
{
    const QUrlQuery query(link);
    const QString platform = query.queryItemValue("platform");
    // The scheme "curseforge" already names the platform. A link with another scheme must name it
    // in the query, in any letter case: "platform=CurseForge" passes, while a link without
    // `platform` ends here.
    if (link.scheme() != "curseforge" && platform.toLower() != "curseforge") {
        qDebug() << "Invalid mod distribution platform:" << platform;
        return {};
    }
    const QString projectId = idIn(query, "addonId");
    const QString fileId = idIn(query, "fileId");
    if (projectId.isEmpty() || fileId.isEmpty()) {
        qDebug() << "Invalid curseforge link:" << StringUtils::withoutSecrets(link);
        return {};
    }

    const auto request = FlameAPI::getFile(projectId, fileId);
    request->setAskRetry(false); // the player is told why it failed, and can open the link again
    execWithProgress(*request, window);
    // An abort is no error to report, so this comes before the message below.
    if (request->wasAborted())
        return {};
    // The answer is read only after a success. An unreadable one gives nullopt too, so a single
    // check covers both kinds of failure.
    auto file = request->wasSuccessful() ? readLinkedFile(request->answer()) : std::nullopt;
    if (!file)
        CustomMessageBox::showError(window, FlameLinkText::tr("Error"), whyNotRead(*request));
    return file;
}
