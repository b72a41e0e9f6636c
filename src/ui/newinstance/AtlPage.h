// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/PackPage.h"

// Adapts the shared PackPage to ATLauncher, with overrides that name the page, show the details of
// a pack, choose its icon and build the suggestion for the chosen version.
class AtlPage : public PackPage
{
    Q_OBJECT

public:
    explicit AtlPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "atl"; }
    QString displayName() const override { return "ATLauncher"; }
    QIcon icon() const override { return QIcon::fromTheme("atlauncher"); }
    QString helpPage() const override { return "ATL-platform"; }

protected:
    void showPack(const QModelIndex& row) override;
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;
    QString note() const override;
};
