// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/PlatformService.h"

/// Plays CurseForge's API, in which the files belong directly to a project.
class CurseForgeService : public PlatformService
{
public:
    inline static const QString host = "127.0.0.1";

    CurseForgeService(HttpServer& server, const QJsonObject& addresses, const QList<OfferedProject>& projects);

    Answer answer(const HttpRequest& request) const override;

    static int fileId(const OfferedProject& project, const QString& fileName);

private:
    QJsonObject describe(const OfferedProject& project);
    QJsonObject describe(const OfferedProject& project, const OfferedVersion& version, const OfferedFile& file);
    QString description(const QJsonObject& project) const;
    QJsonObject categoryOf(const OfferedProject& project);

    Answer answerOfProject(const QJsonObject& project, const Question& question) const;
    Answer search(const Question& question) const;
    /// Whether a file is for this version of the game and one of these loaders, given by number.
    static bool fits(const QJsonObject& file, const QString& game, const QStringList& loaders);
    Answer matches(const QStringList& fingerprints) const;
    /// Wraps an answer as the API does: {"data": ...}.
    static Answer data(const QJsonValue& value) { return json(QJsonObject{{"data", value}}); }
    static Answer data(const Objects& objects) { return data(toArray(objects)); }
    static Answer page(const Objects& objects, const Question& question, int most);

    Objects m_projects;
    Objects m_files; ///< the newest file of each project first
    Objects m_categories;
};
