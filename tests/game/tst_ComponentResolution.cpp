// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "tasks/RunToEnd.h"

#include <QTest>

/// Tests how a list of components changes, depending on what their versions require of each other.
class tst_ComponentResolution : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;

    // Asks the game each time, as init() replaces it and a kept reference would dangle.
    PackProfile& list() { return m_game->components(); }

    /// Offers versions, written as "uid version marks: needs, needs; uid version".
    void offer(const QString& versions)
    {
        MetadataTree tree;
        for (const QString& line : versions.split("; ")) {
            // "c 1: x == 1, y ~ 1" gives the words "c" and "1" here, and two needs below. A line
            // needs at least a uid and a version.
            const QStringList words = line.section(": ", 0, 0).split(' ');
            // Without ": " the rest is empty, and skipping empty parts then gives no needs rather
            // than one need without a name.
            const QStringList needs = line.section(": ", 1).split(", ", Qt::SkipEmptyParts);
            QJsonObject members{{"requires", MetadataTree::needs(needs)}, {"volatile", words.contains("volatile")}};
            // The file is still added under words[1], but its text names another version.
            if (words.contains("misnamed"))
                members["version"] = "other";
            tree.add(words[0], words[1], members);
        }
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
    }

    /// Adds components, written as "uid version marks; uid version".
    void add(const QString& components)
    {
        for (const QString& line : components.split("; ")) {
            const QStringList words = line.split(' ');
            Component::Data data;
            data.version = words[1];
            data.dependencyOnly = words.contains("dependency");
            data.important = words.contains("important");
            data.disabled = words.contains("disabled");
            list().appendComponent(makeShared<Component>(&list(), words[0], data));
        }
    }

    QString result()
    {
        QStringList lines;
        for (const ComponentPtr& component : list().components())
            lines.append(component->getID() + ' ' + component->getVersion());
        return lines.join("; ");
    }

    // The component must be in the list. A severity other than Error is told as a warning.
    QStringList problems(const QString& uid)
    {
        QStringList texts;
        for (const ProblemEntry& problem : list().getComponent(uid)->getProblems())
            texts.append((problem.severity == ProblemSeverity::Error ? "error: " : "warning: ") + problem.description);
        return texts;
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_game = std::make_unique<TestGame>();
    }

    // Also runs after a failed comparison, so the game is gone before init() replaces its server.
    void cleanup() { m_game.reset(); }

    // offer() and add() read the first two columns, and expected is compared with result(). An
    // empty failure means that the resolution succeeds.
    void settles_data()
    {
        QTest::addColumn<QString>("versions");
        QTest::addColumn<QString>("components");
        QTest::addColumn<QString>("expected");
        QTest::addColumn<QString>("failure");
        const QString conflict = "Instance has conflicting dependencies.";

        // The later need comes first: c is at place 2, where x is put in, then y is put in there
        // too and moves x to 3.
        QTest::newRow("two needs of one") << "x 1; y 1; a 1; b 1; c 1: x == 1, y ~ 1"
                                          << "a 1; b 1; c 1"
                                          << "a 1; b 1; y 1; x 1; c 1"
                                          << "";
        // d is at place 3 until x is put in at 1 and moves it to 4. y still lands at 3, so c
        // stands between y and d.
        QTest::newRow("needs of two") << "x 1; y 1; a 1; b 1: x == 1; c 1; d 1: y == 1"
                                      << "a 1; b 1; c 1; d 1"
                                      << "a 1; x 1; b 1; y 1; c 1; d 1"
                                      << "";
        // Though disabled, a still brings in what it needs. That y is needed shows only once x has
        // been loaded, so one round is not enough.
        QTest::newRow("needs of a need") << "x 1: y == 1; y 1; a 1: x == 1"
                                         << "a 1 disabled"
                                         << "y 1; x 1; a 1"
                                         << "";
        QTest::newRow("versions by default")
            << "org.lwjgl 2.9.1; org.lwjgl3 3.1.2; org.quiltmc.hashed 1.20; net.minecraft 1.20; "
               "net.fabricmc.intermediary 1.20; a 1: org.lwjgl, org.lwjgl3, org.quiltmc.hashed, "
               "net.fabricmc.intermediary"
            << "a 1; net.minecraft 1.20"
            << "org.quiltmc.hashed 1.20; org.lwjgl3 3.1.2; org.lwjgl 2.9.1; net.fabricmc.intermediary 1.20; a 1; "
               "net.minecraft 1.20"
            << "";
        // As a version 3.10 is above 3.9, but as text it would be below, and x 3.9 is not offered.
        // The need of c suggests no version and must not change the choice.
        QTest::newRow("highest suggestion") << "x 3.10; a 1: x ~ 3.10; b 1: x ~ 3.9; c 1: x"
                                            << "a 1; b 1; c 1"
                                            << "x 3.10; a 1; b 1; c 1"
                                            << "";
        QTest::newRow("two exact versions") << "a 1: x == 1; b 1: x == 2"
                                            << "a 1; b 1"
                                            << "a 1; b 1"
                                            << "Conflicting requirements detected during dependency checking!";

        // x is marked as a dependency, so its version may change to meet the need. In the next row
        // the mark is missing, so x stays and a conflict is told.
        QTest::newRow("another version") << "x 1; x 2; a 1: x == 2"
                                         << "x 1 dependency; a 1"
                                         << "x 2; a 1"
                                         << "";
        QTest::newRow("the player's version") << "x 1; x 2; a 1: x == 2"
                                              << "x 1; a 1"
                                              << "x 1; a 1" << conflict;
        // The file for x 2 calls itself "other", so the need x == 2 stays unmet even after the
        // change. The resolution must end with a conflict rather than try again.
        QTest::newRow("a version by another name") << "x 1; x 2 misnamed; a 1: x == 2"
                                                   << "x 1 dependency; a 1"
                                                   << "x other; a 1" << conflict;
        // No pair of versions meets both needs. From x 1 and y 2, x asks for y 1, which asks for x
        // 2, which asks for y 2, which asks for x 1, and that is the start again. The resolution
        // has to notice this and give up.
        QTest::newRow("versions in a circle") << "x 1: y == 1; x 2: y == 2; y 1: x == 2; y 2: x == 1"
                                              << "x 1 dependency; y 2 dependency"
                                              << "x 1; y 2" << conflict;
        // The two spaces leave an empty name before "==". Such a need adds nothing and is no
        // failure.
        QTest::newRow("a need without a name") << "a 1:  == 1"
                                               << "a 1"
                                               << "a 1"
                                               << "";

        // Nothing needs x, so it goes. Only then is y needed no more, although it stands before x
        // in the list. z is a dependency too, but not volatile, so it stays.
        QTest::newRow("needed no more") << "a 1; x 1 volatile: y == 1; y 1 volatile; z 1"
                                        << "a 1; y 1 dependency; x 1 dependency; z 1 dependency"
                                        << "a 1; z 1"
                                        << "";
        QTest::newRow("needed no more, but important") << "a 1; x 1 volatile"
                                                       << "a 1; x 1 dependency important"
                                                       << "a 1; x 1"
                                                       << "";
    }

    void settles()
    {
        QFETCH(QString, versions);
        QFETCH(QString, components);
        offer(versions);
        add(components);
        // QTEST compares with the column of that name in the current row, so failure and expected
        // are not fetched above. A wrong failure ends the row before the list is compared.
        QTEST(m_game->resolve(Net::Mode::Online), "failure");
        QTEST(result(), "expected");
    }

    /// The removal fails, as a folder has taken the place of the component's patch file.
    void endsWhenARemovalFails()
    {
        auto file = std::make_shared<VersionFile>();
        file->uid = "x";
        file->isVolatile = true;
        Component::Data data;
        data.dependencyOnly = true;
        const auto component = makeShared<Component>(&list(), "x", data);
        component->setPatch(file);
        list().appendComponent(component);
        QVERIFY(QDir().mkpath(list().patchFilePathForUid("x") + "/kept"));

        // x is volatile and nothing needs it, so it is due for removal. That it cannot be removed
        // is not told as a failure, and the resolution must still come to an end.
        QCOMPARE(m_game->resolve(Net::Mode::Offline), "");
        QCOMPARE(list().rowCount(), 1);
    }

    void tellsProblems()
    {
        const auto needs = [](const QString& package) {
            return QJsonObject{{"requires", MetadataTree::needs({package})}};
        };
        m_game->add("old", {{"version", "1"}});
        // Version 2 is merely suggested, but a component that is not there at all is an error
        // nevertheless.
        m_game->add("missing", needs("x ~ 2"));
        // old is at version 1. Here "==" makes the difference an error, while "~" in the next line
        // makes it a warning.
        m_game->add("outdated", needs("old == 2"));
        m_game->add("modest", needs("old ~ 2"));
        // Its own need is met, as outdated is in the list. The error is passed on from there.
        m_game->add("dependent", needs("outdated"));
        m_game->add("net.minecraftforge");
        offer("net.fabricmc.fabric-loader 1");
        add("net.fabricmc.fabric-loader 1");

        QCOMPARE(m_game->resolve(Net::Mode::Online), "Instance has conflicting dependencies.");
        QCOMPARE(problems("missing"), QStringList("error: missing is missing requirement x 2"));
        QCOMPARE(problems("outdated"),
                 QStringList("error: old, a dependency of this component, is not the required version 2"));
        QCOMPARE(problems("modest"),
                 QStringList("warning: old, a dependency of this component, is not the suggested version 2"));
        QCOMPARE(problems("dependent"),
                 QStringList("error: outdated, a dependency of this component, has reported issues"));
        QCOMPARE(problems("net.minecraftforge"),
                 QStringList("warning: net.minecraftforge and net.fabricmc.fabric-loader are known to not work "
                             "together. It is recommended to remove one of them."));
        QCOMPARE(problems("net.fabricmc.fabric-loader"), QStringList()); // the player has added the other loader
    }

    void changesNothingWhenItOnlyChecks()
    {
        const QString failure = "Instance has unresolved dependencies while loading/checking for launch.";
        m_game->add("a", {{"requires", MetadataTree::needs({"x == 1"})}});
        QCOMPARE(m_game->resolve(Net::Mode::Offline), failure);
        QCOMPARE(problems("a"), QStringList("error: a is missing requirement x 1"));

        // From here on x 1 could be downloaded and added, so it is the mode of the check that must
        // keep it out of the list.
        offer("x 1; b 1");
        add("b 1");
        ComponentUpdateTask check(ComponentUpdateTask::Mode::CheckOnly, Net::Mode::Online, &list());
        runToEnd(check);
        QCOMPARE(check.failReason(), failure);
        QCOMPARE(result(), "a 1; b 1");
    }
};

// The class is defined in a .cpp file, so its meta-object code has to be included below, or
// linking fails.
QTEST_MAIN(tst_ComponentResolution)
#include "tst_ComponentResolution.moc"
