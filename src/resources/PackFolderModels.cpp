// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/PackFolderModels.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "resources/PackParseTasks.h"
#include "resources/ResourcePack.h"
#include "resources/SameResource.h"

namespace {

// Sets up the folder models for data packs, resource packs, texture packs and shader packs. Each
// constructor hands ResourceFolderModel a name, a function for the columns and two factories, one
// for the resources and one for their parse tasks. The casts in this code rely on these fitting
// together: a model's resources must be of the class that its parse task and cells expect. Shader
// packs also get a task that moves their metadata files before an update.
template <typename ReadTask, typename Pack>
ParseTask* createPackParseTask(const Resource& pack)
{
    return new ReadTask(static_cast<const Pack&>(pack));
}

/// A cell with the format of a pack, and a tool tip that explains the column.
ResourceColumn::Cell packFormatCell(const QString& toolTip)
{
    // The cast holds only in models of data packs or resource packs. The text is captured by value
    // because the cell is called long after this function has returned. Roles other than text and
    // tool tip get an empty value.
    return [toolTip](Resource& pack, int role) -> QVariant {
        if (role == Qt::DisplayRole)
            return static_cast<DataPack&>(pack).packFormatStr();
        return role == Qt::ToolTipRole ? toolTip : QVariant();
    };
}

/// Moves the metadata files of shader packs out of the folder ".index", where older versions had them.
class ShaderPackIndexMigrateTask : public FallibleTask
{
public:
    // The lambda copies both folders and calls a static function, so the work doesn't touch the
    // task object.
    ShaderPackIndexMigrateTask(const QDir& source, const QDir& target)
        : FallibleTask([source, target] { return migrate(source, target); })
    {
    }

private:
    // Returns an empty text on success, else the message for the player. Having nothing to move,
    // or no right to do so, also counts as success.
    static QString migrate(const QDir& source, const QDir& target)
    {
        // The usual case once a migration has succeeded, as that deletes the folder.
        if (!source.exists()) {
            qDebug() << source.absolutePath() << "does not exist; nothing to migrate";
            return {};
        }
        // A move changes both folders, so both are checked before the first file is touched.
        for (const QDir& folder : {source, target}) {
            if (QFileInfo(folder.path()).isWritable())
                continue;
            qWarning() << folder.path() << "cannot be changed; shaderpack metadata stays in .index";
            return {};
        }
        // One failure doesn't stop the loop. It is remembered, so that the folder is kept below.
        bool areMoved = true;
        const QStringList names = source.entryList({"*.pw.toml"}, QDir::Files, QDir::Unsorted);
        for (const QString& name : names) {
            const QString ending = ".pw.toml";
            // freeFileName gets the name without the ending, so the ending has to be added for the
            // test. For "a.pw.toml" it gets "a", and the test looks for "a.pw.toml" in the target.
            // Without a free name, the rename could silently replace a record that is already
            // there.
            const auto isFree = [&](const QString& it) { return !QFileInfo(target.filePath(it + ending)).isFile(); };
            const QString from = source.filePath(name);
            const QString to = target.filePath(freeFileName(name.chopped(ending.size()), isFree) + ending);
            if (moveRecord(from, to))
                qDebug() << "Moved" << from << "to" << to;
            else
                areMoved = false;
        }
        // Must come before the deletion, which would otherwise take the records that could not be
        // moved.
        if (!areMoved)
            return ShaderPackFolderModel::tr("Failed to migrate shaderpack metadata from .index");
        return FS::deletePath(source.absolutePath()) ? QString()
                                                     : ShaderPackFolderModel::tr("Failed to remove old .index dir");
    }

    /// Moves a file. Copies only between disks: even a failed copy changes the folder, which triggers another attempt.
    static bool moveRecord(const QString& from, const QString& to)
    {
        std::error_code error;
        // With an error code, this overload reports failure without throwing. A rename can't cross
        // file systems, and only that error leads to FS::move. After others, such as a missing
        // permission, the file stays where it is.
        std::filesystem::rename(FS::toFilesystemPath(from), FS::toFilesystemPath(to), error);
        return !error || (error == std::errc::cross_device_link && FS::move(from, to));
    }
};

} // namespace

DataPackFolderModel::DataPackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                                         QObject* parent)
    : ResourceFolderModel(
          {"datapacks", packColumns, makeResource<DataPack>, createPackParseTask<LocalDataPackParseTask, DataPack>},
          folder, instance, isIndexed, createFolder, parent)
{
}

