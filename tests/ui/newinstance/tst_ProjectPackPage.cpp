// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ProjectPackPage.h"

#include "NewInstanceServices.h"
#include "instances/InstanceImportTask.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ProjectRole.h"
#include "ui/newinstance/PackView.h"

#include <QComboBox>
#include <QTest>

namespace {

/// Stands for an installer of modpacks.
class NoPack : public InstanceTask
{
protected:
    void executeTask() override { emitSucceeded(); }
};

} // namespace

/// The pages of Modrinth and CurseForge.
class tst_ProjectPackPage : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { m_platforms = std::make_unique<ModPlatforms>(m_server); }
    void init()
    {
        m_launcher = std::make_unique<NewInstanceServices>();
        m_platforms->serve(m_launcher->services());
        m_launcher->open();
    }
    void cleanup()
    {
        m_launcher.reset();
        InstanceImportTask::s_installers.clear();
    }

    void makesAnInstanceOfThePack_data()
    {
        QTest::addColumn<QString>("platform");
        QTest::addColumn<PackKind>("kind");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("icon");
        QTest::addColumn<QString>("ids");
        QTest::newRow("Modrinth") << "modrinth" << PackKind::Modrinth << "Lantern Trails Lantern Trails 1.1"
                                  << "modrinth_lantern-trails"
                                  << "TrailsMP Trails11";
        QTest::newRow("CurseForge") << "flame" << PackKind::Flame << "Lantern Trails"
                                    << "curseforge_lantern-trails"
                                    << "900601 90060102";
    }
    void makesAnInstanceOfThePack()
    {
        QFETCH(PackKind, kind);
        std::optional<ExtractedPack> installed;
        InstanceImportTask::s_installers[kind] = [&installed](const ExtractedPack& pack) {
            installed = pack;
            return std::make_unique<NoPack>();
        };
        QFETCH(QString, platform);
        open(platform);
        choose("Lantern Trails");
        QVERIFY(!m_launcher->ok().isEnabled());
        QTRY_COMPARE(versions().count(), 3);
        QTRY_VERIFY(!view().currentIndex().data(LogoFileRole).toString().isEmpty());
        versions().setCurrentIndex(1);

        m_launcher->ok().click();
        const auto task = m_launcher->m_dialog->extractTask();
        QTEST(task->name(), "name");
        QTEST(task->iconKey(), "icon");
        QVERIFY(m_launcher->m_icons.iconFileExists(task->iconKey()));
        task->setStagingFolder("staging");
        task->start();
        QTRY_VERIFY(task->isFinished());
        QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        QTEST(installed->packId + ' ' + installed->versionId, "ids");
        QVERIFY(installed->isTrusted);
    }

private:
    void open(const QString& platform)
    {
        m_page = platform;
        m_launcher->select(platform);
        QTRY_VERIFY(!rows().isEmpty());
    }
    void choose(const QString& name) { view().setCurrentIndex(view().model()->index(int(rows().indexOf(name)), 0)); }

    PackView& view() const { return m_launcher->find<PackView>(m_page, "packView"); }
    QLineEdit& search() const { return m_launcher->find<QLineEdit>(m_page, "searchEdit"); }
    QComboBox& versions() const { return m_launcher->find<QComboBox>(m_page, "versionSelectionBox"); }
    QStringList rows() const { return rowsOf(*view().model()); }

    HttpServer m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<NewInstanceServices> m_launcher;
    QString m_page;
};

QTEST_MAIN(tst_ProjectPackPage)
#include "tst_ProjectPackPage.moc"
