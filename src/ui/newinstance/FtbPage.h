// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/PackPage.h"

namespace Ftb {
// Declares the page that lists the packs of the FTB service and offers the chosen pack in the
// chosen version for installation.
class ListModel;
}

class FtbPage : public PackPage
{
    Q_OBJECT

public:
    explicit FtbPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "ftb"; }
    QString displayName() const override { return "FTB"; }
    QIcon icon() const override { return QIcon::fromTheme("ftb_logo"); }
    QString helpPage() const override { return "FTB-platform"; }

    void closedImpl() override;

protected:
    void showPack(const QModelIndex& row) override;
    // `versionId` holds the version's name, as set by `showPack`.
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;
    QString note() const override;

private:
    // Created with this page as its parent, so Qt deletes it.
    Ftb::ListModel* const m_packs;
};
