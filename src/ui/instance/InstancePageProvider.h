// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePageProvider.h"

#include <QObject>

// Supplies the pages and the title for one instance. It holds a plain pointer, so the instance
// must still exist whenever a method is called.
class BaseInstance;

/// Creates the pages for one instance.
class InstancePageProvider : public QObject, public BasePageProvider
{
    Q_OBJECT

public:
    explicit InstancePageProvider(BaseInstance* instance) : m_instance(instance) {}

    QList<BasePage*> getPages() override;
    QString dialogTitle() override;

private:
    BaseInstance* const m_instance;
};
