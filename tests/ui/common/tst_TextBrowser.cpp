// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/TextBrowser.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "net/HttpMetaCache.h"
#include "ui/common/VariableSizedImageObject.h"

#include <QAbstractTextDocumentLayout>
#include <QDesktopServices>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTest>
#include <QTextBlock>
#include <QTextTable>

// Shows HTML in a TextBrowser and checks the resulting document: the sizes of its images, its
// plain text, its tables and its links. Images come from a local HTTP server that a test first
// tells what to answer, and pass through a cache. They arrive some time after the text is set, so
// the tests wait for the expected sizes. Texts that would be too costly to lay out are expected to
// lose their lists or tables but keep their words. The server, the cache and the browser are made
// anew for each test and each row of data.
class tst_TextBrowser : public QObject
{
    Q_OBJECT

public slots:
    // Receives the links that the browser leaves to the desktop. QDesktopServices calls it by
    // name, so it must remain a slot.
    void takeUrl(const QUrl& url) { m_opened.append(url); }

private slots:
    void init();

    void sizes_data();
    void sizes();
    void fitsIntoTheTextAround();
    void keepsLinks();
    void loadsOnce();
    void loadsInTables();
    void newTextWhileLoading();
    void inLongText();
    void failure();
    void showsDrawings();
    void keepsWhatTheScreenShows();
    void keepsToItsMemory();
    void readsNoFiles();
    void opensLinks();
    void goesWhileALinkIsTaken();
    void flattensDeepTexts();
    void flattensLargeTables_data();
    void flattensLargeTables();
    void breaksLongWords();
    void showsSignsThatBeginNoTag();
    void strikesOut();

private:
    QString address(const QByteArray& path) const { return m_server->url(path).toString(); }
    void show(const QString& html);
    /// The sizes of the images in the text; 0 x 1 while an image is loading.
    QList<QSizeF> imageSizes();

    QList<QUrl> m_opened;
    TestServices m_app;
    // Stays for the whole run; just the cache object that uses it is replaced between the tests.
    QTemporaryDir m_folder;
    std::unique_ptr<HttpMetaCache> m_cache;
    std::unique_ptr<HttpServer> m_server;
    // Declared last and therefore destroyed first, while the cache and the server are still there.
    std::unique_ptr<TextBrowser> m_page;
};

void tst_TextBrowser::init()
{
    m_cache = std::make_unique<HttpMetaCache>();
    m_cache->addBase("Packs", m_folder.path());
    // The services hold a plain pointer, which has to be set again whenever the cache is replaced.
    m_app.m_metacache = m_cache.get();
    m_server = std::make_unique<HttpServer>();
    m_page = std::make_unique<TextBrowser>();
    // The name must be one that was added to the cache above.
    m_page->setMetaEntry("Packs");
    m_page->resize(600, 400);
    m_page->show();
}

// Used by the tests that wait for images or click on links. Those that just read the text back set
// it directly.
void tst_TextBrowser::show(const QString& html)
{
    m_page->setHtml(html);
    m_page->flush();
}

// Asks the same handler that the layout uses, so these are the sizes for which the text makes
// room, not those of the files. The walk goes through the blocks of the document in order,
// including those in table cells.
QList<QSizeF> tst_TextBrowser::imageSizes()
{
    QList<QSizeF> sizes;
    const auto* const layout = m_page->document()->documentLayout();
    auto* const handler = layout->handlerForObject(QTextFormat::ImageObject);
    for (auto block = m_page->document()->begin(); block.isValid(); block = block.next()) {
        for (auto fragment = block.begin(); !fragment.atEnd(); ++fragment) {
            const auto format = fragment.fragment().charFormat();
            if (format.objectType() == QTextFormat::ImageObject)
                sizes += handler->intrinsicSize(m_page->document(), fragment.fragment().position(), format);
        }
    }
    return sizes;
}

