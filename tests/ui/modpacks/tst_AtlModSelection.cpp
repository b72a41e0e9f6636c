// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlModSelection.h"

#include <QRandomGenerator>
#include <QTest>

#include <algorithm>

using ATLauncher::VersionMod;

namespace {

/// Creates mods from texts: in "A:BC/g", "A" needs "B" and "C", and belongs to the group "g", from which only one mod
/// can be chosen. Lower-case mods are hidden. A "+" marks mods that the pack selects.
QList<VersionMod> modsOf(const QString& pack)
{
    // Texts must be separated by exactly one space, because split() would otherwise yield an empty
    // text, which has no first letter. For example, "A:D/g+" becomes a visible, selected mod A of
    // group "g" that needs D.
    QList<VersionMod> mods;
    for (const QString& text : pack.split(' ')) {
        VersionMod mod;
        mod.name = text.first(1);
        mod.hidden = mod.name[0].isLower();
        mod.selected = text.endsWith('+');
        mod.group = text.section('/', 1).remove('+');
        // Without a group the "+" is still attached here, as in "C:A+", so it is removed before
        // the split. Splitting at "" gives single letters plus empty ends, which are skipped.
        mod.depends = text.section('/', 0, 0).section(':', 1).remove('+').split("", Qt::SkipEmptyParts);
        mods += mod;
    }
    return mods;
}

QString chosenOf(const AtlModSelection& selection, const QList<VersionMod>& mods)
{
    // Names come in the order of the rows, not of the clicks.
    QString names;
    for (int row = 0; row < mods.size(); ++row)
        names += selection.isChosen(row) ? mods[row].name : QString();
    return names;
}

/// Toggles the mod. Returns whether that had the reported effect.
bool click(AtlModSelection& selection, int row)
{
    // choose() may refuse, but must then return false and leave the mod unchosen. deselect() has
    // no such way out.
    if (!selection.isChosen(row))
        return selection.choose(row) == selection.isChosen(row);
    selection.deselect(row);
    return !selection.isChosen(row);
}

/// Describes a broken rule in the selection; empty if there is none.
QString findBrokenRule(const AtlModSelection& selection, const QList<VersionMod>& mods)
{
    // Keyed by name: if two mods share one, the later row decides for both.
    QHash<QString, bool> isChosen;
    for (int row = 0; row < mods.size(); ++row)
        isChosen[mods[row].name] = selection.isChosen(row);
    QHash<QString, QString> chosenOfGroup;
    for (const VersionMod& mod : mods) {
        if (!isChosen[mod.name])
            continue;
        for (const QString& needed : mod.depends) {
            // A needed name that no mod has counts as fulfilled.
            if (!isChosen.value(needed, true))
                return mod.name + " is without " + needed;
        }
        // Mods without a group are compared with themselves and so never clash; neither do mods of
        // one group that share a name.
        const QString other = mod.group.isEmpty() ? mod.name : chosenOfGroup.value(mod.group, mod.name);
        if (other != mod.name)
            return mod.name + " is beside " + other;
        chosenOfGroup[mod.group] = mod.name;
    }
    return {};
}

} // namespace

