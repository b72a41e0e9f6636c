// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

#include <QObject>

/// What a player searches for on one mod platform, a page at a time and with one request at a time. "#" with an id
/// behind it finds that one project; when there is none of the wanted type, it is searched for as any other text.
class ProjectSearch : public QObject
{
    Q_OBJECT

public:
    using Projects = QList<ModPlatform::IndexedPack::Ptr>;

    /// `makeArguments` is asked before each page, for all but its text and offset. It may handle events.
    ProjectSearch(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type,
                  std::function<ResourceAPI::SearchArgs()> makeArguments);
    ~ProjectSearch() override;

    /// From now on an id finds its project whatever that is.
    void findAnyType() { m_type.reset(); }

    /// Starts anew for another text, or when other arguments have changed. Else it goes on where it has failed.
    void search(const QString& text, bool haveArgumentsChanged);
    /// From the first page, whatever is under way.
    void restart();

    bool isRunning() const { return m_state == State::Running; }
    bool canFetchMore() const { return m_state == State::MoreAvailable; }
    void fetchMore();

signals:
    /// What was found before is out of date.
    void restarted();
    /// Each request, just before it starts.
    void requested(Net::JsonRequest* request);
    void pageFound(const ProjectSearch::Projects& projects);
    /// The one that was asked for by its id.
    void projectFound(const ModPlatform::IndexedPack::Ptr& project);
    /// With a reason for the player, and the HTTP status or -1.
    void failed(const QString& reason, int code);
    /// Nothing is under way any more. Comes after what was found, or has failed.
    void ended();

private:
    enum class State { Idle, Running, MoreAvailable, Finished, Failed };

    void requestNext();
    void request();
    void lookUp(const QString& id);
    void searchForIdAsText();
    void start(const Net::JsonRequest::Ptr& request);
    void stop();
    template <typename T>
    ResourceAPI::Callback<T> handlers(void (ProjectSearch::*onSucceed)(T& result));

    void receivePage(Projects& projects);
    void receiveProject(ModPlatform::IndexedPack::Ptr& project);
    void fail(const QString& reason, int code);
    void announceEnd();

    const ResourceAPI& m_api;
    std::optional<ModPlatform::ResourceType> m_type;
    const std::function<ResourceAPI::SearchArgs()> m_makeArguments;

    State m_state = State::Idle;
    QString m_text;
    bool m_isNoId = false; ///< the text looks like an id, but no project of the type has it
    int m_offset = 0;
    int m_requestCount = 0;
    Net::JsonRequest::Ptr m_request; ///< null once we no longer want it
};
