// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/ExportInstanceDialog.h"

#include "appearance/IconList.h"
#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "formats/ZipTasks.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestGame.h"

#include <QFileDialog>
#include <QTest>
#include <QTreeView>

class tst_ExportInstanceDialog : public QObject
{
    Q_OBJECT

    std::optional<TestGame> m_game;
    std::optional<IconList> m_icons;

    QString path(const QString& name = {}) { return FS::PathCombine(m_game->instance().instanceRoot(), name); }

    /// What the player does with the question where to save.
    static void saveAs(MessageBoxAnswerer& player, const QString& archive)
    {
        player.expectDialog("Export Pack", [archive](QDialog& dialog) {
            dynamic_cast<QFileDialog&>(dialog).selectFile(archive);
            dialog.accept();
        });
    }

    int exportTo(const QString& archive)
    {
        MessageBoxAnswerer player;
        saveAs(player, archive);
        if (QFileInfo::exists(archive))
            player.expect("Export Pack", QMessageBox::Yes);
        ExportInstanceDialog dialog(&m_game->instance());
        dialog.accept();
        return dialog.result();
    }

    static QStringList entriesOf(const QString& archive)
    {
        BWRZip::ArchiveReader reader(archive);
        if (!reader.collectFiles(true))
            return {"damaged"};
        QStringList names = reader.getFiles();
        names.sort();
        return names;
    }

private slots:
    void init()
    {
        m_game.emplace();
        m_icons.emplace(QStringList(), m_game->path("icons"));
        m_game->services().m_icons = &*m_icons;
        m_game->instance().setName("Pack");
        m_game->instance().saveNow();
        makeFiles(path(), {"minecraft/options.txt", "minecraft/mods/a.jar", "minecraft/mods/b.jar"});
    }

    void packsWhatIsChecked()
    {
        makeFiles(path(), {"minecraft/logs/latest.log", "minecraft/mods/Thumbs.db"});
        FS::write(path(".packignore"), "minecraft/mods/a.jar");
        const QString archive = m_game->path("out.zip");
        QCOMPARE(exportTo(archive), int(QDialog::Accepted));
        QCOMPARE(entriesOf(archive),
                 QStringList({"bwr-pack.json", "instance.cfg", "minecraft/mods/b.jar", "minecraft/options.txt"}));
    }
};

QTEST_MAIN(tst_ExportInstanceDialog)
#include "tst_ExportInstanceDialog.moc"
