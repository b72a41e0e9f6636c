// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "kit/HttpServer.h"
#include "kit/OfferedProjects.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QJsonObject>
#include <QUrlQuery>

/// Base class of the two mod platforms. Both keep their answers as JSON objects, and search and filter by the members.
class PlatformService
{
public:
    virtual ~PlatformService() = default;

    virtual Answer answer(const HttpRequest& request) const = 0;

protected:
    using Objects = QList<QJsonObject>;

    /// A request, parsed as a web service does.
    struct Question
    {
        explicit Question(const HttpRequest& request);

        QString text(const QString& name) const { return query.queryItemValue(name, QUrl::FullyDecoded); }
        int number(const QString& name, int otherwise) const;
        /// The texts of a JSON list. Numbers in it become texts.
        QStringList list(const QString& name) const;

        QStringList path; ///< without the leading "v1" or "v2"
        QUrlQuery query;
        QJsonObject body;
    };

    struct Link
    {
        QString text;
        QString address;
    };

    /// `addresses` are those of `ModPlatforms`.
    PlatformService(HttpServer& server, const QString& host, const QJsonObject& addresses,
                    const QList<OfferedProject>& projects);

    const OfferedProject& projectCalled(const QString& slug) const;

    // These add a path to the server. The first two return its address.
    QString offer(const QString& path, const Answer& answer);
    QString offerPicture(const OfferedProject& project);
    void offerPage(const QString& path, const OfferedProject& project);

    // Paths and addresses of the web pages about a project.
    static QString curseForgePath(const OfferedProject& project);
    static QString modrinthPath(const OfferedProject& project);
    QString curseForgePage(const OfferedProject& project) const { return m_curseForge + curseForgePath(project); }
    /// Links to the related project on each site that has or had it.
    QList<Link> linksOf(const OfferedProject& project) const;

    static Answer json(const QJsonObject& object);
    static Answer json(const Objects& objects);
    static QJsonArray toArray(const Objects& objects);
    static QStringList texts(const QJsonValue& array) { return array.toVariant().toStringList(); }
    static QStringList words(const QString& text) { return text.split(' ', Qt::SkipEmptyParts); }
    static QString digest(const QByteArray& content, QCryptographicHash::Algorithm algorithm);

    template <typename Predicate>
    static Objects selected(const Objects& objects, Predicate predicate)
    {
        Objects some;
        std::copy_if(objects.begin(), objects.end(), std::back_inserter(some), predicate);
        return some;
    }
    /// The objects whose `member` has one of the values.
    static Objects withAny(const Objects& objects, const QString& member, const QStringList& values);
    static bool overlap(const QStringList& some, const QStringList& others);
    /// Whether the project's name, slug or description contain each of the words.
    static bool mentions(const QJsonObject& project, const QString& text);
    /// Sorts in descending order: the largest number, the latest date or the last name first.
    static void sortDown(Objects& objects, const QString& member);

private:
    HttpServer& m_server;
    const QUrl m_home;
    const QString m_curseForge;
    const QString m_formerCurseForge;
    const QString m_modrinth;
    const QList<OfferedProject> m_offered;
};
