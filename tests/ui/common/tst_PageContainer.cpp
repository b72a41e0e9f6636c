// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/PageContainer.h"

#include "TestPage.h"
#include "ui/common/BasePageProvider.h"

#include <QDesktopServices>
#include <QLabel>
#include <QListView>
#include <QTest>

namespace {

/// The pages "a" to "d". Those in `hidden` are not shown in the list.
class FourPages : public BasePageProvider
{
public:
    // Keeps a reference to the list of events and hands it on to the pages, so the list must
    // outlive both. The ids in hidden are written as one string: "ac" hides a and c, and an empty
    // string hides no page.
    explicit FourPages(QStringList& events, const QString& hidden = {}) : m_events(events), m_hidden(hidden) {}

    QList<BasePage*> getPages() override
    {
        QList<BasePage*> pages;
        for (const QString id : {"a", "b", "c", "d"}) {
            auto* page = new TestPage(id, m_events);
            page->m_listed = !m_hidden.contains(id);
            pages.append(page);
        }
        return pages;
    }
    QString dialogTitle() override { return "Four"; }

private:
    QStringList& m_events;
    QString m_hidden;
};

// Agrees to a request to close, so that its answer differs from the false that a container without
// a parent gives.
class ClosingWindow : public PageContainer
{
public:
    using PageContainer::PageContainer;
    bool requestClose() override { return true; }
};

// The cast is not checked. It holds because FourPages creates nothing but TestPage objects; the id
// must be one of theirs.
TestPage& pageOf(PageContainer& container, const QString& id)
{
    return *static_cast<TestPage*>(container.getPage(id));
}

} // namespace

// Builds containers over four pages that write what happens to them into m_events, and compares
// this log with the expected steps. Changes of the selection can be written into the same log, so
// that one comparison covers both the steps and their order. The log is shared by the tests and
// emptied before each of them.
class tst_PageContainer : public QObject
{
    Q_OBJECT

    QStringList m_events;
    QList<QUrl> m_opened;

    // Call this after the container is built: it drops the entries made so far, such as "open b",
    // and then logs changes as "b->c". A missing page leaves its side of the arrow empty.
    void followChanges(PageContainer& container)
    {
        m_events.clear();
        connect(&container, &PageContainer::selectedPageChanged, this, [this](BasePage* previous, BasePage* selected) {
            m_events.append((previous ? previous->id() : "") + "->" + (selected ? selected->id() : ""));
        });
    }

    // Takes the label that findChild comes upon first, so this relies on that label being the
    // header.
    static QString header(const PageContainer& container) { return container.findChild<QLabel*>()->text(); }

public slots:
    // Must remain a slot with this name, because QDesktopServices calls the handler by its name.
    void takeUrl(const QUrl& url) { m_opened << url; }

private slots:
    void initTestCase() { QDesktopServices::setUrlHandler("https", this, "takeUrl"); }
    void init() { m_events.clear(); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("https"); }

    void makesNewPagesForEachWindow()
    {
        FourPages provider(m_events);
        const QList<BasePage*> first = provider.getPages();
        const QList<BasePage*> second = provider.getPages();
        QCOMPARE(first.size(), 4);
        QCOMPARE(first.last()->id(), "d");
        QVERIFY(!second.contains(first.first()));
        // No container has taken over these pages, so the test has to delete both sets itself.
        qDeleteAll(first + second);
    }

