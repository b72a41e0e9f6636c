// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InfoFrame.h"

#include "appearance/PixmapCache.h"
#include "core/Rainbow.h"
#include "kit/TestPack.h"
#include "kit/Widgets.h"
#include "resources/Mod.h"
#include "resources/ResourcePack.h"
#include "resources/TexturePack.h"
#include "ui/common/Dialog.h"
#include "ui/common/TextBrowser.h"

#include <QDesktopServices>
#include <QLabel>
#include <QTest>
#include <QTextDocument>

// One InfoFrame serves nearly all tests, which give it texts, mods and packs and read its labels
// back by object name. shown() turns a label's HTML into the text a user would see, while checks
// of the markup itself use the label's text(). init() empties the frame and the list of opened
// links before each test. Links with "https" or "file" that go through QDesktopServices end up in
// takeUrl() instead of starting a program.
class tst_InfoFrame : public QObject
{
    Q_OBJECT

    PixmapCache m_pictures;
    InfoFrame m_frame;
    QList<QUrl> m_opened;
    QTemporaryDir m_folder;

    QLabel* label(const char* name) const { return m_frame.findChild<QLabel*>(name); }
    /// The visible text; empty if the label is hidden.
    QString shown(const char* name) const
    {
        // isHidden() tells whether the label itself was hidden, whatever the state of the frame
        // around it. isVisible() would also be false when only the frame is not on screen.
        if (label(name)->isHidden())
            return {};
        QTextDocument text;
        text.setHtml(label(name)->text());
        return text.toPlainText();
    }
    QFileInfo file(const QString& name) const { return makePack(m_folder.filePath(name), {{"file", "x"}}); }

public slots:
    // QDesktopServices calls this by its name, so it has to be a slot. It is public because Qt
    // Test runs private slots as tests.
    void takeUrl(const QUrl& url) { m_opened.append(url); }

private slots:
    void initTestCase()
    {
        QDesktopServices::setUrlHandler("https", this, "takeUrl");
        QDesktopServices::setUrlHandler("file", this, "takeUrl");
    }
    void init()
    {
        m_frame.clear();
        m_opened.clear();
    }

