// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/ExportInstanceDialog.h"

#include "MainWindowServices.h"
#include "core/FileSystem.h"
#include "core/INISettingsObject.h"
#include "formats/ArchiveReader.h"
#include "game/MinecraftInstance.h"
#include "instances/InstanceImportTask.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/MessageBoxAnswerer.h"
#include "tasks/RunToEnd.h"
#include "ui/modpacks/ExportPackDialog.h"

#include <QFileDialog>
#include <QRandomGenerator>
#include <QTest>
#include <QTreeView>

// Exports an instance to an archive through the dialog and checks what ends up in it, often by
// reading the archive back. exportTo() answers the file dialog and any question about replacing a
// file, while click() ticks entries in the tree as a player would. The selection is kept in
// ".packignore" in the instance's folder, which several tests write beforehand or read afterwards.
// Further tests cover aborting, a full disk, an instance that disappears in the middle, and the
// icon that is saved along.
class tst_ExportInstanceDialog : public QObject
{
    Q_OBJECT

    std::optional<MainWindowServices> m_services;
    // Becomes null by itself when the instance is destroyed, which one test checks for.
    QPointer<BaseInstance> m_instance;

    QString path(const QString& name = {}) const { return m_services->path("instances/Pack/" + name); }

    // Runs a whole export and returns the dialog's result. accept() has to come back only after
    // the export has ended, since the result is read right after it.
    int exportTo(const QString& archive, MessageBoxAnswerer& player)
    {
        player.expectFileDialog("Export Pack", archive);
        // The question about replacing comes up only for an existing file, so it is expected only
        // then.
        if (QFileInfo::exists(archive))
            player.expect("Export Pack", QMessageBox::Yes);
        ExportInstanceDialog dialog(m_instance);
        dialog.accept();
        return dialog.result();
    }

