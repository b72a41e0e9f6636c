// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/ThemeManager.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "kit/MarkingTranslator.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "ui/settings/AppearancePage.h"
#include "ui/settings/ThemeWizardPage.h"

#include <QAbstractItemView>
#include <QFontComboBox>
#include <QGraphicsOpacityEffect>
#include <QPushButton>
#include <QSignalSpy>
#include <QSlider>
#include <QSpinBox>
#include <QTest>
#include <QTextBlock>
#include <QTextEdit>

// Drives the appearance page, and at the end the wizard page for themes, against fresh services
// for each test. init() builds a Launcher, the test prepares the settings, and open() then creates
// the page, which takes its first values from them. The tests find controls by object name,
// operate them and compare settings, previews and signals. Console options and the look of the cat
// reach the settings on apply(), while the icon theme and the cat itself are stored as soon as
// they are picked.
class tst_AppearancePage : public QObject
{
    Q_OBJECT

    struct Launcher
    {
        // The body runs after all members have been constructed, so the services get a pointer to
        // a complete theme manager.
        Launcher() { m_services.m_themeManager = &m_themes; }

        TemporaryData m_data;
        TestServices m_services;
        ThemeManager m_themes;
    };

    // Declared before the page, so that the page is destroyed first even when cleanup() has not
    // run.
    std::unique_ptr<Launcher> m_launcher;
    std::unique_ptr<AppearancePage> m_page;

    void open() { m_page = std::make_unique<AppearancePage>(); }
    template <typename Control>
    Control* control(const QString& name) const
    {
        // This gives null if no child has both the name and the type. Callers use the result
        // unchecked, so the names in the tests must match the object names in the page.
        return m_page->findChild<Control*>(name);
    }
    QComboBox* icons() const { return control<QComboBox>("iconsComboBox"); }
    QComboBox* cats() const { return control<QComboBox>("catPackComboBox"); }

    struct CatPreview
    {
        qreal opacity;
        QImage picture;
    };
    CatPreview catPreview() const
    {
        const auto* preview = control<QPushButton>("catPreview");
        // The icon is turned into a QImage because images can be compared by their pixels, which
        // pixmaps cannot.
        return {qobject_cast<QGraphicsOpacityEffect*>(preview->graphicsEffect())->opacity(),
                preview->icon().pixmap(64).toImage()};
    }

    SettingsObject& settings() const { return *m_launcher->m_services.settings(); }

    /// Selects an entry like a player, who may also select the current one again.
    static void pick(QComboBox* box, const QString& id)
    {
        box->showPopup();
        // Marking a row in the open list chooses nothing yet. Return does, and it makes the box
        // report an activation even if that row was already current, where setting the index of
        // the box itself would change nothing. The id must exist, or findData() gives -1 and no
        // row is marked.
        box->view()->setCurrentIndex(box->model()->index(box->findData(id), 0));
        QTest::keyClick(box->view(), Qt::Key_Return);
    }

private slots:
    void init() { m_launcher = std::make_unique<Launcher>(); }
    void cleanup()
    {
        // The page works on the launcher's services, so it has to go before them.
        m_page.reset();
        m_launcher.reset();
    }

    void storesWhenApplied()
    {
        // This text is no number, so the page is expected to fall back to size 11.
        settings().set("ConsoleFontSize", "large");
        settings().set("CatOpacity", 30);
        open();
        QCOMPARE(control<QSpinBox>("fontSizeBox")->value(), 11);
        QCOMPARE(control<QSlider>("catOpacitySlider")->value(), 30);
        control<QSpinBox>("fontSizeBox")->setValue(14);
        control<QSlider>("catOpacitySlider")->setValue(80);
        QCOMPARE(catPreview().opacity, 0.8);
        // The preview follows the slider at once, 80 percent giving 0.8, but the stored value
        // stays 30 until apply().
        QCOMPARE(settings().get("CatOpacity"), 30);
        QVERIFY(m_page->apply());
        QCOMPARE(settings().get("ConsoleFontSize"), 14);
        QCOMPARE(settings().get("CatOpacity"), 80);
    }

    void scalesTheCat_data()
    {
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("shown");
        QTest::addColumn<QString>("applied");
        QTest::newRow("fit") << "fit"
                             << "Fit"
                             << "fit";
        QTest::newRow("fill") << "fill"
                              << "Fill"
                              << "fill";
        // Case matters: "Fit" is not "fit", so it is shown as "Stretch". Applying then stores
        // "strech", which is how the settings spell that choice.
        QTest::newRow("anything else") << "Fit"
                                       << "Stretch"
                                       << "strech";
    }

    void scalesTheCat()
    {
        QFETCH(QString, stored);
        settings().set("CatFit", stored);
        open();
        QTEST(control<QComboBox>("catFitComboBox")->currentText(), "shown");
        m_page->apply();
        QTEST(settings().get("CatFit").toString(), "applied");
    }

