// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/LegacyFtbPackFetchTask.h"
#include "modpacks/LegacyFtbPrivatePackManager.h"
#include "ui/newinstance/PackFilterModel.h"

namespace LegacyFTB {

/// Packs of the old FTB service, which has them in several lists.
class ListModel : public PackList<Modpack>
{
    Q_OBJECT

public:
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

protected:
    explicit ListModel(QObject* parent) : PackList(parent, "FTBPacks") {}

    PackLook lookOf(int row) const override;
};

/// The packs of FTB itself, or those of others. Both lists come together.
class PublicListModel : public ListModel
{
    Q_OBJECT

public:
    PublicListModel(std::shared_ptr<PackFetchTask> lists, PackType type, QObject* parent);

protected:
    void fetch() override;

private:
    const std::shared_ptr<PackFetchTask> m_lists;
};

/// The packs that the player was given codes for. Each code has a list of its own.
class PrivateListModel : public ListModel
{
    Q_OBJECT

public:
    explicit PrivateListModel(QObject* parent);

    void addCode(const QString& code);
    /// The packs of the code stay listed until the packs are loaded again.
    void removeCode(const QString& code);
    /// Removes the pack together with its code.
    void remove(int row);
    /// The codes without a pack. Each is given once, also when it fails again.
    QStringList takeFailedCodes();

protected:
    void fetch() override;

private:
    struct Missing
    {
        QString problem;
        bool isTaken = false; ///< by `takeFailedCodes`
    };

    void ask(const QStringList& codes);
    void endCode(const QString& code, const QString& problem = {});
    void tellOutcome();

    PackFetchTask m_lists;
    std::optional<PrivatePackManager> m_codes; ///< since the first time that packs were wanted
    QMap<QString, Missing> m_missing;          ///< codes that have brought nothing yet
    int m_awaited = 0;
};

class FilterModel : public PackFilter<Modpack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace LegacyFTB
