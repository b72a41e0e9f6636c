// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/PlatformService.h"

/// Plays Modrinth's API, in which a project has versions, each with one or several files.
class ModrinthService : public PlatformService
{
public:
    inline static const QString host = "localhost";

    ModrinthService(HttpServer& server, const QJsonObject& addresses, const QList<OfferedProject>& projects);

    Answer answer(const HttpRequest& request) const override;

    static QString versionId(const OfferedProject& project, const QString& number);
    /// The file's path on the server.
    static QString pathOf(const OfferedProject& project, const OfferedVersion& version, const OfferedFile& file);

private:
    QJsonObject describe(const OfferedProject& project);
    QJsonObject describe(const OfferedProject& project, const OfferedVersion& version);

    QString description(const OfferedProject& project);

    Answer answerOfProject(const QJsonObject& project, const Question& question) const;
    Answer answerByHash(const Question& question) const;
    Answer search(const Question& question) const;
    static QStringList termsFor(const QJsonObject& project);
    static QJsonObject toHit(const QJsonObject& project);

    /// The project's versions for one of the games and one of the loaders. An empty list matches all.
    Objects versionsOf(const QJsonValue& projectId, const QStringList& games = {},
                       const QStringList& loaders = {}) const;
    Objects versionsWithFile(const QString& algorithm, const QString& hash) const;
    static Answer first(const Objects& objects) { return objects.isEmpty() ? Answer(404) : json(objects.first()); }

    Objects m_projects;
    Objects m_versions; ///< the newest version of each project first
    Objects m_categories;
};