// The text on the format serves twice, for the column and for its cells. Unlike the lists for
// resource packs and texture packs, this one has no columns for provider and size.
QList<ResourceColumn> DataPackFolderModel::packColumns()
{
    const QString format = tr("The data pack format ID, as well as the Minecraft versions it was designed for.");
    return {
        {"Enable", tr("Enable"), tr("Is the data pack enabled? (Only valid for ZIPs)"), SortType::ENABLED, {}, false},
        {.name = "Image", .title = tr("Image"), .cell = pictureCell<DataPack>(&DataPack::image), .titleSize = {64, 0}},
        {"Name", tr("Name"), tr("The name of the data pack."), SortType::NAME, {}, false, QHeaderView::Stretch},
        {"Pack Format", tr("Pack Format"), format, SortType::PACK_FORMAT, packFormatCell(format)},
        {"Last Modified", tr("Last Modified"), tr("The date and time this data pack was last changed (or added)."),
         SortType::DATE},
    };
}

// The resources are ResourcePack objects, but the parse task reads the file into a DataPack and
// hands its details over through that class.
ResourcePackFolderModel::ResourcePackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed,
                                                 bool createFolder, QObject* parent)
    : ResourceFolderModel({"resourcepacks", packColumns, makeResource<ResourcePack>,
                           createPackParseTask<LocalDataPackParseTask, DataPack>},
                          folder, instance, isIndexed, createFolder, parent)
{
}

// The cells for picture and format use members of DataPack, which ResourcePack shares.
QList<ResourceColumn> ResourcePackFolderModel::packColumns()
{
    const QString format = tr("The resource pack format ID, as well as the Minecraft versions it was designed for.");
    return {
        {"Enable", tr("Enable"), tr("Is the resource pack enabled?"), SortType::ENABLED, {}, false},
        {.name = "Image", .title = tr("Image"), .cell = pictureCell<DataPack>(&DataPack::image), .titleSize = {64, 0}},
        {"Name", tr("Name"), tr("The name of the resource pack."), SortType::NAME, {}, false, QHeaderView::Stretch},
        {"Pack Format", tr("Pack Format"), format, SortType::PACK_FORMAT, packFormatCell(format)},
        {"Last Modified", tr("Last Modified"), tr("The date and time this resource pack was last changed (or added)."),
         SortType::DATE},
        {"Provider", tr("Provider"), tr("The source provider of the resource pack."), SortType::PROVIDER},
        {"Size", tr("Size"), tr("The size of the resource pack."), SortType::SIZE},
    };
}

TexturePackFolderModel::TexturePackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed,
                                               bool createFolder, QObject* parent)
    : ResourceFolderModel({"texturepacks", packColumns, makeResource<TexturePack>,
                           createPackParseTask<LocalTexturePackParseTask, TexturePack>},
                          folder, instance, isIndexed, createFolder, parent)
{
}

// Texture packs have no column for a format. The picture column carries SortType::NAME, so sorting
// by it gives the order of the names.
QList<ResourceColumn> TexturePackFolderModel::packColumns()
{
    return {
        {"Enable", tr("Enable"), tr("Is the texture pack enabled?"), SortType::ENABLED, {}, false},
        {"Image", tr("Image"), {}, SortType::NAME, pictureCell<TexturePack>(&TexturePack::image)},
        {"Name", tr("Name"), tr("The name of the texture pack."), SortType::NAME, {}, false, QHeaderView::Stretch},
        {"Last Modified", tr("Last Modified"), tr("The date and time this texture pack was last changed (or added)."),
         SortType::DATE},
        {"Provider", tr("Provider"), tr("The source provider of the texture pack."), SortType::PROVIDER},
        {"Size", tr("Size"), tr("The size of the texture pack."), SortType::SIZE},
    };
}

ShaderPackFolderModel::ShaderPackFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed,
                                             bool createFolder, QObject* parent)
    : ResourceFolderModel({"shaderpacks", commonColumns, makeResource<ShaderPack>,
                           createPackParseTask<LocalShaderPackParseTask, ShaderPack>},
                          folder, instance, isIndexed, createFolder, parent)
{
}

Task* ShaderPackFolderModel::createPreUpdateTask()
{
    // The target is also the folder that indexDir returns, so the moved files lie where this model
    // keeps its metadata.
    return new ShaderPackIndexMigrateTask(dir().filePath(".index"), dir());
}