void tst_TextBrowser::sizes_data()
{
    QTest::addColumn<QString>("attributes");
    QTest::addColumn<QSize>("image");
    QTest::addColumn<QSizeF>("shown");

    QTest::newRow("its own") << "" << QSize(400, 300) << QSizeF(400, 300);
    // The missing side follows the shape of the picture: 200 * 300 / 400 = 150.
    QTest::newRow("by width") << "width=200" << QSize(400, 300) << QSizeF(200, 150);
    QTest::newRow("by height") << "height=150" << QSize(400, 300) << QSizeF(200, 150);
    QTest::newRow("by both") << "width=100 height=200" << QSize(400, 300) << QSizeF(100, 200);
    QTest::newRow("too wide") << "" << QSize(1000, 500) << QSizeF(500, 250);
    QTest::newRow("with units") << "width='100px' height=\"200px\"" << QSize(400, 300) << QSizeF(100, 200);
    // The percentage of the height has no effect. The width is 20% of 500, which is 100, and the
    // height follows as 75.
    QTest::newRow("a part of the text's width")
        << "alt='' height='50%' width='20%'" << QSize(400, 300) << QSizeF(100, 75);
    // The width is cut to the 500 that the text has, and the height becomes 500 * 300 / 400 = 375.
    QTest::newRow("beyond all measure") << "width=2000000000" << QSize(400, 300) << QSizeF(500, 375);
}

void tst_TextBrowser::sizes()
{
    QFETCH(QString, attributes);
    QFETCH(QSize, image);
    QFETCH(QSizeF, shown);

    m_server->on("/a.png", Answer(testPicture(image.width(), image.height())));
    const int frame = m_page->width() - m_page->viewport()->width();
    // Leaves exactly 500 for the text, which the sizes in the table count on: the margin of the
    // document is taken on both sides, and the frame is what the widget has beyond its viewport.
    m_page->resize(500 + 2 * int(m_page->document()->documentMargin()) + frame, 400);
    show(QString("<img src='%1' %2>").arg(address("/a.png"), attributes));
    QTRY_COMPARE(imageSizes(), QList{shown});
}

void tst_TextBrowser::fitsIntoTheTextAround()
{
    m_server->on("/a.png", Answer(testPicture(1000, 100)));
    show(QString("<ul><li><img src='%1'></li></ul><blockquote><img src='%1'></blockquote>"
                 "<table><tr><td><img src='%1'></td><td><img src='%1'></td></tr></table>"
                 "<blockquote><table border=1><tr><td><img src='%1'></td></tr></table></blockquote>")
             .arg(address("/a.png")));
    const auto areShown = [this] {
        // While an image is loading its width is 0, so a width above 200 shows that it has
        // arrived. Two images share one row of the table, so each gets less than half of the 600
        // pixels.
        const QList<QSizeF> sizes = imageSizes();
        return std::all_of(sizes.begin(), sizes.end(), [](const QSizeF& size) { return size.width() > 200; });
    };
    QTRY_VERIFY(areShown());
    QTRY_VERIFY(m_page->document()->size().height() > 100); // the text has its new layout
    QCOMPARE(m_page->horizontalScrollBar()->maximum(), 0);
}

void tst_TextBrowser::keepsLinks()
{
    m_server->on("/a.png", Answer(testPicture(40, 30)));
    show(QString("text <a href='https://example.org'><img src='%1'></a>").arg(address("/a.png")));
    QTRY_COMPARE(imageSizes(), QList{QSizeF(40, 30)});

    QTextCursor behind(m_page->document());
    behind.movePosition(QTextCursor::End);
    // The format at a cursor is that of the character before it, which here is the image. It must
    // still carry the link after the image has been loaded.
    QCOMPARE(behind.charFormat().anchorHref(), "https://example.org");
}

