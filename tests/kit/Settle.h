// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceFolderModel.h"

#include <QSignalSpy>
#include <QTest>

/// Updates a list, and waits until it has read all files of its folder.
inline void settle(ResourceFolderModel& list)
{
    QSignalSpy updates(&list, &ResourceFolderModel::updateFinished);
    list.update();
    QVERIFY(updates.wait());
    QTRY_VERIFY(!list.hasPendingParseTasks());
}
