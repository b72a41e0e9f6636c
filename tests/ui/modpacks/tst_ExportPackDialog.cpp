// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/ExportPackDialog.h"

#include "formats/ArchiveOperations.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTest>
#include <QTreeView>

using ModPlatform::ResourceProvider;

// Checks what the export dialog remembers, offers and writes, for both Modrinth and CurseForge.
// Each test gets a fresh game. Entered values are checked in the instance's settings, excluded
// files in its `.packignore`, and a finished pack by extracting it again.
class tst_ExportPackDialog : public QObject
{
    Q_OBJECT

    std::optional<TestGame> m_game;

    QVariant stored(const char* setting) { return m_game->instance().settings()->get(setting); }
    QString path(const QString& name) { return m_game->instance().instanceRoot() + '/' + name; }

private slots:
    void init()
    {
        m_game.emplace();
        // The colon is not allowed in Windows file names, so the name of the pack and the
        // suggested file name have to differ.
        m_game->instance().setName("My: Pack");
    }

    void remembersWhatIsEntered()
    {
        m_game->set("MaxMemAlloc", 16384);
        // The order matters: the first pass stores 6144, and the second starts from that value and
        // then clears it.
        for (const bool hasMemory : {true, false}) {
            ExportPackDialog dialog(&m_game->instance(), nullptr, ResourceProvider::CurseForge);
            QCOMPARE(findOne<QLineEdit>(dialog, "name")->placeholderText(), "My: Pack");
            auto* memory = findOne<QSpinBox>(dialog, "recommendedMemory");
            // In the first pass nothing is stored, so the dialog proposes 12288, with 16384 set as
            // the launcher's maximum. In the second pass it shows the stored 6144.
            QCOMPARE(memory->value(), hasMemory ? 12288 : 6144);
            // The field can be edited only if a value was stored: disabled in the first pass,
            // enabled in the second.
            QCOMPARE(memory->isEnabled(), !hasMemory);
            findOne<QCheckBox>(dialog, "recommendedMemoryCheckBox")->setChecked(hasMemory);
            memory->setValue(6144);
            findOne<QLineEdit>(dialog, "author")->setText("Somebody");
            findOne<QCheckBox>(dialog, "optionalFiles")->setChecked(false);
            // Cancelling the export still has to save what was entered.
            dialog.reject();
            // An unticked box stores an invalid `QVariant`, which means no recommendation, rather
            // than the number still in the field.
            QCOMPARE(stored("ExportRecommendedRAM"), hasMemory ? QVariant(6144) : QVariant());
        }
        QCOMPARE(stored("ExportAuthor"), "Somebody");

        {
            ExportPackDialog dialog(&m_game->instance(), nullptr, ResourceProvider::Modrinth);
            // Unticked in the CurseForge dialog above, so the choice is shared by both providers.
            QVERIFY(!findOne<QCheckBox>(dialog, "optionalFiles")->isChecked());
            findOne<QPlainTextEdit>(dialog, "summary")->setPlainText("Two\nlines");
            dialog.reject();
        }
        // Reopens the game, so that the values below come from what was saved. The line break in
        // the summary has to survive this too.
        m_game->reopen();
        ExportPackDialog dialog(&m_game->instance(), nullptr, ResourceProvider::Modrinth);
        QCOMPARE(findOne<QPlainTextEdit>(dialog, "summary")->toPlainText(), "Two\nlines");
        QCOMPARE(stored("ExportAuthor"), "Somebody");
    }

    void needsAVersionForModrinth()
    {
        for (const ResourceProvider provider : {ResourceProvider::CurseForge, ResourceProvider::Modrinth}) {
            ExportPackDialog dialog(&m_game->instance(), nullptr, provider);
            dialog.show();
            auto* version = findOne<QLineEdit>(dialog, "version");
            version->selectAll();
            // Empties the field as a player would, so that the dialog reacts to the edit. Modrinth
            // then blocks OK, while CurseForge allows a pack without a version.
            QTest::keyClick(version, Qt::Key_Delete);
            const QPushButton* ok = findOne<QDialogButtonBox>(dialog)->button(QDialogButtonBox::Ok);
            QCOMPARE(ok->isEnabled(), provider == ResourceProvider::CurseForge);
        }
    }

