// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/MacPlatformUpdater.h"

#include <QSignalSpy>
#include <QTest>

namespace {

/// Records the calls that it gets.
class FakeFramework : public UpdateFramework
{
public:
    // Keeps a reference to the caller's list, so the list has to outlive the fake and the updater
    // that owns it.
    FakeFramework(bool automatic, QStringList& calls) : m_automatic(automatic), m_calls(calls) {}

    void start() override { m_calls += "start"; }
    void checkForUpdates() override { m_calls += "check"; }
    void checkInBackground() override { m_calls += "background"; }
    bool automaticallyChecks() const override { return m_automatic; }
    void setAutomaticallyChecks(bool check) override { m_automatic = check; }
    double checkInterval() const override { return m_interval; }
    void setCheckInterval(double seconds) override { m_interval = seconds; }

private:
    bool m_automatic;
    // Differs from the 3600 that the test sets later, so the test can tell a value read from the
    // framework from one that was passed on to it.
    double m_interval = 5400;
    QStringList& m_calls;
};

} // namespace

// Gives each updater a fake framework and looks at both directions: the calls and settings that
// reach the framework, and the news that comes back from it as a signal.
class tst_MacPlatformUpdater : public QObject
{
    Q_OBJECT

private slots:
    void checksAtStartWhenItMay()
    {
        QStringList calls;
        MacPlatformUpdater manual(std::make_unique<FakeFramework>(false, calls));
        QCOMPARE(calls, QStringList{"start"});
        MacPlatformUpdater automatic(std::make_unique<FakeFramework>(true, calls));
        automatic.checkForUpdates();
        // Both fakes write to the same list. The first "start" is from the manual updater, which
        // checks nothing by itself. The automatic one adds "start" and then "background" as it is
        // made, and "check" comes from the explicit call.
        QCOMPARE(calls, QStringList({"start", "start", "background", "check"}));
    }

    void passesOnSettingsAndNews()
    {
        QStringList calls;
        auto owned = std::make_unique<FakeFramework>(false, calls);
        // The updater takes ownership below, so this pointer is valid only as long as the updater
        // lives.
        FakeFramework* framework = owned.get();
        MacPlatformUpdater updater(std::move(owned));
        QCOMPARE(updater.getUpdateCheckInterval(), 5400.0);
        updater.setUpdateCheckInterval(3600);
        updater.setAutomaticallyChecksForUpdates(true);
        QCOMPARE(framework->checkInterval(), 3600.0);
        QVERIFY(framework->automaticallyChecks());

        QSignalSpy changed(&updater, &ExternalUpdater::canCheckForUpdatesChanged);
        framework->canCheckChanged(true);
        framework->canCheckChanged(false);
        // The spy keeps one list of arguments for each emission, so this checks the values, their
        // order and that there are no others.
        QCOMPARE(changed, (QList<QList<QVariant>>{{true}, {false}}));

        QVERIFY(!updater.getBetaAllowed());
        updater.setBetaAllowed(true);
        QVERIFY(updater.getBetaAllowed());
        // The beta setting reaches the framework as a set of channels: {"beta"} when it is on, and
        // an empty set when it is off.
        QCOMPARE(framework->allowedChannels(), QSet<QString>{"beta"});
        updater.setBetaAllowed(false);
        QVERIFY(!updater.getBetaAllowed());
        QVERIFY(framework->allowedChannels().isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_MacPlatformUpdater)
#include "tst_MacPlatformUpdater.moc"
