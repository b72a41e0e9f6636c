// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/PackListModel.h"

#include <optional>

namespace Technic {

struct Modpack
{
    QString slug; ///< the pack's name in URLs
    QString name;
    QString logoUrl; ///< may be empty
};

/// Returns the URL for the details of a pack.
QString packDetailsUrl(const QString& slug);

/// The packs that a search finds. The service sends all of them at once.
class ListModel : public PackList<Modpack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

    /// An empty term finds the trending packs; "#" with a slug, or a pack's URL at the service, finds that pack. The
    /// same term again only retries a failed search.
    void searchWithTerm(const QString& term);

protected:
    PackInfo packInfo(int row) const override;

private:
    std::optional<QString> m_term;
};

} // namespace Technic