    /// Clicks the check box of a file. Returns its new state, or nothing if the file is not listed.
    std::optional<bool> click(const QDialog& dialog, const QString& file) const
    {
        // The tree shows a filtering proxy above a file system model. Loading happens on the inner
        // model, ticking on the outer one. The casts throw if the dialog uses other models.
        auto& shown = dynamic_cast<FileIgnoreProxy&>(*dialog.findChild<QTreeView*>()->model());
        auto& files = dynamic_cast<QFileSystemModel&>(*shown.sourceModel());
        // Loads the folders above the file from the inside out: for "minecraft/mods/a.jar" first
        // "minecraft/mods", then "minecraft". A name without a slash needs no loading here.
        for (QString folder = file; folder.contains('/');) {
            folder = folder.section('/', 0, -2);
            // Hidden files have to be counted too, or the number would never match the rows of the
            // model.
            const QDir listed(path(folder), {}, {}, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
            const QModelIndex index = files.index(listed.path());
            files.fetchMore(index);
            // QFileSystemModel reads folders in the background, so the rows arrive later. If they
            // do not arrive in time, the file is treated as not listed.
            if (!QTest::qWaitFor([&] { return files.rowCount(index) == int(listed.count()); }))
                return {};
        }
        const QModelIndex row = shown.mapFromSource(files.index(path(file)));
        // The proxy gives an invalid index for a file that it filters out.
        if (!row.isValid())
            return {};
        // A partly ticked folder is not Checked, so clicking it ticks it completely.
        const bool isTicked = row.data(Qt::CheckStateRole) != Qt::Checked;
        shown.setData(row, isTicked ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
        return isTicked;
    }

    // Returns the sorted names, so that the order in the archive does not matter. An unreadable
    // archive gives the single entry "damaged", which then appears in the failed comparison.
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
        m_services.emplace();
        m_services->addInstances({"Pack"});
        m_instance = m_services->instances()->getInstanceById("Pack");
        makeFiles(path(), {"minecraft/options.txt", "minecraft/mods/a.jar", "minecraft/mods/b.jar"});
    }

    // Covers each reason for leaving a file out: the game's logs, a system file such as
    // "Thumbs.db" and the stored selection. The instance's own "logs" folder stays in, and a
    // linked folder is packed with the files behind the link.
    void packsWhatIsChecked()
    {
        makeFiles(path(), {"minecraft/logs/latest.log", "minecraft/mods/Thumbs.db", "logs/own.log"});
        makeFiles(m_services->path(), {"elsewhere/world/level.dat"});
        QVERIFY(QFile::link(m_services->path("elsewhere"), path("minecraft/saves")));
        FS::write(path(".packignore"), "minecraft/mods/a.jar");
        const QString archive = m_services->path("out.zip");
        MessageBoxAnswerer player;
        QCOMPARE(exportTo(archive, player), int(QDialog::Accepted));
        QCOMPARE(entriesOf(archive), QStringList({"instance.cfg", "logs/own.log", "minecraft/mods/b.jar",
                                                  "minecraft/options.txt", "minecraft/saves/world/level.dat"}));
    }

    /// All kinds of export share one stored selection, but some hide more files than others.
    void bringsBackExactlyWhatIsTicked_data()
    {
        QTest::addColumn<quint32>("seed");
        for (quint32 seed = 1; seed <= 5; ++seed)
            QTest::addRow("%u", seed) << seed;
    }
    // Plays random clicks in both kinds of dialog, keeps its own record of what should be left
    // out, and then exports and imports the instance to compare the two. The seed is fixed for
    // each row, so a failure can be repeated.
    void bringsBackExactlyWhatIsTicked()
    {
        QFETCH(const quint32, seed);
        QRandomGenerator random(seed);
        QStringList files{"minecraft/mods/a.jar", "minecraft/mods/b.jar", "minecraft/options.txt"};
        // The folders include hidden ones, a visible and a hidden one of similar names, and the
        // logs, which the export leaves out anyway.
        for (const QString folder : {"minecraft", "minecraft/mods", "minecraft/mods/.index", "minecraft/config/.deep",
                                     "minecraft/config/deep", "minecraft/logs", "patches"}) {
            for (const char* name : {"a", "b.pw.toml", ".hidden", ".DS_Store"})
                files += folder + '/' + name;
        }
        makeFiles(path(), files);
        // What the player has unticked so far. It is kept across the rounds, just as the dialogs
        // have to keep it through the stored selection.
        QSet<QString> leftOut;
        for (int round = 0; round < 5; ++round) {
            std::unique_ptr<QDialog> dialog;
            if (random.bounded(2))
                dialog = std::make_unique<ExportInstanceDialog>(m_instance);
            else
                dialog = std::make_unique<ExportPackDialog>(qobject_cast<MinecraftInstance*>(m_instance), nullptr,
                                                            ModPlatform::ResourceProvider::Modrinth);
            dialog->show();
            for (int click = 0; click < 4; ++click) {
                const QString file = files[random.bounded(files.size())];
                // Cuts the path to between one and four parts, so folders are clicked as well as
                // files. With two parts, "minecraft/mods/.index/a" becomes "minecraft/mods".
                const QString clicked = file.section('/', 0, random.bounded(4));
                // The loop's counter has the same name as the method, hence "this". An entry that
                // this dialog hides gives nothing, and the record stays as it is.
                const std::optional<bool> isTicked = this->click(*dialog, clicked);
                for (const QString& file : std::as_const(files)) {
                    // The slashes at the end keep similar names apart: a click on
                    // "minecraft/mods/a" must not count for "minecraft/mods/a.jar".
                    if (isTicked && (file + '/').startsWith(clicked + '/'))
                        *isTicked ? void(leftOut.remove(file)) : void(leftOut.insert(file));
                }
            }
            // Closing without an export still stores the selection, and the next round's dialog
            // starts from it.
            dialog->reject();
        }

        QStringList expected{"instance.cfg"};
        for (const QString& file : std::as_const(files)) {
            // Logs and ".DS_Store" files are missing from the archive whatever was clicked.
            if (!leftOut.contains(file) && !file.startsWith("minecraft/logs/") && !file.endsWith(".DS_Store"))
                expected += file;
        }
        expected.sort();
        MessageBoxAnswerer player;
        QCOMPARE(exportTo(m_services->path("out.zip"), player), int(QDialog::Accepted));
        auto import = std::make_unique<InstanceImportTask>(QUrl::fromLocalFile(m_services->path("out.zip")), true,
                                                           nullptr, QMap<QString, QString>());
        import->setName({"Imported", {}});
        // The list wraps the import, so that the result becomes an instance in its folder, here
        // "Imported".
        const std::unique_ptr<Task> task = m_services->instances()->wrapInstanceTask(std::move(import));
        runToEnd(*task);
        QCOMPARE(task->failReason(), "");
        const QString imported = m_services->path("instances/Imported");
        // Also shows that ".packignore" itself is not packed, since it is not among the expected
        // files.
        QCOMPARE(filesOf(imported), expected);
        // The configuration is exempt from the comparison because the import gives the instance a
        // new name.
        for (const QString& file : std::as_const(expected))
            QVERIFY(file == "instance.cfg" || contentOf(imported + '/' + file) == contentOf(path(file)));
    }

    void packsWhatWaitsToBeSaved()
    {
        MinecraftInstance game(m_services->settings(), std::make_unique<INISettingsObject>(path("instance.cfg")),
                               path());
        m_instance = &game;
        // Stands for changes that are written at the last moment. The new file can be in the
        // archive only if the export has the instance saved before it collects the files.
        connect(m_instance, &BaseInstance::aboutToSave, this, [this] { makeFiles(path(), {"minecraft/edited.txt"}); });
        MessageBoxAnswerer player;
        exportTo(m_services->path("out.zip"), player);
        QVERIFY(entriesOf(m_services->path("out.zip")).contains("minecraft/edited.txt"));
    }

    // The archive lies inside the folder that is being packed. The first round creates it, the
    // second replaces it, and the third reaches the same file through a link, so comparing plain
    // paths would not be enough to leave it out.
    void leavesOutTheArchiveThatItReplaces()
    {
        const QStringList content = {"instance.cfg", "minecraft/mods/a.jar", "minecraft/mods/b.jar",
                                     "minecraft/options.txt"};
        QVERIFY(QFile::link(path(), m_services->path("link")));
        for (const QString& archive : {path("out.zip"), path("out.zip"), m_services->path("link/out.zip")}) {
            MessageBoxAnswerer player;
            QCOMPARE(exportTo(archive, player), int(QDialog::Accepted));
            QCOMPARE(entriesOf(archive), content);
        }
    }

    void leavesNoArchiveWhenItIsAborted()
    {
        // Random bytes hardly compress, so 20 files of 4 MB each keep the export busy long enough
        // for the progress dialog to appear and be aborted.
        QByteArray data(4'000'000, Qt::Uninitialized);
        // Fills the data in steps of four bytes, hence the division: 4,000,000 bytes are 1,000,000
        // numbers.
        QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(data.data()), data.size() / 4);
        for (int file = 0; file < 20; ++file)
            FS::write(path(QString::number(file)), data);
        const QString archive = m_services->path("out.zip");
        MessageBoxAnswerer player;
        player.expect("Please wait...", "Abort");
        QCOMPARE(exportTo(archive, player), int(QDialog::Rejected));
        QVERIFY(!QFileInfo::exists(archive));
    }