void tst_TextBrowser::loadsOnce()
{
    m_server->on("/a.png", Answer(testPicture(40, 150)).with("Cache-Control", "max-age=1000"));
    // The last image has no address. It must not lead to a request, and its size is left out of
    // the comparison.
    show(QString("<img src='%1'><p>text</p><img src='%1'><img>").arg(address("/a.png")));
    QTRY_COMPARE(imageSizes().mid(0, 2), QList({QSizeF(40, 150), QSizeF(40, 150)}));
    QTRY_VERIFY(m_page->document()->size().height() > 300); // there is room for each image
    QCOMPARE(m_server->hits("/a.png"), 1);
}

void tst_TextBrowser::loadsInTables()
{
    m_server->on("/a.png", Answer(testPicture(40, 30)));
    show(QString("<table><tr><td style='padding: 0'><img src='%1'></td></tr></table>").arg(address("/a.png")));
    QTRY_COMPARE(imageSizes(), QList{QSizeF(40, 30)});
}

void tst_TextBrowser::newTextWhileLoading()
{
    // The two answers differ in size, which tells whose picture is shown in the end.
    m_server->answers("/a.png", {Answer(testPicture(400, 300)), Answer(testPicture(40, 30))});
    const QString image = QString("<img src='%1'>").arg(address("/a.png"));
    show(image);
    while (m_server->hits("/a.png") == 0) // the text must change between the request and the answer
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);

    // The words in front move the image to another position. The answer to the first request must
    // not be put at the old one, where there is now a letter, nor be used for the new text.
    show("longer text " + image);
    QTRY_COMPARE(imageSizes(), QList{QSizeF(40, 30)});
    QCOMPARE(m_page->toPlainText(), QString("longer text ") + QChar::ObjectReplacementCharacter);
}

void tst_TextBrowser::inLongText()
{
    m_server->on("/a.png", Answer(testPicture(40, 30)).with("Cache-Control", "max-age=1000"));
    const QString image = QString("<img src='%1'>").arg(address("/a.png"));
    // Brings the image into the cache, from which the long text then takes it.
    show(image);
    QTRY_COMPARE(imageSizes(), QList{QSizeF(40, 30)});

    // A cached image is ready before the end of the text has been laid out.
    const QString paragraph = "<p>" + QString("text ").repeated(300) + "</p>";
    show(paragraph.repeated(60));
    const double height = m_page->document()->size().height();
    // Again 60 paragraphs in all, so that a greater height can only come from the image.
    show(paragraph + image + paragraph.repeated(59));
    QTRY_COMPARE(imageSizes(), QList{QSizeF(40, 30)});
    QTRY_VERIFY(m_page->document()->size().height() > height);
}

void tst_TextBrowser::failure()
{
    show(QString("before <img src='%1'> after").arg(address("/none.png")));
    QTRY_COMPARE(m_server->hits("/none.png"), 1);
    // The loader carries this name and is gone once the request has failed. Painting the page
    // again afterwards must not start another request.
    QTRY_VERIFY(m_page->findChildren<QObject*>("Load Image: none.png").isEmpty());
    m_page->viewport()->repaint();
    QCOMPARE(m_server->hits("/none.png"), 1);
    QCOMPARE(imageSizes(), QList{QSizeF(0, 1)});
}

/// Most badges are SVG files.
void tst_TextBrowser::showsDrawings()
{
    const TemporaryData data;
    FS::write("secret.png", testPicture(40, 30));
    const QByteArray badge = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:x='http://www.w3.org/1999/xlink' "
                             "width='90' height='20'><rect width='90' height='20' fill='#00f'/>%1</svg>";
    const QByteArray file = "<image x:href='" + data.path("secret.png").toUtf8() + "' width='9' height='9'/>";
    m_server->on("/badge.svg", Answer(QByteArray(badge).replace("%1", "")));
    // The same drawing with a reference to a local file in it. The file exists, so the size of 0 x
    // 1 below shows that the drawing is turned down for the reference and not for a missing
    // picture.
    m_server->on("/spy.svg", Answer(QByteArray(badge).replace("%1", file)));
    show(QString("<img src='%1'><img src='%2'>").arg(address("/badge.svg"), address("/spy.svg")));
    QTRY_COMPARE(imageSizes(), QList({QSizeF(90, 20), QSizeF(0, 1)}));
    // This point lies within the first badge, which is filled with blue.
    QTRY_COMPARE(m_page->grab().toImage().pixelColor(20, 20), QColor(Qt::blue));
}

