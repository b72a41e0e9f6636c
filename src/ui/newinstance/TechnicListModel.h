// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/PackListModel.h"

#include <optional>

namespace Technic {

struct Modpack
{
    QString slug; ///< its name in addresses
    QString name;
    QString logoUrl; ///< may be empty
};

/// Where the service tells all about a pack.
QString addressOf(const QString& slug);

/// The packs that the service finds. Its answers have no pages.
class ListModel : public PackList<Modpack>
{
    Q_OBJECT

public:
    explicit ListModel(QObject* parent);

    /// An empty text finds the packs that many play now; "#" with a slug, or a pack's address at the service, finds
    /// that pack. The same text again only repeats a search that has failed.
    void searchWithTerm(const QString& term);

protected:
    PackLook lookOf(int row) const override;

private:
    std::optional<QString> m_term;
};

} // namespace Technic
