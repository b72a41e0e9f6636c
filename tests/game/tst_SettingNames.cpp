// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/MCEditTool.h"
#include "game/Profilers.h"
#include "kit/TestGame.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QTest>

/// The sources contain the names of settings as text. A misspelt name would silently return an empty value.
class tst_SettingNames : public QObject
{
    Q_OBJECT

private slots:
    void sourcesOnlyNameRegisteredSettings()
    {
        // This test is started in the project's folder. `TestGame` changes the working directory.
        QDirIterator sources(QDir::current().filePath("src"), {"*.cpp", "*.h"}, QDir::Files,
                             QDirIterator::Subdirectories);
        TestGame game;
        SettingsObject* const global = game.services().settings();
        SettingsObject* const own = game.instance().settings();
        JProfilerFactory().registerSettings(global);
        JVisualVMFactory().registerSettings(global);
        const MCEditTool mcedit(global);
        const auto keysOf = [&](const QString& name) { // empty when there is no such setting
            const auto setting = own->contains(name) ? own->getSetting(name) : global->getSetting(name);
            return setting ? setting->configKeys() : QStringList();
        };

        static const QRegularExpression call(R"re((?x)(?|
            (?:ettings(?:\(\))?|own)(?:->|\.)(?:get|set|reset|getSetting|contains)\(\s*"(\w+)"
            |\b(?:bind(?!Choice)\w*|startGroup|setting)\([^;]*?"(\w+)"
            |"(\w+(?:Geometry|WindowState))"))re");
        static const QRegularExpression list(R"re(\{("[A-Z]\w+[A-Z]\w+"(?:,\s*"[A-Z]\w+")+)\})re");
        int found = 0;
        QStringList unknown;
        while (sources.hasNext()) {
            const QString text = QString::fromUtf8(FS::read(sources.next()));
            const auto check = [&](const QString& name) {
                ++found;
                if (keysOf(name).isEmpty())
                    unknown += sources.fileName() + ": " + name;
            };
            for (const auto& match : call.globalMatch(text))
                check(match.captured(1));
            if (sources.fileName() == "LauncherSettings.cpp")
                continue; // its lists contain names with their defaults
            // If a list contains a setting, all its entries are settings, or former names of the first one.
            for (const auto& match : list.globalMatch(text)) {
                const QStringList names = match.captured(1).split(QRegularExpression("\\W+"), Qt::SkipEmptyParts);
                const QStringList olderNames = keysOf(names.first());
                const bool areSettings = std::any_of(names.begin(), names.end(),
                                                     [&](const QString& name) { return !keysOf(name).isEmpty(); });
                for (const QString& name : names) {
                    if (areSettings && !olderNames.contains(name))
                        check(name);
                }
            }
        }
        QVERIFY(found > 300);
        QCOMPARE(unknown.join('\n'), QString());
    }
};

QTEST_GUILESS_MAIN(tst_SettingNames)
#include "tst_SettingNames.moc"
