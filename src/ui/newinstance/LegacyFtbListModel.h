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

    PackInfo packInfo(int row) const override;
};

/// The packs of FTB itself, or those of third parties. One task loads both lists.
class PublicListModel : public ListModel
{
    Q_OBJECT

public:
    PublicListModel(std::shared_ptr<PackFetchTask> fetchTask, PackType type, QObject* parent);

protected:
    void fetch() override;

private:
    const std::shared_ptr<PackFetchTask> m_fetchTask;
};

/// Private packs, for which players enter codes. Each code has a list of its own.
class PrivateListModel : public ListModel
{
    Q_OBJECT

public:
    explicit PrivateListModel(QObject* parent);

    void addCode(const QString& code);
    /// Forgets the code. Its packs stay listed as long as this model exists.
    void removeCode(const QString& code);
    /// Removes the pack together with its code.
    void remove(int row);
    /// Returns the codes whose packs failed to load. Each code is returned only once, even if it fails again.
    QStringList takeUnreportedFailedCodes();

protected:
    void fetch() override;

private:
    struct FailedCode
    {
        QString problem;
        bool isReported = false; ///< returned by `takeUnreportedFailedCodes`
    };

    void ask(const QStringList& codes);
    void recordCodeResult(const QString& code, const QString& problem = {});
    void finishLoadingIfDone();

    PackFetchTask m_fetchTask;
    std::optional<PrivatePackManager> m_codes; ///< loaded by the first `fetch`
    QMap<QString, FailedCode> m_failedCodes;   ///< codes whose packs failed to load
    int m_pendingCodeCount = 0;
};

class FilterModel : public PackFilter<Modpack>
{
    Q_OBJECT

public:
    explicit FilterModel(QObject* parent);
};

} // namespace LegacyFTB
