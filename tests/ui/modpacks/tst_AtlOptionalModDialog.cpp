// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlOptionalModDialog.h"

#include "core/BuildConfig.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestServices.h"
#include "kit/Widgets.h"
#include "net/NetJob.h"
#include "ui/common/ModListView.h"

#include <QApplication>
#include <QTest>

namespace {

// Built at the first call and kept until the program ends, so the dialogs can refer to it for as
// long as they exist.
const ATLauncher::PackVersion& version()
{
    static const ATLauncher::PackVersion version = [] {
        ATLauncher::PackVersion described;
        // The keys match the lower-case mod names in keepsColoursReadable(). "ffff" has four
        // digits, which is no valid length for a colour.
        described.colours = {{"light", "ffffff"}, {"dark", "000000"}, {"broken", "ffff"}};
        described.warnings = {{"slow", "It is <b>slow</b>."}};
        return described;
    }();
    return version;
}

QList<ATLauncher::VersionMod> modsOf(const QStringList& names)
{
    QList<ATLauncher::VersionMod> mods(names.size());
    for (qsizetype i = 0; i < names.size(); ++i)
        mods[i].name = names[i];
    return mods;
}

} // namespace

// Opens the dialog with prepared mods, works it through keys, buttons or its model as a player
// would, and compares getResult(), which lists the chosen names in the order of the rows.
// MessageBoxAnswerer replies to the boxes that come up and records their texts. Only the test of
// share codes needs a server.
class tst_AtlOptionalModDialog : public QObject
{
    Q_OBJECT

private slots:
    void asksForMods()
    {
        QList<ATLauncher::VersionMod> mods = modsOf({"Map", "Shaders", "Light"});
        mods[0].description = "Shows\nthe way";
        mods[0].recommended = mods[2].recommended = true;
        mods[1].selected = true;
        // Shaders is selected and needs Light, so Light is chosen from the start, and its warning
        // is not asked about on opening.
        mods[1].depends = {"Light"};
        mods[2].warning = "slow";
        AtlOptionalModDialog dialog(nullptr, version(), mods);
        dialog.show();
        auto* const list = findOne<ModListView>(dialog);
        // The list must have the focus by itself, so that a player can use the keys at once.
        QTRY_COMPARE(dialog.focusWidget(), list);
        QCOMPARE(list->model()->index(0, 1).data(), "Map");
        QCOMPARE(list->model()->index(0, 2).data(Qt::ToolTipRole), "Shows\nthe way");
        QCOMPARE(dialog.getResult(), QStringList({"Shaders", "Light"}));

        // Only selecting a mod shows its warning, not removing it.
        list->setCurrentIndex(list->model()->index(2, 1));
        // Removes Light, and Shaders with it, because Shaders needs it.
        QTest::keyClick(list, Qt::Key_Space);
        QCOMPARE(dialog.getResult(), QStringList());
        MessageBoxAnswerer player;
        // The answer is prepared before the key press that brings up the question. "No" must leave
        // the mod unchosen.
        player.expect("Warning", QMessageBox::No);
        QTest::keyClick(list, Qt::Key_Space);
        QCOMPARE(dialog.getResult(), QStringList());
        player.expect("Warning", QMessageBox::Yes);
        QTest::keyClick(list, Qt::Key_Space);
        QCOMPARE(dialog.getResult(), QStringList("Light"));
        // Index 1 is the second question, the one answered with "Yes". The mod holds only the key
        // "slow"; the text comes from the warnings in version().
        QCOMPARE(player.texts().value(1), "It is <b>slow</b>.\n\nAre you sure that you want to enable this mod?");

        findButton(dialog, "Select Recommended")->click();
        QCOMPARE(dialog.getResult(), QStringList({"Map", "Light"}));
        findButton(dialog, "Clear All")->click();
        QCOMPARE(dialog.getResult(), QStringList());
        QTest::keyClick(list, Qt::Key_Return);
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
    }

    void tellsWhyAModCannotBeChosen()
    {
        QList<ATLauncher::VersionMod> mods = modsOf({"A", "B"});
        mods[0].group = mods[1].group = "one of them";
        // A needs B, but their group allows only one of them, so A can never be chosen.
        mods[0].depends = {"B"};
        AtlOptionalModDialog dialog(nullptr, version(), mods);
        MessageBoxAnswerer player;
        player.expect("Warning", QMessageBox::Ok);
        QAbstractItemModel& model = *findOne<ModListView>(dialog)->model();
        // setData() returns true even though the mod is refused; the message and the empty result
        // tell of the refusal.
        QVERIFY(model.setData(model.index(0, 0), Qt::Checked, Qt::CheckStateRole));
        QVERIFY(player.texts().value(0).startsWith("A "));
        QCOMPARE(dialog.getResult(), QStringList());
    }

