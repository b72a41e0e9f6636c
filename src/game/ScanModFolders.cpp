// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/ScanModFolders.h"

#include "resources/ModFolderModel.h"

void ScanModFolders::executeTask()
{
    const auto endScan = [this] {
        if (--m_scans == 0)
            emitSucceeded();
    };
    for (ModFolderModel* mods : {m_instance->loaderModList(), m_instance->coreModList(), m_instance->nilModList()}) {
        if (!mods->update()) // don't wait for a running scan, which may repeat as long as files are copied
            continue;
        m_scans++;
        connect(mods, &ModFolderModel::updateFinished, this, endScan, Qt::SingleShotConnection);
    }
    if (m_scans == 0)
        emitSucceeded();
}
