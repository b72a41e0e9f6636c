// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "NewInstanceServices.h"
#include "kit/ModPlatforms.h"
#include "kit/PackServices.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ProjectRole.h"
#include "ui/newinstance/PackView.h"

#include <QComboBox>
#include <QTest>

/// Base class of tests for a page with packs. Has the dialog, and functions for what players do and see on the page.
class PackPageTest
{
protected:
    explicit PackPageTest(const QString& pageId = {}) : m_page(pageId) {}

    /// Connects the launcher with the `PackServices`, and offers the versions of the game that their packs need.
    void offerListedPacks() const
    {
        const ModPlatforms platforms(server());
        platforms.serve(m_launcher->services());
        const PackServices packs(server(), platforms);
        m_launcher->m_tree.add("net.minecraft", "1.20.1");
        m_launcher->m_tree.add("net.fabricmc.fabric-loader", "0.16.9");
    }

    void choose(const QString& pack) const { chooseRow(int(rows().indexOf(pack))); }
    void chooseRow(int row) const { view().setCurrentIndex(view().model()->index(row, 0)); }
    /// Searches at once, by pressing Return.
    void searchFor(const QString& text) const
    {
        search().setText(text);
        QTest::keyClick(&search(), Qt::Key_Return);
    }

    QStringList rows() const { return rowsOf(*view().model()); }
    QStringList shownVersions() const { return rowsOf(*versions().model()); }
    QString description() const { return find<TextBrowser>("packDescription").toPlainText(); }
    /// The file of the selected pack's logo; empty until it has been downloaded.
    QString logo() const { return view().currentIndex().data(LogoFileRole).toString(); }

    template <typename Widget>
    Widget& find(const char* name) const
    {
        return m_launcher->find<Widget>(m_page, name);
    }
    PackView& view() const { return find<PackView>("packView"); }
    QLineEdit& search() const { return find<QLineEdit>("searchEdit"); }
    QComboBox& sorting() const { return find<QComboBox>("sortByBox"); }
    QComboBox& versions() const { return find<QComboBox>("versionSelectionBox"); }
    HttpServer& server() const { return m_launcher->m_server; }

    QString m_page;
    std::unique_ptr<NewInstanceServices> m_launcher;
};