class tst_AtlModSelection : public QObject
{
    Q_OBJECT

private slots:
    void followsTheRules_data()
    {
        QTest::addColumn<QString>("pack");
        QTest::addColumn<QString>("clicks");
        QTest::addColumn<QString>("chosen"); // after each click
        // "chosen" has one word per click, separated by spaces. A selection that becomes empty
        // leaves an empty word, so "A " means A, then nothing.
        const auto row = [](const char* title, const char* pack, const char* clicks, const char* chosen) {
            QTest::newRow(title) << pack << clicks << chosen;
        };
        // A brings B and B brings C. Removing B takes A along, but C stays because it is visible.
        row("what a mod needs comes along, and it goes without that", "A:B B:C C D", "ADBC", "ABC ABCD CD D");
        // Unlike C above, l and m are hidden: they stay while B needs l and go with B.
        row("a hidden one goes with the last that needs it", "A:l B:l l:m m", "ABAB", "Alm ABlm Blm ");
        row("one of a group", "A/g B/g C/h D", "ADCB", "A AD ACD BCD");
        row("what others of a group needed goes with them", "A:l/g B/g C:A l", "CB", "ACl B");
        row("mods in a circle", "A:B B:C C:A", "BA", "ABC ");
        // A and B need each other but share a group, so neither can be chosen and both clicks
        // leave C alone.
        row("of a group, though they need each other", "A:B/g B:A/g C", "CABC", "C C C ");
        row("what it needs excludes itself", "A:BC B/g C/g", "BAC", "B B C");
        row("unknown and own names", "A:AX", "AA", "A ");
        // Both mods named A are chosen together, although they share a group; C then replaces
        // both.
        row("two with one name", "A/g A:B/g B C/g", "AC", "AAB BC");
        row("the pack's choice", "C:A+ A:B/g+ B+ D/g E", "E", "CABE");
        // A brings D, then B replaces A as the later choice of the group. D is visible and stays,
        // so the click on C gives BCD.
        row("the pack's choice of a whole group", "A:D/g+ B/g+ C D", "C", "BCD");
    }
    void followsTheRules()
    {
        QFETCH(QString, pack);
        QFETCH(QString, clicks);
        const QList<VersionMod> mods = modsOf(pack);
        AtlModSelection selection(mods);
        QStringList chosen;
        for (const QChar name : clicks) {
            // Finds the first mod of that name; each letter in "clicks" must occur in the pack.
            const auto mod = std::ranges::find(mods, QString(name), &VersionMod::name);
            click(selection, int(mod - mods.begin()));
            chosen += chosenOf(selection, mods);
        }
        QTEST(chosen.join(' '), "chosen");
    }

    void allowsNothingElseInAnyPack()
    {
        // The fixed seed gives the same packs in each run, so a failure can be repeated.
        QRandomGenerator random(22);
        const auto oneOf = [&random](const QString& letters) { return letters[random.bounded(int(letters.size()))]; };
        for (int pack = 0; pack < 1000; ++pack) {
            QStringList texts;
            for (int count = random.bounded(2, 9); count > 0; --count) {
                QString text = oneOf("ABCDefgh") + QString(':');
                // Up to two needs; "X" is never the name of a mod.
                for (int needed = random.bounded(3); needed > 0; --needed)
                    text += oneOf("ABCDefghX");
                // Two of the five characters are spaces and mean no group. They are trimmed
                // because modsOf() splits at spaces.
                texts += text + '/' + QString(oneOf("123  ")).trimmed() + (random.bounded(2) ? "+" : "");
            }
            const QString description = texts.join(' ');
            const QList<VersionMod> mods = modsOf(description);
            AtlModSelection selection(mods);
            for (int clicks = 0; clicks < 8; ++clicks) {
                // Checked before the click, so the first round tests the pack's own choice. The
                // description is on both sides only to appear in the failure message.
                QCOMPARE(findBrokenRule(selection, mods) + " of " + description, " of " + description);
                QVERIFY2(click(selection, random.bounded(int(mods.size()))), qPrintable(description));
            }
        }
    }

    void handlesThousandsOfMods()
    {
        QList<VersionMod> mods(5000);
        for (int row = 0; row < mods.size(); ++row) {
            mods[row].name = QString::number(row);
            mods[row].hidden = true;
            // Each mod needs the one before it and mod 0, so choosing the last one pulls in a
            // chain of 5000. Row 0 needs the unknown "-1" and itself.
            mods[row].depends = {QString::number(row - 1), "0"};
        }
        AtlModSelection selection(mods);
        // Removing mod 0 must remove 4999, which needs it. Removing 4999 must remove 0, as all are
        // hidden and nothing visible needs them.
        for (const int deselected : {0, 4999}) {
            selection.choose(4999);
            QVERIFY(selection.isChosen(0));
            selection.deselect(deselected);
            QVERIFY(!selection.isChosen(4999 - deselected));
        }
    }
};

// No application object is created, so AtlModSelection has to work without widgets or an event
// loop.
QTEST_APPLESS_MAIN(tst_AtlModSelection)
#include "tst_AtlModSelection.moc"
