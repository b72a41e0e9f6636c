// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"
#include "ui/download/ProjectLogos.h"
#include "ui/download/ProjectRole.h"

#include <QAbstractListModel>

#include <functional>

/// What lists show of a pack. Without a `logoUrl`, they show a placeholder.
struct PackInfo
{
    QString title;
    QString description;
    QString logoUrl;
};

/// The packs that a service offers, as rows for a `ProjectItemDelegate`. Derive from `PackList`, which stores them.
class PackListModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// Loads the packs, unless they are loaded or loading. Tries again after a failure.
    void load();
    /// Cancels loading. The next `load` starts from the beginning.
    void stopLoading();

    bool isLoading() const { return m_state == State::Loading; }
    /// The error message for the player. Empty when there was no error.
    const QString& problem() const { return m_problem; }
    /// Tells the player how long a busy service makes the launcher wait. Usually empty.
    const QString& notice() const { return m_notice; }

    /// The folder in the download cache for logos and for the images of descriptions.
    const QString& iconCacheBase() const { return m_logos.cacheBase(); }

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

signals:
    /// Emitted when a request starts, when the service asks for a pause, and when loading ends.
    void loadingChanged();

protected:
    PackListModel(QObject* parent, const QString& cacheBase, const QString& placeholder = "screenshot-placeholder");

    /// Starts loading the whole list. Lists that only show search results don't need this.
    virtual void fetch() {}

    virtual PackInfo packInfo(int row) const = 0;
    virtual QVariant packAsVariant(int row) const = 0;

    /// Sends a request, and drops the previous one. `read` may throw a `Json::JsonException`. Loading ends when `read`
    /// returns, unless it has called `ask` again.
    void ask(const QString& name, const QUrl& url, std::function<void(const QJsonDocument& answer)> read);

    // For lists that do not load with `ask`.
    void enterLoadingState();
    void endLoading(const QString& problem = {});
    void setPauseNotice(const QString& notice);

private:
    enum class State { Idle, Loading, Loaded, Failed };

    void receive(const std::function<void(const QJsonDocument& answer)>& read);
    void announceLogo(const QString& url);

    mutable ProjectLogos m_logos;
    Net::JsonRequest::Ptr m_request;
    State m_state = State::Idle;
    QString m_problem;
    QString m_notice;
};

/// Stores the packs of a list.
template <typename Pack>
class PackList : public PackListModel
{
public:
    const Pack& packAt(int row) const { return m_packs.at(row); }

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(m_packs.size()); }

protected:
    using PackListModel::PackListModel;

    void setPacks(const QList<Pack>& packs)
    {
        beginResetModel();
        m_packs = packs;
        endResetModel();
    }
    void addPacks(const QList<Pack>& packs)
    {
        if (packs.isEmpty())
            return;
        beginInsertRows({}, rowCount(), rowCount() + int(packs.size()) - 1);
        m_packs.append(packs);
        endInsertRows();
    }
    void removePack(int row)
    {
        beginRemoveRows({}, row, row);
        m_packs.removeAt(row);
        endRemoveRows();
    }

    QVariant packAsVariant(int row) const final { return QVariant::fromValue(packAt(row)); }

private:
    QList<Pack> m_packs;
};
