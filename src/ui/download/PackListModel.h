// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"
#include "ui/download/ProjectLogos.h"
#include "ui/download/ProjectRole.h"

#include <QAbstractListModel>

#include <functional>

/// How lists show a pack. Without an address for its logo, they show a placeholder.
struct PackLook
{
    QString title;
    QString description;
    QString logoUrl;
};

/// The packs that a service offers, as rows for a `ProjectItemDelegate`. Derive from `PackList`, which has the records.
class PackListModel : public QAbstractListModel
{
    Q_OBJECT

public:
    /// Fetches the packs, unless they are there or on their way. What has failed is asked for again.
    void load();
    /// The next `load` starts anew.
    void stopLoading();

    bool isLoading() const { return m_state == State::Loading; }
    /// Why packs are missing, for the player. Empty when all went well.
    const QString& problem() const { return m_problem; }
    /// For which pause the player has to wait, as a service has asked for it. Mostly none.
    const QString& notice() const { return m_notice; }

    /// The folder for logos and for the images of descriptions, in the cache of downloaded files.
    const QString& iconCacheBase() const { return m_logos.cacheBase(); }

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

signals:
    /// Comes with each request, as some lists need several, and when all have ended.
    void loadingChanged();

protected:
    PackListModel(QObject* parent, const QString& cacheBase, const QString& placeholder = "screenshot-placeholder");

    /// Starts to load the whole list. Lists that only show what a search finds don't need it.
    virtual void fetch() {}

    virtual PackLook lookOf(int row) const = 0;
    virtual QVariant packOf(int row) const = 0;

    /// Asks the service, and drops the request before. `read` may throw a `Json::JsonException`. The loading ends when
    /// `read` returns, unless it has asked for more.
    void ask(const QString& name, const QUrl& url, std::function<void(const QJsonDocument& answer)> read);

    // For lists that do not load with `ask`.
    void startLoading();
    void endLoading(const QString& problem = {});
    void tellOfPause(const QString& notice);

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

/// The records behind the rows.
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

    QVariant packOf(int row) const final { return QVariant::fromValue(packAt(row)); }

private:
    QList<Pack> m_packs;
};
