// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceProxyModel.h"

#include "appearance/IconList.h"
#include "kit/Widgets.h"
#include "ui/common/InstanceServices.h"

#include <QIcon>
#include <QTest>

// Puts a sorting proxy over a real instance list and reads the rows as a view would. The tests
// cover the order by name and by last launch, the removal of an instance while another one
// changes, and the icon that takes the place of a stored key. The sort mode comes from the shared
// settings, so after changing it a test invalidates the proxy before it reads the rows again.
class tst_InstanceProxyModel : public QObject
{
    Q_OBJECT

private slots:
    void sorts()
    {
        InstanceServices services;
        // Chosen so that a plain comparison of characters would fail: it puts "Beta" before
        // "alpha" and "Pack 10" before "Pack 9".
        const QStringList ids = {"Pack 10", "gamma", "Beta", "alpha", "Pack 9", "grouped"};
        services.add(ids);
        for (const QString& id : ids)
            services.instances()->getInstanceById(id)->setName(id);
        services.instances()->setInstanceGroup("grouped", "A group");
        services.instances()->getInstanceById("gamma")->setLastLaunch(1);
        services.instances()->getInstanceById("Pack 10")->setLastLaunch(2);

        InstanceProxyModel proxy;
        proxy.setSourceModel(services.instances());
        proxy.sort(0);
        // Instances without a group come first, so "grouped" is last although its name sorts
        // before "Pack 9".
        const QStringList byName = {"alpha", "Beta", "gamma", "Pack 9", "Pack 10", "grouped"};
        QCOMPARE(rowsOf(proxy), byName);

        services.settings()->set("InstSortMode", "LastLaunch");
        proxy.invalidate();
        // The latest launch comes first: "Pack 10" with 2, then "gamma" with 1. The others were
        // never launched, so only the first two rows are compared.
        QCOMPARE(rowsOf(proxy).mid(0, 2), QStringList({"Pack 10", "gamma"}));
        QCOMPARE(rowsOf(proxy).last(), "grouped");

        // The mode is compared exactly. An unknown value, here one in lower case, falls back to
        // the order by name.
        services.settings()->set("InstSortMode", "lastlaunch");
        proxy.invalidate();
        QCOMPARE(rowsOf(proxy), byName);
    }

    void keepsTheOthersWhenOneGoes_data()
    {
        QTest::addColumn<bool>("toTrash");
        QTest::newRow("trashed") << true;
        QTest::newRow("deleted") << false;
    }
    void keepsTheOthersWhenOneGoes()
    {
        QFETCH(const bool, toTrash);
        InstanceServices services;
        InstanceList& list = *services.instances();
        for (const char* id : {"a", "b", "c"}) {
            services.add({id});
            list.getInstanceById(id)->setName(id);
        }
        // The group moves "a" to the end, so its row in the proxy differs from its place in the
        // list.
        list.setInstanceGroup("a", "Group");
        InstanceProxyModel proxy;
        proxy.setSourceModel(&list);
        proxy.sort(0);
        QCOMPARE(rowsOf(proxy), QStringList({"b", "c", "a"}));

        // When a row is removed, the next instance is selected, which may change that instance too.
        connect(&proxy, &InstanceProxyModel::rowsAboutToBeRemoved, &list,
                [&list] { list.getInstanceById("c")->setIconKey("new"); });
        // The handler above changes "c" in the middle of the removal. The proxy has to keep its
        // mapping of rows intact through that and the reload that follows.
        QVERIFY(toTrash ? list.trashInstance("a") : list.deleteInstance("a"));
        list.loadList();
        QCOMPARE(rowsOf(proxy), QStringList({"b", "c"}));
    }

    void givesIconsForKeys()
    {
        InstanceServices services;
        QPixmap picture(8, 8);
        picture.fill(Qt::red);
        QDir().mkdir("icons");
        QVERIFY(picture.save("icons/mine.png"));
        IconList icons({}, "icons");
        services.m_icons = &icons;
        services.add({"a"});
        services.instances()->at(0)->setIconKey("mine");

        InstanceProxyModel proxy;
        proxy.setSourceModel(services.instances());
        // The list stores just the key "mine". The proxy has to turn it into a picture, and a
        // pixel from the middle proves that it is the right one.
        const auto icon = proxy.index(0, 0).data(Qt::DecorationRole).value<QIcon>();
        QCOMPARE(icon.pixmap(8, 8).toImage().pixelColor(4, 4), QColor(Qt::red));
        QCOMPARE(proxy.index(0, 0).data(InstanceList::InstanceIdRole).toString(), "a");
    }
};

QTEST_MAIN(tst_InstanceProxyModel)
#include "tst_InstanceProxyModel.moc"
