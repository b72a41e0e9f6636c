// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"
#include "ui/newinstance/PackPage.h"

#include <QUrl>

namespace Technic {
class ListModel;
}

class TechnicPage : public PackPage
{
    Q_OBJECT

public:
    explicit TechnicPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "technic"; }
    QString displayName() const override { return "Technic"; }
    QIcon icon() const override { return QIcon::fromTheme("technic"); }
    QString helpPage() const override { return "Technic-platform"; }

protected:
    void search(const QString& text) override;
    void showPack(const QModelIndex& row) override;
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;

private:
    /// The source of the chosen pack: one archive, or a Solder server with several builds.
    struct Source
    {
        QUrl url;
        bool isSolder = false;
        QString gameVersion;
    };

    /// Sends a request about the chosen pack, and drops the previous one. `show` gets the answer.
    void ask(const QString& name, const QUrl& url, void (TechnicPage::*show)(const QJsonObject& answer));
    void reportUnreadable();
    void showDetails(const QJsonObject& details);
    void requestBuilds();
    void showBuilds(const QJsonObject& answer);

    Technic::ListModel* const m_packs;
    Net::JsonRequest::Ptr m_request;
    Source m_source;
};
