// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/Setting.h"
#include "instances/InstanceList.h"
#include "kit/LogCapture.h"

#include <QMimeData>
#include <QSignalSpy>
#include <QTest>

class tst_InstanceList : public QObject
{
    Q_OBJECT

private slots:
    void init() { m_folders = std::make_unique<InstanceFolders>(); }
    void cleanup() { m_folders.reset(); }

    void findsInstances()
    {
        m_folders->add("a", "uuid=0123\nManagedPackName=Pack\nlinkedInstances=\"[\\\"b\\\"]\"\n");
        m_folders->add("b", "InstanceType=onesix\ntotalTimePlayed=7\n");
        m_folders->add(".hidden", "uuid=0123\ntotalTimePlayed=8\n");
        QDir().mkpath(m_folders->path("no instance"));
        QVERIFY(QFile::link(m_folders->path("a"), m_folders->path("link within")));
        QVERIFY(QDir().rename(m_folders->path("b"), "elsewhere"));
        QVERIFY(QFile::link(QFileInfo("elsewhere").absoluteFilePath(), m_folders->path("b")));

        InstanceList list(m_folders->settings(), "instances");
        QCOMPARE(list.count(), 0);
        list.loadList();
        QCOMPARE(idsOf(list), QStringList({".hidden", "a", "b"}));

        QCOMPARE(list.getInstanceById("a")->id(), "a");
        QCOMPARE(list.getInstanceById("0123"), list.at(0)->uuid() == "0123" ? list.at(0) : list.at(1));
        QVERIFY(!list.getInstanceById("") && !list.getInstanceById("A"));
        QCOMPARE(list.getInstanceIndexById("b").data(InstanceList::InstanceIdRole), "b");
        QVERIFY(!list.getInstanceIndexById("c").isValid());
        QCOMPARE(list.getInstanceByManagedName("Pack")->id(), "a");
        QVERIFY(!list.getInstanceByManagedName(""));
        QCOMPARE(list.getLinkedInstancesById("b"), QStringList("a"));
        QCOMPARE(list.getTotalPlayTime(), 15);
    }

private:
    static QStringList idsOf(const InstanceList& list)
    {
        QStringList ids;
        for (int row = 0; row < list.count(); ++row)
            ids += list.at(row)->id();
        ids.sort();
        return ids;
    }

    std::unique_ptr<InstanceFolders> m_folders;
};

QTEST_GUILESS_MAIN(tst_InstanceList)
#include "tst_InstanceList.moc"