void tst_TextBrowser::keepsWhatTheScreenShows()
{
    m_server->on("/a.png", Answer(testPicture(2000, 1000)));
    const auto* images = m_page->findChild<VariableSizedImageObject*>();
    const auto isOfShownSize = [&] {
        // A shown pixel takes four bytes. The picture would need 8,000,000 bytes at its full size
        // of 2000 x 1000, but well under 1,000,000 at the width of the browser. A difference of 2%
        // is allowed for rounding.
        const double shown = imageSizes()[0].width() * imageSizes()[0].height() * 4;
        return std::abs(images->memory() - shown) < shown / 50;
    };
    show(QString("<img src='%1'>").arg(address("/a.png")));
    QTRY_VERIFY(images->memory() > 0);
    QTRY_VERIFY(isOfShownSize());
    const qint64 before = images->memory();
    m_page->resize(900, 400);
    // Going from 600 to 900 pixels makes the area about 2.25 times as large. The memory has to
    // follow, so the picture is not just stretched from the smaller one.
    QTRY_VERIFY(images->memory() > 2 * before);
    QTRY_VERIFY(isOfShownSize());
    show("text");
    // There is no waiting here: the memory must be free as soon as the new text is set.
    QCOMPARE(images->memory(), 0);
}

void tst_TextBrowser::keepsToItsMemory()
{
    // The limit is shared by all objects of the class, so it is put back at the end of the test. A
    // picture of 100 x 100 takes 40,000 bytes: two fit below the limit, three do not.
    const QScopedValueRollback<qint64> limit(VariableSizedImageObject::s_maxMemory, 100'000);
    QString html;
    for (const char* name : {"/a.png", "/b.png", "/c.png", "/d.png"}) {
        m_server->on(name, Answer(testPicture(100, 100)));
        html += QString("<img src='%1'>").arg(address(name));
    }
    show(html);
    QTRY_COMPARE(imageSizes(), QList<QSizeF>(4, {100, 100}));
    // The images stand next to each other without other text, so the number of an image is also
    // its position in the document. The point checked is the middle of the picture.
    const auto isShown = [&](int image) {
        QTextCursor place(m_page->document());
        place.setPosition(image);
        const QPoint middle = m_page->cursorRect(place).topLeft() + QPoint(50, 50);
        return m_page->viewport()->grab().toImage().pixelColor(middle) == Qt::red;
    };
    // All four are visible at once although they do not fit into the memory together, so those
    // that were dropped have to come back when they are painted.
    for (int image = 0; image < 4; ++image)
        QTRY_VERIFY(isShown(image));
    QVERIFY(m_page->findChild<VariableSizedImageObject*>()->memory() < 100'000);
}

void tst_TextBrowser::readsNoFiles()
{
    const TemporaryData data;
    FS::write("a.png", testPicture(40, 30));
    FS::write("a.css", "* { color: #ff0000 }");
    // Has another size than the local file of the same name, so that the two can't be mistaken for
    // each other.
    m_server->on("/a.png", Answer(testPicture(20, 10)));
    const QString folder = QUrl::fromLocalFile(data.path()).toString();
    // Refers to existing files by their full address and by a bare name. Neither picture may be
    // loaded, and the style sheet must not turn the text red; the picture from the server shows
    // that loading works as such.
    const QString html = QString("<html><head><link rel='stylesheet' type='text/css' href='%1/a.css'></head>"
                                 "<body><img src='%1/a.png'><img src='a.png'><img src='%2'>text</body></html>")
                             .arg(folder, address("/a.png"));
    show(html);
    QTRY_COMPARE(imageSizes(), QList({QSizeF(0, 1), QSizeF(0, 1), QSizeF(20, 10)}));
    TextEditor editor;
    editor.setText(html);
    for (QTextEdit* view : std::initializer_list<QTextEdit*>{m_page.get(), &editor})
        QVERIFY(QTextCursor(view->document()).charFormat().foreground().color() != QColor(Qt::red));
}

void tst_TextBrowser::opensLinks()
{
    QList<QUrl> taken;
    // File links are caught too, so that opening one would show up in m_opened instead of starting
    // a program.
    for (const char* scheme : {"https", "file"})
        QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
    m_page->setLinkHandler([&taken](const QUrl& link) {
        taken.append(link);
        // True means that the handler has dealt with the link, and the browser then does nothing
        // more with it.
        return link.host() == "mods.example";
    });
    show("<a href='https://mods.example/a'>a</a><a href='https://example.org'>b</a><a href='file:///bin/sh'>c</a>"
         "<a href='#end'>d</a>" +
         QString("<p>text</p>").repeated(100) + "<a name='end'>e</a>");
    // The four links are one letter each, at the positions 0 to 3. The click goes two pixels to
    // the right of the cursor, onto the letter.
    for (QTextCursor link(m_page->document()); link.position() < 4; link.movePosition(QTextCursor::NextCharacter))
        QTest::mouseClick(m_page->viewport(), Qt::LeftButton, {}, m_page->cursorRect(link).center() + QPoint(2, 0));
    // The handler is asked about all four. After that, the first is done with, the second goes to
    // the desktop, the file is not opened and the last one scrolls to its target.
    QTRY_COMPARE(taken.size(), 4);
    QCOMPARE(m_opened, QList{QUrl("https://example.org")});
    QVERIFY(m_page->toPlainText().startsWith("abcd")); // links do not replace the text
    QVERIFY(m_page->verticalScrollBar()->value() > 0);
    for (const char* scheme : {"https", "file"})
        QDesktopServices::unsetUrlHandler(scheme);
}

void tst_TextBrowser::goesWhileALinkIsTaken()
{
    // The handler destroys the browser that is calling it, so the browser must not use its own
    // members once the handler has returned.
    m_page->setLinkHandler([this](const QUrl&) {
        m_page.reset();
        return true;
    });
    show("<a href='https://mods.example/a'>a</a>");
    const QPoint link = m_page->cursorRect(QTextCursor(m_page->document())).center() + QPoint(2, 0);
    QTest::mouseClick(m_page->viewport(), Qt::LeftButton, {}, link);
    QTRY_VERIFY(!m_page);
}

/// Laying out deeply nested tables would take days.
void tst_TextBrowser::flattensDeepTexts()
{
    m_page->setText(QString("<table><tr><td>").repeated(3) + "<b>text</b>");
    QVERIFY(m_page->toHtml().contains("<table"));
    m_page->setText(QString("<table><tr><td>").repeated(60) + "<b>text</b>");
    QCOMPARE(m_page->toPlainText().trimmed(), "text");

    // What counts is the depth and not the number: 1000 lists one after the other remain lists.
    // The line break has no end tag and must not be counted as a level either.
    m_page->setText(QString("<ul><li>a<br></li></ul>").repeated(1000));
    QVERIFY(m_page->toHtml().contains("<ul"));
    // Here the lists are inside of each other. They are given up, while the entity is still
    // decoded and the tags leave no trace in the text.
    m_page->setText(QString("<ul><li>").repeated(1000) + "text &amp; <b>more</b>");
    QVERIFY(!m_page->toHtml().contains("<ul"));
    QCOMPARE(m_page->toPlainText(), "text & more");
}

void tst_TextBrowser::flattensLargeTables_data()
{
    QTest::addColumn<QString>("html");
    QTest::addColumn<int>("cells");
    // Puts "text" in front so that the start of the plain text can be checked. The default of 0
    // cells means that no table may be left.
    const auto row = [](const char* title, const QString& html, int cells = 0) {
        QTest::newRow(title) << "text" + html << cells;
    };
    const auto times = [](int count, const char* html) { return QString(html).repeated(count); };

    row("long", "<table>" + times(400, "<tr><td>a</td><td>b</td><td>c</td></tr>"), 1200);
    // Each table has three rows and two columns, with the tall cell counted in both of its rows:
    // 100 * 6 = 600.
    row("many", times(100, "<table><tr><td>a<td>b<tr><td rowspan=2>c<td>d<tr><td>e</table>"), 600);
    // Just the outer table with its single cell is counted, as the inner one is not a direct child
    // of the root frame.
    row("inside of another", "<table><tr><td><table>" + times(200, "<tr><td>a<td>b<td>c"), 1);

    // Together these cells would span 200 * 20000 = 4,000,000 columns.
    row("wide cells", times(200, "<td colspan=20000>"));
    // The same cells once more, with letters and a digit given as character references and a >
    // inside a quoted value. A plain search for the tag or the attribute would miss them.
    row("wide cells, spelled oddly", times(200, "<t&#100; a='>' COLSP&#x61;N = \" +&#50;0000\">"));
    row("wide cells after broken Unicode", QChar(0xd800) + times(200, "<td colspan=20000>"));
    // The longest row sets the width for the others, so 250 short tags of each kind make a grid of
    // 250 * 250 = 62,500 cells.
    row("one long row", "<table>" + times(250, "<tr>") + times(250, "<td>"));
    row("inside of many others", times(9, "<td></tr>") + times(100, "<td>a"));
    // Each cell reaches into the rows below and pushes their own cells to the right, so the last
    // row ends up with 250 columns.
    row("cells that reach far down", times(250, "<tr><td rowspan=250>"));
}

/// One line of HTML can describe a table that takes minutes and all memory to lay out.
void tst_TextBrowser::flattensLargeTables()
{
    QFETCH(QString, html);
    QFETCH(int, cells);

    m_page->setHtml(html);
    QVERIFY(m_page->toPlainText().startsWith("text"));
    int shown = 0;
    for (const QTextFrame* frame : m_page->document()->rootFrame()->childFrames()) {
        if (const auto* table = qobject_cast<const QTextTable*>(frame))
            shown += table->rows() * table->columns();
    }
    QCOMPARE(shown, cells);
}

/// Qt would search such a long word for a line break for minutes.
void tst_TextBrowser::breaksLongWords()
{
    const QString word = QString("word").repeated(300000);
    // The short word goes the same way as the long one of 1,200,000 letters, both with a tag and
    // without, as setText treats rich and plain text differently.
    for (const QString& text : {word, QString("word")}) {
        for (const QString& html : {"<b>" + text + "</b>", text}) {
            m_page->setText(html);
            // The words must read back unchanged, without characters that were put in to break
            // them. A plain QVERIFY keeps the long text out of the messages.
            QVERIFY(m_page->toPlainText() == text);
        }
    }
}

void tst_TextBrowser::showsSignsThatBeginNoTag()
{
    // A < before a digit or a space is part of the text, while the comment disappears together
    // with the sign inside it.
    m_page->setHtml("Made with <3 for < 100 <b>people</b><!-- <3 --><br/>");
    QCOMPARE(m_page->toPlainText().trimmed(), "Made with <3 for < 100 people");
}

void tst_TextBrowser::strikesOut()
{
    m_page->setHtml("<del>a</del>");
    QVERIFY(QTextCursor(m_page->document()).charFormat().fontStrikeOut());
}

QTEST_MAIN(tst_TextBrowser)
#include "tst_TextBrowser.moc"
