// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/PackListModel.h"

#include "core/Json.h"

#include <QSize>

namespace {

/// Rows and tool tips are plain text, but some services end lines with "<br>".
QString withPlainLineBreaks(QString description)
{
    // Replaces just this exact spelling: "a<br>b" becomes two lines, while "<br/>" stays as it is.
    return description.replace("<br>", "\n");
}

} // namespace

PackListModel::PackListModel(QObject* parent, const QString& cacheBase, const QString& placeholder)
    : QAbstractListModel(parent), m_logos(cacheBase, placeholder)
{
    // Logos can finish loading after their rows were painted. This connection makes the views ask
    // for them again.
    connect(&m_logos, &ProjectLogos::loaded, this, &PackListModel::announceLogo);
}

void PackListModel::load()
{
    // While loading, or once loaded, a further call does nothing, so callers may repeat it freely.
    // A list that doesn't override `fetch` stays idle.
    if (m_state == State::Idle || m_state == State::Failed)
        fetch();
}

void PackListModel::stopLoading()
{
    if (!isLoading())
        return;
    m_request.reset();
    // Idle lets the next `load` fetch again. The rows that were already added stay.
    m_state = State::Idle;
    emit loadingChanged();
}

void PackListModel::ask(const QString& name, const QUrl& url, std::function<void(const QJsonDocument& answer)> read)
{
    m_request = Net::JsonRequest::get(name, url);
    // The lambda owns `read`, so the caller's function may go out of scope. With `this` as the
    // context, the connection ends with the model.
    connect(m_request.get(), &Task::succeeded, this, [this, read = std::move(read)] { receive(read); });
    connect(m_request.get(), &Task::failed, this, &PackListModel::endLoading);
    connect(m_request.get(), &Net::JsonRequest::paused, this, &PackListModel::setPauseNotice);
    // Comes before `start`, so that a request that fails at once can't have its result overwritten
    // by the loading state.
    enterLoadingState();
    m_request->start();
}

void PackListModel::receive(const std::function<void(const QJsonDocument& answer)>& read)
{
    const auto request = m_request; // `read` may replace `m_request`
    try {
        read(request->takeAnswer());
        // If `read` has asked for another page, `m_request` is now the new request, and loading
        // must go on. If `read` has stopped the loading, the pointer is null and the idle state
        // stays.
        if (m_request == request)
            endLoading();
    } catch (const Json::JsonException& e) {
        qWarning() << "Unreadable packs:" << request->describe() << e.what();
        endLoading(request->unreadableReason());
    }
}

void PackListModel::enterLoadingState()
{
    m_state = State::Loading;
    m_problem.clear();
    m_notice.clear();
    emit loadingChanged();
}

void PackListModel::setPauseNotice(const QString& notice)
{
    m_notice = notice;
    emit loadingChanged();
}

void PackListModel::endLoading(const QString& problem)
{
    // The text alone decides the outcome: an empty `problem` means success, and any other text
    // means failure, after which `load` tries again.
    m_state = problem.isEmpty() ? State::Loaded : State::Failed;
    m_problem = problem;
    m_notice.clear();
    emit loadingChanged();
}

void PackListModel::announceLogo(const QString& url)
{
    for (int row = 0; row < rowCount(); ++row) {
        // Doesn't stop at the first match, as several packs can share a logo. Both roles that
        // depend on the logo are announced.
        if (packInfo(row).logoUrl == url)
            emit dataChanged(index(row), index(row), {Qt::DecorationRole, LogoFileRole});
    }
}

QVariant PackListModel::data(const QModelIndex& index, int role) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return QString("INVALID INDEX %1").arg(index.row());
    switch (role) {
    case Qt::DisplayRole:
    case TitleRole:
        return packInfo(index.row()).title;
    case DescriptionRole:
        return withPlainLineBreaks(packInfo(index.row()).description);
    case Qt::ToolTipRole:
        return withPlainLineBreaks(shortDescription(packInfo(index.row()).description));
    case Qt::DecorationRole:
        return m_logos.find(packInfo(index.row()).logoUrl);
    case LogoFileRole:
        return m_logos.findFilePath(packInfo(index.row()).logoUrl);
    case Qt::SizeHintRole:
        return QSize(0, 58);
    case PackRole:
        return packAsVariant(index.row());
    case InstalledRole:
        return false;
    default:
        return {};
    }
}