    void opensOnePageAtATime()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "b");
        QCOMPARE(m_events, QStringList({"open b"}));

        container.show();
        followChanges(container);
        QVERIFY(container.selectPage("c"));
        // The signal comes before the old page closes, and the old page closes before the new one
        // opens.
        QCOMPARE(m_events, QStringList({"b->c", "close b", "open c"}));
        QCOMPARE(container.selectedPage(), container.getPage("c"));
        QCOMPARE(header(container), "Page c");
        for (const BasePage* page : container.getPages()) {
            QCOMPARE(page->isOpen, page->id() == "c");
            QCOMPARE(dynamic_cast<const QWidget*>(page)->isVisible(), page->id() == "c");
        }

        // The key goes to whichever widget has the focus within the container, so this also checks
        // that the list can be used by keyboard right after a page was selected.
        QTest::keyClick(container.focusWidget(), Qt::Key_Down);
        QCOMPARE(container.selectedPage()->id(), "d");

        auto* const list = container.findChild<QListView*>();
        container.resize(400, 400);
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, {5, 350}); // below the titles
        QVERIFY(list->selectionModel()->isSelected(list->currentIndex()));
    }

    void fallsBackToTheFirstListedPage_data()
    {
        QTest::addColumn<QString>("hidden");
        QTest::addColumn<QString>("asked");
        QTest::addColumn<QString>("selected");
        QTest::newRow("listed") << "a"
                                << "c"
                                << "c";
        QTest::newRow("none asked for") << ""
                                        << ""
                                        << "a";
        // Ids are compared with regard to case: "C" is not "c". As a is hidden, the first listed
        // page is b.
        QTest::newRow("unknown") << "a"
                                 << "C"
                                 << "b";
        QTest::newRow("hidden") << "ac"
                                << "c"
                                << "b";
        QTest::newRow("all hidden") << "abcd"
                                    << "c"
                                    << "";
    }

    void fallsBackToTheFirstListedPage()
    {
        QFETCH(QString, hidden);
        QFETCH(QString, asked);
        QFETCH(QString, selected);
        FourPages provider(m_events, hidden);
        PageContainer container(&provider, asked);
        QCOMPARE(container.selectedPage(), container.getPage(selected));
        QCOMPARE(header(container), selected.isEmpty() ? "" : "Page " + selected);
        // Asking for a page that can't be shown still succeeds if another one takes its place: for
        // "C" the answer is true with b selected. It is false when no page is listed.
        QCOMPARE(container.selectPage(asked), !selected.isEmpty());
    }

    // Hiding b changes nothing, as c is selected. Hiding c then moves the selection to a, the
    // first listed page, and the next key press goes from a straight to d, past the two hidden
    // pages.
    void leavesAPageThatIsNoLongerListed()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "c");
        followChanges(container);

        pageOf(container, "b").m_listed = false;
        container.refreshContainer();
        QCOMPARE(m_events, QStringList());

        pageOf(container, "c").m_listed = false;
        container.refreshContainer();
        QCOMPARE(m_events, QStringList({"c->a", "close c", "open a"}));
        QTest::keyClick(container.focusWidget(), Qt::Key_Down);
        QCOMPARE(container.selectedPage()->id(), "d");
    }

    void showsWhatThePageAddsToItsTitle()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "b");
        pageOf(container, "b").headerInfoHandler("b", " (2 installed)");
        // Page a is not selected, so what it reports last must not replace the header of b.
        pageOf(container, "a").headerInfoHandler("a", " (1 installed)");
        QCOMPARE(header(container), "Page b (2 installed)");
    }

    void followsTheLanguage()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "b");
        container.resize(800, 400);
        container.show();
        QCoreApplication::processEvents(); // computes the layout of the list
        const auto* list = container.findChild<QListView*>();
        const int width = list->width();
        m_events.clear();

        // The titles change before the event is sent, because the container is to read them again
        // in response to it. The title of c is the longest, so the list has to grow with it.
        pageOf(container, "b").m_title = "Une page";
        pageOf(container, "c").m_title = "Une page dont le nom est beaucoup plus long";
        QEvent change(QEvent::LanguageChange);
        QCoreApplication::sendEvent(&container, &change);
        QCOMPARE(m_events, QStringList({"retranslate a", "retranslate b", "retranslate c", "retranslate d"}));
        QCOMPARE(header(container), "Une page");
        QTRY_VERIFY(list->width() > width);
    }

    void closesWhenAllPagesAgree()
    {
        // Page a is hidden, yet the log below shows that it is asked to apply its changes like the
        // others.
        FourPages provider(m_events, "a");
        PageContainer container(&provider, "c");
        m_events.clear();

        pageOf(container, "b").m_agrees = false;
        QVERIFY(!container.saveAll());
        QVERIFY(!container.prepareToClose());
        // The refusal of b ends the round, so c and d are not asked. The two entries for a and b
        // come from saveAll and prepareToClose, one round each.
        QCOMPARE(m_events, QStringList({"apply a", "apply b", "apply a", "apply b"}));
        QVERIFY(container.selectedPage()->isOpen);

        m_events.clear();
        pageOf(container, "b").m_agrees = true;
        QVERIFY(container.prepareToClose());
        QCOMPARE(m_events, QStringList({"apply a", "apply b", "apply c", "apply d", "close c"}));
        // Closing the page does not deselect it: c remains the selected page although it is no
        // longer open.
        QCOMPARE(container.selectedPage()->id(), "c");
        QVERIFY(!container.selectedPage()->isOpen);
    }

    void passesRequestsToCloseOn()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "");
        QVERIFY(!container.requestClose());
        ClosingWindow window(&provider, "");
        container.setParentContainer(&window);
        QVERIFY(container.requestClose());
    }

    void opensTheHelpOfThePage()
    {
        FourPages provider(m_events);
        PageContainer container(&provider, "a");
        container.help();
        // Without a help page the request opens nothing.
        QCOMPARE(m_opened, QList<QUrl>());
        pageOf(container, "a").m_helpPage = "Page-A";
        container.help();
        QCOMPARE(m_opened, QList<QUrl>({QUrl("https://help.example.org/Page-A")}));
    }
};

QTEST_MAIN(tst_PageContainer)
#include "tst_PageContainer.moc"