    void tellsWhyItFailed()
    {
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        {
            // The disk is full only within this block, so the checks after it run under normal
            // conditions again.
            const FullDisk disk;
            QCOMPARE(exportTo(m_services->path("out.zip"), player), int(QDialog::Rejected));
        }
        // The message may appear after accept() has returned, so the test waits for it.
        QTRY_COMPARE(player.texts().size(), 1);
        QVERIFY(!QFileInfo::exists(m_services->path("out.zip")));
    }

    void remembersWhatIsLeftOut()
    {
        FS::write(path(".packignore"), "minecraft/mods/a.jar");
        {
            ExportInstanceDialog dialog(m_instance);
            dialog.show();
            auto* tree = dialog.findChild<QTreeView*>();
            const auto child = [tree](const QModelIndex& parent, const QString& name) {
                // Searches the names among the parent's children, starting with the first. Without
                // a match, value(0) gives an invalid index instead of failing.
                return tree->model()->match(tree->model()->index(0, 0, parent), Qt::DisplayRole, name).value(0);
            };
            // Looked up anew on each call, because the rows are still being loaded while the test
            // waits.
            const auto game = [&] { return child(tree->rootIndex(), "minecraft"); };
            QTRY_VERIFY(child(child(game(), "mods"), "b.jar").isValid()); // expanded automatically
            QVERIFY(tree->isExpanded(child(game(), "mods")));
            tree->model()->setData(child(game(), "options.txt"), Qt::Unchecked, Qt::CheckStateRole);
            dialog.reject();
        }
        // The earlier entry has to survive next to the new one, even though the dialog was closed
        // without an export.
        QCOMPARE(contentOf(path(".packignore")), "minecraft/mods/a.jar\nminecraft/options.txt");
    }