    void keepsColoursReadable_data()
    {
        QTest::addColumn<QPalette>("palette");
        QTest::newRow("light") << QPalette(Qt::lightGray);
        // White text on a base of brightness 30, where the black of "dark" would hardly show.
        QTest::newRow("dark") << QPalette(Qt::white, QColor(50, 50, 50), Qt::gray, Qt::black, Qt::darkGray, Qt::white,
                                          QColor(30, 30, 30));
    }
    void keepsColoursReadable()
    {
        QFETCH(QPalette, palette);
        // Besides a light and a dark colour, this covers a malformed value and two names that the
        // pack does not define.
        QList<ATLauncher::VersionMod> mods = modsOf({"Light", "Dark", "Broken", "Unknown", "Plain"});
        for (ATLauncher::VersionMod& mod : mods)
            mod.colour = mod.name.toLower();
        AtlOptionalModDialog dialog(nullptr, version(), mods);
        auto* const list = findOne<ModListView>(dialog);
        list->setPalette(palette);
        dialog.show();
        for (int row = 0; row < mods.size(); ++row) {
            // The dialog must be shown first, since visualRect() depends on the layout of the
            // list.
            const QImage name = list->viewport()->grab(list->visualRect(list->model()->index(row, 1))).toImage();
            // Finds the darkest and the brightest pixel of the name's cell. Text in the colour of
            // its background would give a difference of 0, white on a base of 30 gives 225. With
            // no pixels at all it would be -255, so an empty picture fails too.
            int least = 255;
            int most = 0;
            for (int i = 0; i < name.width() * name.height(); ++i) {
                // One index runs over all pixels: the remainder is the column, the quotient the
                // row.
                const int brightness = qGray(name.pixel(i % name.width(), i / name.width()));
                least = std::min(least, brightness);
                most = std::max(most, brightness);
            }
            QVERIFY2(most - least > 80, qPrintable(mods[row].name));
        }
    }

    void takesOverWhatOthersChose()
    {
        TestServices services;
        HttpServer server;
        // Requests to the real address of the service are answered by the local server.
        services.m_network.m_internet = &server;
        // The server tells requests apart by path, so the host is dropped.
        const QByteArray codes = QUrl(BuildConfig.atlAPIBaseURL + "share-codes/").path().toUtf8();
        // An answer that selects the given mod and names C as not selected.
        const auto choice = [](const QByteArray& mod) {
            return Answer(R"({"error": false, "code": 200, "data": {"pack": "", "version": "", "mods": {"optional": [)"
                          R"({"selected": true, "name": ")" +
                          mod + R"("}, {"selected": false, "name": "C"}]}}})");
        };
        // The code "a b/?&" as it must arrive. Unescaped, the slash would add a path segment and
        // the question mark would start a query.
        server.on(codes + "a%20b%2F%3F%26", choice("A"));
        server.on(codes + "late", choice("C"));
        server.on(codes + "wrong", Answer(R"({"error": true, "code": 404, "message": "Which one?"})"));
        server.on(codes + "other", choice("another pack's"));
        server.on(codes + "broken", Answer(500));
        server.holdBack(codes + "late");

        QList<ATLauncher::VersionMod> mods = modsOf({"A", "B", "C"});
        mods[1].selected = true;
        AtlOptionalModDialog dialog(nullptr, version(), mods);
        dialog.show();
        MessageBoxAnswerer player;
        const auto enter = [&](const QString& code) {
            player.expectInput("Select a share code", code);
            findButton(dialog, "Use Share Code")->click();
        };

        player.expect("Error", QMessageBox::Ok);
        enter("wrong");
        QTRY_COMPARE(player.texts(), QStringList("This share code cannot be used.\nWhich one?"));
        enter("late");
        // Waits until the request has arrived. Its answer is held back, so the pack's own choice,
        // B, still stands.
        QTRY_COMPARE(server.hits(codes + "late"), 1);
        QCOMPARE(dialog.getResult(), QStringList("B"));
        enter("a b/?&");
        // The shared choice replaces the present one: B is not mentioned and goes.
        QTRY_COMPARE(dialog.getResult(), QStringList("A"));
        // Lets the answer to "late" go only after a newer code has been applied.
        server.release();
        enter("other");
        // The pack has no mod of that name, so nothing is chosen and A goes.
        QTRY_COMPARE(dialog.getResult(), QStringList());

        int offeredRetries = 0;
        // Counts the offers to retry instead of opening a window.
        NetJob::s_openRetryWindow = [&](NetJob&) {
            ++offeredRetries;
            return nullptr;
        };
        enter("broken");
        QTRY_COMPARE(offeredRetries, 1);
        // The hook is static and refers to the local counter, so it must be reset before the
        // counter goes out of scope.
        NetJob::s_openRetryWindow = {};

        enter("");
        player.expect("Select a share code", QMessageBox::Ok);
        QCOMPARE(player.texts().last(), "No share code specified!");
    }
};

QTEST_MAIN(tst_AtlOptionalModDialog)
#include "tst_AtlOptionalModDialog.moc"
