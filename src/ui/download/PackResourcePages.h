// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/download/ResourcePage.h"

namespace ResourceDownload {

// Gives the pages for resource packs, texture packs, shader packs and data packs their wording and
// the folder names in project addresses. The classes add no state and reuse the constructors of
// their base, so a platform page such as `ModrinthPage` can derive from them and supply the model.
// Texture packs derive from resource packs and change the names alone.
class ResourcePackResourcePage : public ResourcePage
{
    Q_OBJECT

protected:
    using ResourcePage::ResourcePage;

    QString kindPluralName() const override { return tr("resource packs"); }
    QString kindSingularName() const override { return tr("resource pack"); }
    ProjectUrlFolders projectUrlFolders() const override
    {
        // The folders belong to the platforms and don't follow the names shown to the player: for
        // `flame`, resource packs are under "texture-packs".
        return {.modrinth = "resourcepack", .flame = "texture-packs"};
    }
};

/// The platforms list texture packs as resource packs.
class TexturePackResourcePage : public ResourcePackResourcePage
{
    Q_OBJECT

protected:
    using ResourcePackResourcePage::ResourcePackResourcePage;

    // `projectUrlFolders` is not overridden here, so texture packs keep "resourcepack" and
    // "texture-packs".
    QString kindPluralName() const override { return tr("texture packs"); }
    QString kindSingularName() const override { return tr("texture pack"); }
};

class ShaderPackResourcePage : public ResourcePage
{
    Q_OBJECT

protected:
    using ResourcePage::ResourcePage;

    QString kindPluralName() const override { return tr("shader packs"); }
    QString kindSingularName() const override { return tr("shader pack"); }
    // Neither folder can be derived from the name of the kind, so both are spelled out.
    ProjectUrlFolders projectUrlFolders() const override { return {.modrinth = "shaders", .flame = "customization"}; }
};

class DataPackResourcePage : public ResourcePage
{
    Q_OBJECT

protected:
    using ResourcePage::ResourcePage;

    QString kindPluralName() const override { return tr("data packs"); }
    QString kindSingularName() const override { return tr("data pack"); }
    ProjectUrlFolders projectUrlFolders() const override { return {.modrinth = "datapack", .flame = "data-packs"}; }
};

} // namespace ResourceDownload