    void changesIconsAtOnce()
    {
        open();
        QCOMPARE(icons()->currentText(), "Simple (Colored)");
        QCOMPARE(icons()->itemIcon(0).actualSize({200, 200}), QSize(200, 200)); // drawn in this size
        pick(icons(), "flat");
        // Nothing has been applied here: picking alone stores the theme and makes it Qt's current
        // one.
        QCOMPARE(settings().get("IconTheme"), "flat");
        QCOMPARE(QIcon::themeName(), "flat");
        // A change that does not come from the page must show up in its box too.
        settings().set("IconTheme", "iOS");
        QCOMPARE(icons()->currentText(), "iOS");
    }

    void changesTheCatAtOnce()
    {
        open();
        const QImage before = catPreview().picture;
        const QSignalSpy changed(&m_launcher->m_services, &AppServices::currentCatChanged);
        // The second round picks the cat that is already current, and the signal must be sent
        // again, hence 2 signals below.
        for (const char* cat : {"wuffet", "wuffet"})
            pick(cats(), cat);
        QCOMPARE(settings().get("BackgroundCat"), "wuffet");
        QCOMPARE(changed.size(), 2);
        QCOMPARE(changed.last(), QVariantList{cats()->findData("wuffet")});
        QVERIFY(!before.isNull() && catPreview().picture != before);
        // Resetting brings the default cat back, and the open page must follow.
        settings().reset("BackgroundCat");
        QCOMPARE(cats()->currentData(), "pumbrel");
    }

    void keepsWhatIsGone()
    {
        settings().set("IconTheme", "mine");
        settings().set("BackgroundCat", "mycat");
        open();
        // Neither id is known, so both boxes show their first entry. That entry is only a
        // stand-by: apply() must not write it over the stored ids.
        QCOMPARE(icons()->currentIndex(), 0);
        QCOMPARE(cats()->currentIndex(), 0);
        m_page->apply();
        QCOMPARE(settings().get("IconTheme"), "mine");
        QCOMPARE(settings().get("BackgroundCat"), "mycat");

        // Once the files exist, reloading finds the stored ids again. The theme is named by its
        // index file, the cat by its file name without the suffix.
        FS::write("iconthemes/mine/index.theme", "[Icon Theme]\nName=Mine\n");
        FS::write("catpacks/mycat.png", "");
        control<QPushButton>("reloadThemesButton")->click();
        QCOMPARE(icons()->currentText(), "Mine");
        QCOMPARE(cats()->currentText(), "mycat");

        QVERIFY(QDir("iconthemes/mine").removeRecursively());
        control<QPushButton>("reloadThemesButton")->click();
        // The stored theme is gone again and the box shows another one. Picking that shown entry
        // is a real choice, so now it does replace "mine".
        pick(icons(), icons()->currentData().toString());
        QCOMPARE(settings().get("IconTheme"), "OSX");
    }

    void previewsTheConsole()
    {
        m_launcher->m_themes.applyAppearance(true);
        open();
        const QTextDocument* const console = control<QTextEdit>("consolePreview")->document();
        const auto formatOfLine = [console](int line) {
            // Lines count from 0, and the format of the first piece of text stands for the whole
            // line.
            return console->findBlockByNumber(line).begin().fragment().charFormat();
        };
        auto* fonts = control<QFontComboBox>("consoleFont");
        // Moves to another font and wraps at the end: with 5 fonts, index 4 leads to (4 + 1) % 5 =
        // 0.
        fonts->setCurrentIndex((fonts->currentIndex() + 1) % fonts->count());
        control<QSpinBox>("fontSizeBox")->setValue(16);
        QCOMPARE(console->findBlockByNumber(3).text(), "[INFO] A harmless message...");
        QCOMPARE(console->findBlockByNumber(6).text(), "[FATAL] A terrifying fatal error!");
        QCOMPARE(formatOfLine(6).background().color(), Qt::black);
        QCOMPARE(formatOfLine(6).fontPointSize(), 16);
        QCOMPARE(formatOfLine(6).fontFamilies(), QStringList(fonts->currentText()));
        m_page->apply();
        QCOMPARE(settings().get("ConsoleFont"), fonts->currentText());

        // The date is passed in, so the Halloween text can be checked on any day.
        QCOMPARE(AppearanceWidget::errorLine({2024, 10, 31}), "[ERROR] OOoooOOOoooo! A spooky error!");
        QCOMPARE(AppearanceWidget::errorLine({2024, 10, 30}), "[ERROR] A spooky error!");
    }

    void asksForIconsAtTheFirstStart()
    {
        ThemeWizardPage page;
        page.show();
        QStringList offered;
        // Only widgets whose names match are listed, in the order of the widget tree. The page has
        // to be shown first, since isVisible() is false for children of a hidden window.
        for (const auto* control : page.findChildren<QWidget*>(QRegularExpression("Box$|Folder$|Preview$|^icon10$"))) {
            if (control->isVisible())
                offered += control->objectName();
        }
        QCOMPARE(offered.join(' '), "themingBox iconsComboBox iconsFolder previewBox icon10");

        const MarkingTranslator translator;
        // The translator comes after the page, so the button must renew its text while it is open.
        // The retry keeps events running until that has happened.
        QTRY_COMPARE(page.findChild<QPushButton*>("iconsFolder")->text(), "~Open Folder");
        QCOMPARE(page.title(), "Appearance");
    }
};

QTEST_MAIN(tst_AppearancePage)
#include "tst_AppearancePage.moc"
