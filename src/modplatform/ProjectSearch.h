// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ResourceAPI.h"

#include <QObject>

/// Searches one mod platform for projects, page by page, with one request at a time. "#" with an id finds that project.
/// When no project of the wanted type has the id, it is searched for as text.
class ProjectSearch : public QObject
{
    Q_OBJECT

public:
    using Projects = QList<ModPlatform::IndexedPack::Ptr>;

    /// `makeArguments` is called before each page, for all arguments but text and offset. It may process events.
    ProjectSearch(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type,
                  std::function<ResourceAPI::SearchArgs()> makeArguments);
    ~ProjectSearch() override;

    /// Makes a search for an id find projects of any type.
    void allowAnyTypeForIdSearch() { m_type.reset(); }

    /// Restarts when the text or other arguments have changed. Otherwise only repeats a failed request.
    void search(const QString& text, bool haveArgumentsChanged);
    /// Aborts a running request, and requests the first page.
    void restart();

    bool isRunning() const { return m_state == State::Running; }
    bool canFetchMore() const { return m_state == State::MoreAvailable; }
    void fetchMore();

signals:
    /// Emitted when a new search starts, so that earlier results are outdated.
    void restarted();
    /// Emitted before each request starts.
    void requested(Net::JsonRequest* request);
    void pageFound(const ProjectSearch::Projects& projects);
    /// Emitted for a search by id.
    void projectFound(const ModPlatform::IndexedPack::Ptr& project);
    /// `reason` is for the player, `code` is the HTTP status or -1.
    void failed(const QString& reason, int code);
    /// Emitted after the results or the failure, unless a listener has started another request.
    void ended();

private:
    enum class State { Idle, Running, MoreAvailable, Finished, Failed };

    void requestFromEventLoop();
    void request();
    void lookUp(const QString& id);
    void retryAsTextSearch();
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
    bool m_isUnknownId = false; ///< the text looks like an id, but no project of the type has it
    int m_offset = 0;
    int m_requestCount = 0;
    Net::JsonRequest::Ptr m_request; ///< null when no answer is expected
};
