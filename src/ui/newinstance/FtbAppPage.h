// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/newinstance/PackPage.h"

namespace FTBImportAPP {

// Declares the page that lists the FTB App's instances and turns the chosen one into an install
// task, on top of the shared widgets and flow of `PackPage`.
class ListModel;

/// The page for importing instances of the FTB App, which are copied.
class ImportFTBPage : public PackPage
{
    Q_OBJECT

public:
    explicit ImportFTBPage(NewInstanceDialog* dialog, QWidget* parent = nullptr);

    QString id() const override { return "import_ftb"; }
    QString displayName() const override { return tr("FTB App Import"); }
    QIcon icon() const override { return QIcon::fromTheme("ftb_logo"); }
    QString helpPage() const override { return "FTB-import"; }
    void retranslate() override;

protected:
    void showPack(const QModelIndex& row) override;
    // Ignores `versionId`, as an instance has a single version.
    Suggestion suggest(const QVariant& versionId) override;
    QString iconName(const QModelIndex& row) const override;
    QString note() const override;

private:
    void chooseFolder();

    // Created with this page as its parent, so it must not be deleted by hand.
    ListModel* const m_instances;
};

} // namespace FTBImportAPP