    void colorCodes_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("html");
        // "§r" closes whatever is open, innermost first, so the bold tag ends before the span.
        QTest::newRow("reset") << "§aGreen §lBold§r plain"
                               << "<html><span style=\"color: #55FF55;\">Green <b>Bold</b></span> plain</html>";
        // Codes still open at the end of the text are closed there, again innermost first.
        QTest::newRow("left open") << "§c§lRed"
                                   << "<html><span style=\"color: #FF5555;\"><b>Red</b></span></html>";
        // "§k", the upper-case "§A" and a "§" at the very end are not treated as codes and stay as
        // written.
        QTest::newRow("no codes") << "50§kx§Ax§"
                                  << "<html>50§kx§Ax§</html>";
        // A line break becomes a tag, but "<" is not escaped: callers with plain text must escape
        // it before the call.
        QTest::newRow("other markup") << "a\nb<c"
                                      << "<html>a<br>b<c</html>";
        // Tags may nest 100 deep. The 101st "§l" first closes the 100 open ones and then opens a
        // single new one around the x.
        QTest::newRow("more than a text view could lay out")
            << QString("§l").repeated(101) + 'x'
            << "<html>" + QString("<b>").repeated(100) + QString("</b>").repeated(100) + "<b>x</b></html>";
        QTest::newRow("empty") << ""
                               << "<html></html>";
    }
    void colorCodes()
    {
        QFETCH(QString, text);
        QTEST(InfoFrame::renderColorCodes(text), "html");
    }

    void darkensColorsThatNobodyCouldRead()
    {
        for (const char* code : {"§e", "§f"}) {
            QTextDocument text;
            text.setHtml(InfoFrame::renderColorCodes(code + QString("text")));
            // The format added last is the one of the coloured text, so its foreground is the
            // colour that was really chosen for the code.
            const QColor color = text.allFormats().last().foreground().color();
            QVERIFY2(Rainbow::contrastRatio(color, Qt::white) > 4.5, code);
        }
    }

    void hidesWhenItHasNothingToSay()
    {
        QVERIFY(InfoFrame().isHidden());
        m_frame.setImage(QPixmap(8, 8));
        // A picture alone is not enough to show the frame; it needs a text.
        QVERIFY(m_frame.isHidden());
        m_frame.setIssueTracker("x");
        m_frame.setName("y");
        // A setter without an argument removes its text. The name is still there, so the frame
        // stays until that is removed as well.
        m_frame.setIssueTracker();
        QVERIFY(!m_frame.isHidden());
        m_frame.setName();
        QVERIFY(m_frame.isHidden());
    }

    void cutsLongTexts()
    {
        m_frame.setDescription(QString(289, 'x'));
        QCOMPARE(shown("descriptionLabel"), QString(289, 'x'));
        // From 290 visible characters on, a description gets the dots. Tags don't count: all 290
        // characters inside the bold tag remain.
        m_frame.setDescription("<b>" + QString(290, 'x') + "</b>");
        QCOMPARE(shown("descriptionLabel"), QString(290, 'x') + "...");
        // The three line breaks in a row shrink to one, while a line that holds a space remains as
        // an empty line. Spaces are removed before comparing, so only the line breaks matter.
        m_frame.setDescription("a\n\n\nb\n \nc");
        QCOMPARE(shown("descriptionLabel").remove(' '), "a\nb\n\nc");

        m_frame.setLicense(QString(290, 'x'));
        QCOMPARE(shown("licenseLabel"), QString(290, 'x'));
        // The limit of 290 includes the dots here, unlike in the description: 291 characters
        // become 287 and "...".
        m_frame.setLicense(QString(291, 'x'));
        QCOMPARE(shown("licenseLabel"), QString(287, 'x') + "...");
        // Texts must not be cut within a tag or an entity, so that the link to the whole text works.
        m_frame.setLicense(QString(280, 'x') + "<a href=\"https://example.org/?a&amp;b\">MIT</a>");
        QCOMPARE(shown("licenseLabel"), QString(280, 'x') + "...");
        // The entities make this 285 + 9 = 294 characters. Position 287 falls within "&lt;", so
        // the cut moves back to 285.
        m_frame.setLicense(QString(285, 'x') + "&lt;y&gt;");
        QCOMPARE(shown("licenseLabel"), QString(285, 'x') + "...");
    }

    void showsTextsThatNobodyWouldReadWhole()
    {
        m_frame.setDescription(InfoFrame::renderColorCodes(QString("§ax").repeated(300'000))); // takes hours if not cut
        QCOMPARE(shown("descriptionLabel"), QString(290, 'x') + "...");
        // 70,000 characters of empty tags precede the x. The work must be limited even if no
        // visible text turns up, so the cut comes before the x and only the dots are left.
        m_frame.setDescription(QString("<b></b>").repeated(10'000) + 'x');
        QCOMPARE(shown("descriptionLabel"), "...");
    }

    void opensOneWindowForWholeTexts()
    {
        const auto windows = [this] { return m_frame.findChildren<Dialog*>(); };
        // Setting a text repeatedly must not pile up connections, or one click would open several
        // windows.
        for (int i = 0; i < 10; ++i)
            m_frame.setDescription(QString(500, 'x'));
        m_frame.setLicense(QString(500, 'y'));
        emit label("descriptionLabel")->linkActivated("#mod_desc");
        QCOMPARE(windows().size(), 1);
        auto* text = windows().first()->findChild<TextBrowser*>();
        QCOMPARE(text->toPlainText(), QString(500, 'x'));
        // The link is the same for both labels, so the label that sends it decides which text is
        // shown. The open window is reused: the old pointer to its text view must show the licence
        // now.
        emit label("licenseLabel")->linkActivated("#mod_desc");
        QCOMPARE(windows().size(), 1);
        QCOMPARE(text->toPlainText(), QString(500, 'y'));
        findButton(*windows().first(), "OK")->click();
        // The window is deleted only after control returns to the event loop, so its disappearance
        // has to be awaited.
        QTRY_VERIFY(windows().isEmpty());

        // Links in uncut texts open the browser.
        m_frame.setDescription("short");
        emit label("descriptionLabel")->linkActivated("https://example.org/");
        // A handler for "file" is registered, so an attempt to open this link would show up in
        // m_opened. Only the web link may be there.
        emit label("descriptionLabel")->linkActivated("file:///etc/passwd");
        QCOMPARE(m_opened, {QUrl("https://example.org/")});
        QVERIFY(windows().isEmpty());
    }

    void saysWhereALinkLeads()
    {
        QLabel* description = label("descriptionLabel");
        emit description->linkHovered("https://example.org/a");
        // QLabel sends an empty link when the mouse leaves one. Neither that nor a link of another
        // kind may change the tooltip.
        for (const char* other : {"mailto:me@example.org", "HTTPS", ""})
            emit description->linkHovered(other);
        QCOMPARE(description->toolTip(), "https://example.org/a");
        emit description->linkHovered("https://example.org/<img src='file:///dev/zero'>");
        // Qt shows a tooltip as HTML if it looks like HTML, and an image in the address would then
        // be loaded. The address must therefore not pass for rich text.
        QVERIFY(!Qt::mightBeRichText(description->toolTip()));
        m_frame.setDescription("x");
        QCOMPARE(description->toolTip(), "");
    }

    void mod()
    {
        Mod mod(file("a.jar"));
        LicenseEntry mit;
        // The name and the description are equal, and the licence must be shown once, not as "MIT
        // MIT". The other licence has no name, so its address takes that place.
        mit.name = mit.description = "MIT";
        LicenseEntry other;
        other.url = "https://example.org/?a=1&b=2";
        other.description = "<own>";
        mod.finishResolvingWithDetails({.mod_id = "a",
                                        .name = "§lA<img src=\"file:///dev/zero\">",
                                        .homepage = "https://example.org/ä\">",
                                        .description = "1 < 2\nand §cred",
                                        .authors = {"Ann", "<b>Bob</b>"},
                                        .issue_tracker = "https://example.org/\"issues",
                                        .licenses = {mit, other}});
        m_frame.updateWithMod(mod);
        // Details of a mod are plain text: the image tag and the bold tag appear as typed, while
        // the colour codes still work.
        QCOMPARE(shown("nameLabel"), "A<img src=\"file:///dev/zero\"> by Ann, <b>Bob</b>");
        // The quote and the bracket become %22 and %3E, so that the address can't end the
        // attribute or the tag early.
        QVERIFY(label("nameLabel")->text().startsWith("<a href=\"https://example.org/%C3%A4%22%3E\"><html><b>"));
        QCOMPARE(shown("descriptionLabel"), "1 < 2\nand red");
        QCOMPARE(shown("licenseLabel"), "License: MIT\nhttps://example.org/?a=1&b=2 <own>");
        QCOMPARE(shown("issueTrackerLabel"), "Report issues to: https://example.org/\"issues");
        QVERIFY(label("issueTrackerLabel")->text().contains("href=\"https://example.org/&quot;issues\""));

        // These details have no name, so the name comes from the file a.jar. Texts of the previous
        // details must disappear, not linger.
        mod.setDetails({.mod_id = "b"});
        m_frame.updateWithMod(mod);
        QCOMPARE(shown("nameLabel"), "a");
        for (const char* name : {"descriptionLabel", "licenseLabel", "issueTrackerLabel"})
            QVERIFY(label(name)->isHidden());

        m_frame.updateWithMod(Mod(file("folder")));
        QVERIFY(m_frame.isHidden());
    }

    void packs()
    {
        ResourcePack pack(file("a.zip"));
        pack.setDescription("<b>Safe</b> §9blue");
        pack.setImage(QImage(128, 128, QImage::Format_RGB32));
        m_frame.updateWithResourcePack(pack);
        QCOMPARE(shown("nameLabel"), "a");
        // Unlike a mod's description, that of a resource pack may contain HTML, so the bold tag
        // takes effect and isn't shown.
        QCOMPARE(shown("descriptionLabel"), "Safe blue");
        QCOMPARE(label("iconLabel")->pixmap().size(), QSize(64, 64));
        pack.setImage(QImage(400, 100, QImage::Format_RGB32));
        m_frame.updateWithResourcePack(pack);
        // Pictures keep their proportions and fit into 128 × 64: 400 × 100 becomes 128 × 32,
        // limited by the width, and 128 × 128 above became 64 × 64, limited by the height.
        QCOMPARE(label("iconLabel")->pixmap().size(), QSize(128, 32));
        m_frame.updateWithDataPack(DataPack(file("b.zip")));
        QCOMPARE(shown("nameLabel"), "b");
        // This pack has no picture, and the one of the pack before must not remain.
        QVERIFY(label("iconLabel")->isHidden());

        TexturePack old(file("c.zip"));
        // The description of a texture pack is plain text: the tag and the line break are shown as
        // they are.
        old.setDescription("<b>\nplain");
        m_frame.updateWithTexturePack(old);
        QCOMPARE(shown("descriptionLabel"), "<b>\nplain");
    }
};

QTEST_MAIN(tst_InfoFrame)
#include "tst_InfoFrame.moc"