    void suggestsAFileName()
    {
        // The slash, colon and question mark each become "-" in the suggested file name, while the
        // dialog's title shows the name unchanged.
        m_instance->setName("a/b: c?");
        MessageBoxAnswerer player;
        QStringList suggested;
        player.expectDialog("Export a/b: c?", [&suggested](QDialog& dialog) {
            suggested = dynamic_cast<QFileDialog&>(dialog).selectedFiles();
            dialog.reject();
        });
        ExportInstanceDialog dialog(m_instance);
        dialog.accept();
        QCOMPARE(dialog.result(), int(QDialog::Rejected));
        QCOMPARE(suggested, QStringList(QDir::home().filePath("a-b- c-.zip")));
    }

    void copesWithAnInstanceThatVanishes()
    {
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        // The instance disappears while the file dialog is open: its folder is deleted, and
        // reloading the list destroys the object. The export then goes on with a valid file name
        // but without an instance.
        player.expectDialog("Export Pack", [this](QDialog& dialog) {
            QDir(path()).removeRecursively();
            m_services->instances()->loadList();
            dialog.accept();
        });
        ExportInstanceDialog dialog(m_instance);
        dialog.accept();
        QVERIFY(!m_instance);
        QCOMPARE(dialog.result(), int(QDialog::Rejected));
        // Closing the dialog normally stores the selection. Here it must not bring back the
        // deleted folder by doing so.
        dialog.reject();
        QVERIFY(!QFileInfo::exists(path()));
    }

    void takesThePlayersIconAlong()
    {
        const auto draw = [this](int size) {
            QImage image(size, size, QImage::Format_RGB32);
            image.fill(Qt::red);
            return image.save(m_services->path("icons/mine.png"));
        };
        QVERIFY(draw(16));
        // Tells the icon list about the new file directly instead of waiting for its watcher.
        m_services->icons()->directoryChanged(m_services->path("icons"));
        m_instance->setIconKey("mine");
        SaveIcon(m_instance);
        QCOMPARE(QImage(path("mine.png")).width(), 16);
        QVERIFY(draw(32)); // the player changes the icon afterwards
        // The list is not told about the change this time, so the copy has the new width of 32
        // only if it follows the file as it is now and replaces the older copy.
        SaveIcon(m_instance);
        QCOMPARE(QImage(path("mine.png")).width(), 32);
    }
};

QTEST_MAIN(tst_ExportInstanceDialog)
#include "tst_ExportInstanceDialog.moc"
