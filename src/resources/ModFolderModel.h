// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceFolderModel.h"

class Mod;

/// The mods of one folder. It knows which of them need which others, and offers to enable or disable them together.
class ModFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    ModFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                   QObject* parent = nullptr);

    QList<Mod*> loadedMods() const;
    /// One for each row, from the indexes in the first column.
    QList<Mod*> selectedMods(const QModelIndexList& indexes) const;
    /// The mods that would have to be enabled or disabled too, because these need them or they need these. None for
    /// `TOGGLE`.
    QModelIndexList getAffectedMods(const QModelIndexList& indexes, EnableAction action) const;

    bool deleteResources(const QModelIndexList& indexes) override;
    /// Asks the player whether to change the affected mods too. False when there is nothing to change.
    bool setResourceEnabled(const QModelIndexList& indexes, EnableAction action) override;

protected:
    void resourcesChanged() override;

private:
    static QList<ResourceColumn> modColumns(ModFolderModel* list);
    void readIcon(Mod& mod);
};
