// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/ProfileUtils.h"

#include "core/FileSystem.h"
#include "meta/OneSixVersionFormat.h"

namespace {

VersionFilePtr errorPatch(const QFileInfo& file, const QString& message)
{
    auto patch = std::make_shared<VersionFile>();
    patch->isReadable = false;
    patch->uid = patch->name = file.completeBaseName();
    patch->addProblem(ProblemSeverity::Error, message);
    return patch;
}

QString describeParseError(const QFileInfo& file, const QByteArray& data, const QJsonParseError& error)
{
    const QByteArray before = data.first(std::clamp<qsizetype>(error.offset, 0, data.size()));
    const auto line = before.count('\n') + 1;
    const auto column = before.size() - (before.lastIndexOf('\n') + 1);
    return QObject::tr("Unable to process the version file %1: %2 at line %3 column %4.")
        .arg(file.fileName(), error.errorString(), QString::number(line), QString::number(column));
}

} // namespace

VersionFilePtr ProfileUtils::parseJsonFile(const QFileInfo& info, bool requireOrder)
{
    QFile file(info.absoluteFilePath());
    if (!file.open(QIODevice::ReadOnly)) {
        return errorPatch(
            info, QObject::tr("Unable to open the version file %1: %2.").arg(info.fileName(), file.errorString()));
    }
    try {
        const QByteArray data = FS::read(file);
        QJsonParseError error;
        const QJsonDocument document = QJsonDocument::fromJson(data, &error);
        if (error.error != QJsonParseError::NoError)
            return errorPatch(info, describeParseError(info, data, error));
        return OneSixVersionFormat::versionFileFromJson(document, file.fileName(), requireOrder);
    } catch (const Exception& e) {
        return errorPatch(info, e.what());
    }
}

bool ProfileUtils::saveJsonFile(const QJsonDocument& document, const QString& path)
{
    PSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) {
        qWarning() << "Couldn't open" << path << "for writing:" << file.errorString();
        return false;
    }
    file.write(document.toJson());
    if (!file.commit()) {
        qWarning() << "Couldn't save" << path << "error:" << file.errorString();
        return false;
    }
    return true;
}
