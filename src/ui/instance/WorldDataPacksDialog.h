// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

#include <memory>

class DataPackFolderModel;
class MinecraftInstance;
class PageContainer;

/// The data packs of one world. Create the dialog with `new`, and `open()` it.
class WorldDataPacksDialog : public Dialog
{
    Q_OBJECT

public:
    WorldDataPacksDialog(MinecraftInstance* instance, const QString& worldFolder, const QString& worldName,
                         QWidget* parent);
    ~WorldDataPacksDialog() override;

    void done(int result) override;

private:
    const std::unique_ptr<DataPackFolderModel> m_packs;
    std::unique_ptr<PageContainer> m_pages; ///< deleted before `m_packs`, which the pages use
};