    void showsWhatCanBeExported()
    {
        // A mix of files to offer and files to leave out: logs, the `.index` folder and `.pw.toml`
        // files must not be listed.
        makeFiles(path("minecraft"), {"mods/a.jar", "mods/.index/a.pw.toml", "shaderpacks/b.pw.toml", "options.txt",
                                      "logs/latest.log", "config/x.cfg"});
        ExportPackDialog dialog(&m_game->instance(), nullptr, ResourceProvider::Modrinth);
        dialog.show();
        auto* tree = findOne<QTreeView>(dialog, "files");
        // Lists the names in one folder, or at the top of the tree without an argument. The folder
        // is expanded first because its content is loaded on demand, so the first call may return
        // too little and callers retry.
        const auto rows = [tree](const QString& folder = {}) {
            QModelIndex parent = tree->rootIndex();
            if (!folder.isEmpty())
                parent = tree->model()->match(tree->model()->index(0, 0, parent), Qt::DisplayRole, folder).value(0);
            tree->expand(parent);
            return rowsOf(*tree->model(), Qt::DisplayRole, parent);
        };
        // Waiting for a file that must appear keeps the next check from passing merely because the
        // tree is still empty.
        QTRY_VERIFY(rows().contains("options.txt"));
        QVERIFY(!rows().contains("logs"));
        QTRY_COMPARE(rows("mods"), QStringList("a.jar"));
        QCOMPARE(rows("shaderpacks"), QStringList());
        const int config = int(rows().indexOf("config"));
        // Unticking a folder writes a single line for it to `.packignore`, relative to the
        // instance's root, even though the dialog is then cancelled.
        tree->model()->setData(tree->model()->index(config, 0, tree->rootIndex()), Qt::Unchecked, Qt::CheckStateRole);
        dialog.reject();
        QCOMPARE(contentOf(path(".packignore")), "minecraft/config");
    }

    void exportsToTheChosenFile_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("suggestion");
        QTest::addColumn<QString>("index");
        QTest::addColumn<QStringList>("entered");
        // The colon of the name becomes a dash in the file name only; the index keeps "My: Pack".
        // Each row lists the values that its format stores: the summary for Modrinth, the author
        // and memory for CurseForge.
        QTest::newRow("Modrinth") << ResourceProvider::Modrinth << "My- Pack.mrpack"
                                  << "modrinth.index.json"
                                  << QStringList{R"("name":"My: Pack")", R"("versionId":"1.2")", R"("summary":"Fun")"};
        QTest::newRow("CurseForge") << ResourceProvider::CurseForge << "My- Pack.zip"
                                    << "manifest.json"
                                    << QStringList{R"("name":"My: Pack")", R"("version":"1.2")", R"("author":"Kim")",
                                                   R"("recommendedRam":6144)"};
    }
    void exportsToTheChosenFile()
    {
        QFETCH(ResourceProvider, provider);
        QFETCH(QString, suggestion);
        QFETCH(QString, index);
        QFETCH(QStringList, entered);
        makeFiles(path("minecraft"), {"config/a.txt", "config/b.txt"});
        makeFiles(m_game->path(), {"out/"});
        QFile ignored(path(".packignore"));
        QVERIFY(ignored.open(QIODevice::WriteOnly) && ignored.write("minecraft/config/b.txt") > 0);
        // Closing writes out what `QFile` still buffers, before the dialog is created and needs
        // the file.
        ignored.close();
        SettingsObject* const settings = m_game->instance().settings();
        settings->set("ExportVersion", "1.2");
        settings->set("ExportSummary", "Fun");
        settings->set("ExportAuthor", "Kim");
        settings->set("ExportRecommendedRAM", 6144);

        MessageBoxAnswerer player;
        ExportPackDialog dialog(&m_game->instance(), nullptr, provider);
        dialog.show();
        // An empty answer stands for a player who cancels the file dialog. The export dialog then
        // has to stay open, so that a second try is possible.
        player.expectFileDialog("Export My: Pack", {});
        dialog.accept();
        QVERIFY(dialog.isVisible());

        player.expectDialog("Export My: Pack", [&](QDialog& choice) {
            auto& files = dynamic_cast<QFileDialog&>(choice);
            QCOMPARE(QFileInfo(files.selectedFiles().value(0)).fileName(), suggestion);
            // Chosen without a suffix, which has to be added: for Modrinth, `out/pack` becomes
            // `out/pack.mrpack`.
            files.selectFile(m_game->path("out/pack"));
            choice.accept();
        });
        dialog.accept();
        QVERIFY(!dialog.isVisible());
        const QString archive = m_game->path("out/pack." + QFileInfo(suggestion).suffix());
        const QString pack = m_game->path("out/extracted");
        QVERIFY(BWRZip::extractDir(archive, pack));
        // `config/b.txt` is named in `.packignore`, so only its neighbour reaches the pack.
        QCOMPARE(listingOf(pack + "/overrides"), QStringList({"config/", "config/a.txt"}));
        for (const QString& text : entered)
            QVERIFY2(contentOf(pack + '/' + index).contains(text), qPrintable(text));
    }

    void staysOpenWhenTheExportFails()
    {
        makeFiles(path("minecraft"), {"config/a.txt"});
        MessageBoxAnswerer player;
        player.expectFileDialog("Export My: Pack", m_game->path("pack.mrpack"));
        player.expect("Error", QMessageBox::Ok);
        ExportPackDialog dialog(&m_game->instance(), nullptr, ResourceProvider::Modrinth);
        dialog.show();
        {
            // Limited to this block, so that the disk is full during the export but not for the
            // checks after it.
            const FullDisk disk;
            dialog.accept();
        }
        QTRY_COMPARE(player.texts().size(), 1);
        QVERIFY(dialog.isVisible());
        // A failed export must not leave an incomplete pack under the chosen name.
        QVERIFY(!QFileInfo::exists(m_game->path("pack.mrpack")));
    }
};

QTEST_MAIN(tst_ExportPackDialog)
#include "tst_ExportPackDialog.moc"
