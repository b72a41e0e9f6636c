// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ProjectSearch.h"

#include <QJsonArray>
#include <QPointer>

#include <utility>

namespace {

// Runs a paged search as a small state machine. `search`, `restart` and `fetchMore` set the state
// to Running and queue `request`, which looks up one project by id or asks for a page of text
// results. The handlers take the request out of `m_request` and set the new state before they
// emit, so listeners can ask for more at once. `m_requestCount` shows a queued call that a later
// one has replaced it. The page size must match the clients' limit, as a shorter page ends the
// search.
constexpr int projectsPerPage = 25;

} // namespace

ProjectSearch::ProjectSearch(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type,
                             std::function<ResourceAPI::SearchArgs()> makeArguments)
    : m_api(ResourceAPI::of(provider)), m_type(type), m_makeArguments(std::move(makeArguments))
{
}

ProjectSearch::~ProjectSearch() = default;

void ProjectSearch::search(const QString& text, bool haveArgumentsChanged)
{
    const bool isOtherText = text != m_text;
    // Other changed arguments keep the flag, so an id that was not found is not looked up again.
    if (isOtherText)
        m_isUnknownId = false;
    m_text = text;
    // Repeating a failed request keeps `m_offset`, so the pages before it stay valid. In the other
    // states, the same search is left as it is.
    if (isOtherText || haveArgumentsChanged || m_state == State::Idle)
        restart();
    else if (m_state == State::Failed)
        requestFromEventLoop();
}

void ProjectSearch::restart()
{
    stop();
    m_offset = 0;
    emit restarted();
    requestFromEventLoop();
}

void ProjectSearch::fetchMore()
{
    if (canFetchMore())
        requestFromEventLoop();
}

/// Sends the request from the event loop: `m_makeArguments` may process events, which may delete our caller.
void ProjectSearch::requestFromEventLoop()
{
    m_state = State::Running;
    // Two restarts in a row capture 1 and 2. When the queued calls run, the count is 2, so only
    // the second sends a request.
    const int number = ++m_requestCount;
    const auto requestIfWanted = [this, number] {
        if (number == m_requestCount)
            request();
    };
    QMetaObject::invokeMethod(this, requestIfWanted, Qt::QueuedConnection);
}

void ProjectSearch::request()
{
    // After a failed lookup, the whole text is searched, including the "#".
    if (m_text.startsWith('#') && m_api.canBeId(m_text.mid(1)) && !m_isUnknownId) {
        lookUp(m_text.mid(1));
        return;
    }

    const int number = m_requestCount;
    const QPointer<ProjectSearch> self(this);
    const auto makeArguments = m_makeArguments; // the member may be deleted while its copy runs
    ResourceAPI::SearchArgs args = makeArguments();
    // Tests `self` first, as the members cannot be read once the object is deleted. Another number
    // means that a newer request is queued.
    if (!self || number != m_requestCount)
        return;
    args.search = m_text;
    args.offset = m_offset;
    start(m_api.searchProjects(args, handlers(&ProjectSearch::receivePage)));
}

void ProjectSearch::lookUp(const QString& id)
{
    const auto project = std::make_shared<ModPlatform::IndexedPack>();
    project->projectId = id;
    auto callback = handlers(&ProjectSearch::receiveProject);
    // The capture copies the old `onFail` before the assignment replaces it. Other errors than 404
    // say nothing about the id, so they end the search.
    callback.onFail = [this, onFail = callback.onFail](const QString& reason, int code) {
        if (code == 404)
            retryAsTextSearch();
        else
            onFail(reason, code);
    };
    start(m_api.getProjectInfo({project}, callback, false));
}

void ProjectSearch::retryAsTextSearch()
{
    m_isUnknownId = true;
    requestFromEventLoop();
}

/// Creates the callbacks for a request. They do nothing when `stop` has aborted it.
template <typename T>
ResourceAPI::Callback<T> ProjectSearch::handlers(void (ProjectSearch::*onSucceed)(T& result))
{
    return {[this, onSucceed](T& result) { (this->*onSucceed)(result); },
            [this](const QString& reason, int code) { fail(reason, code); },
            [this] {
                if (!m_request) // aborted by `stop`
                    return;
                qCritical() << "A search was aborted by an unknown reason!";
                restart();
            }};
}

void ProjectSearch::start(const Net::JsonRequest::Ptr& request)
{
    if (!request) // null when the request has already failed
        return;
    request->setAskRetry(false); // players can just search again
    m_request = request;
    emit requested(request.get());
    request->start();
}

void ProjectSearch::stop()
{
    // Empties `m_request` before aborting, as the abort handler would otherwise restart the
    // search.
    if (const auto request = std::exchange(m_request, {}))
        request->abort();
}

void ProjectSearch::receivePage(Projects& projects)
{
    // Count the projects in the answer, as `projects` lacks the unreadable ones.
    const auto request = std::exchange(m_request, {});
    const bool isLast = m_api.documentToArray(request->answer()).size() < projectsPerPage;
    m_state = isLast ? State::Finished : State::MoreAvailable;
    // Only advances after a success: 0, 25, 50. With exactly 25 matches, the page at 25 is empty
    // and ends the search.
    m_offset += projectsPerPage;
    emit pageFound(projects);
    announceEnd();
}

void ProjectSearch::receiveProject(ModPlatform::IndexedPack::Ptr& project)
{
    const auto request = std::exchange(m_request, {});
    // An unreadable answer also arrives here as a success, and leaves the name of the new pack
    // empty.
    if (project->name.isEmpty()) {
        fail(request->unreadableReason(), -1);
        return;
    }
    // A project that names no types is accepted.
    if (m_type && !project->types.isEmpty() && !project->types.contains(*m_type)) {
        retryAsTextSearch();
        return;
    }
    m_state = State::Finished;
    emit projectFound(project);
    announceEnd();
}

void ProjectSearch::fail(const QString& reason, int code)
{
    m_request.reset();
    m_state = State::Failed;
    emit failed(reason, code);
    announceEnd();
}

/// Emits `ended`, unless a listener has already requested more.
void ProjectSearch::announceEnd()
{
    if (!isRunning())
        emit ended();
}
