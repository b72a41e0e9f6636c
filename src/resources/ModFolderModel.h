// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceFolderModel.h"

class Mod;

/// The list of the mods in a folder. Offers to enable or disable mods together with those that they depend on.
class ModFolderModel : public ResourceFolderModel
{
    Q_OBJECT

public:
    ModFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                   QObject* parent = nullptr);

    /// All mods, without those whose file is missing.
    QList<Mod*> loadedMods() const;
    /// The mods of the indexes in the first column, so that each row counts once.
    QList<Mod*> selectedMods(const QModelIndexList& indexes) const;
    /// For enabling, returns the disabled mods that the given ones need. For disabling, returns the enabled mods that
    /// need the given ones. Empty for `TOGGLE`.
    QModelIndexList getAffectedMods(const QModelIndexList& indexes, EnableAction action) const;

    bool deleteResources(const QModelIndexList& indexes) override;
    /// Asks the player whether to change the affected mods too. Returns false unless all changes have succeeded.
    bool setResourceEnabled(const QModelIndexList& indexes, EnableAction action) override;

protected:
    void onResourcesChanged() override;

private:
    static QList<ResourceColumn> modColumns(ModFolderModel* list);
    void startReadingIcon(Mod& mod);
};
