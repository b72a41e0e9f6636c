// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickFeed.h"

#include "LinkedPlayer.h"
#include "kit/TestPicture.h"
#include "ui/community/TarnwickPostPhoto.h"

#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

namespace {

const QByteArray feedPath = LinkedPlayer::path("feed");

// Pads the number to twelve digits, to get an id in the form of a UUID: 1 gives
// "00000000-0000-4000-8000-000000000001". Posts with the same number have the same id, which is
// how the tests send a changed version of a post.
QString postId(int number)
{
    return QString("00000000-0000-4000-8000-%1").arg(number, 12, 10, QChar('0'));
}

// Without a title, the heading of the card is expected to be the author's name, "steve". The post
// says that it has a photo, so an opened card may ask the site for one.
QJsonObject post(int number, const QString& title = {})
{
    return {{"id", postId(number)}, {"author_name", "steve"}, {"title", title}, {"body", "Text"}, {"has_photo", true}};
}

// The answer of the feed service. The tests use version 1 for posts that are to be shown, and
// version 2 for an answer that the feed must not accept.
Answer posts(const QJsonArray& entries, int version = 1)
{
    return Answer(Json::toText({{"version", version}, {"entries", entries}}));
}

/// A visible feed with its player.
class ShownFeed : public TarnwickFeed
{
public:
    // Signs in last, when the feed already has its session and is visible, so the first posts
    // arrive without a call of `reload`. The feed is given the address of the player's session, so
    // declare the player before the feed: it is then destroyed after it.
    explicit ShownFeed(LinkedPlayer& player, const QString& kind = "article") : TarnwickFeed(kind)
    {
        setFrench(false);
        setSession(&player.m_session);
        resize(400, 300);
        show();
        player.signIn();
    }

    // Null if there are not that many labels, so a test can wait for a label to appear. Hidden
    // labels count too, so the number can differ from the position in `headings`.
    QLabel* label(const QString& name, int number = 0) const { return findChildren<QLabel*>(name).value(number); }
    QString status() const { return label("feedStatus")->text(); }
    QPushButton* refreshButton() const { return findChild<QPushButton*>(); }

    /// The visible headings. Expanded posts have a "+" in front.
    QStringList headings() const
    {
        QStringList headings;
        for (const QLabel* title : findChildren<QLabel*>("postTitle")) {
            // `isHidden` tells about the title alone. Asking its parent for `isVisible` covers the
            // card and all that is around it.
            if (!title->isHidden() && title->parentWidget()->isVisible())
                headings += (title->text().contains("⌄") ? "+" : "") + title->accessibleName();
        }
        return headings;
    }

    // The number is the one of `label`, not a post's id: `click(1)` is for the second title.
    void click(int number) const { QTest::mouseClick(label("postTitle", number), Qt::LeftButton, {}, {14, 8}); }
};

} // namespace

/// Tests the posts for players with access.
class tst_TarnwickPosts : public QObject
{
    Q_OBJECT

public:
    /// Called before the application is created.
    static void initMain() { qputenv("QT_SCALE_FACTOR", "2"); }

private slots:
    void makesCards_data()
    {
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QJsonArray>("entries");
        QTest::addColumn<QStringList>("headings");
        // One post more than the three that an article or a notice feed shows. A bulletin feed
        // shows one. The first card starts open, except among notices.
        const QJsonArray four = {post(1, "a"), post(2), post(3, "<b>c</b>"), post(4, "d")};
        QTest::newRow("bulletin") << "bulletin" << four << QStringList{"+a"};
        QTest::newRow("article") << "article" << four << QStringList{"+a", "steve", "<b>c</b>"};
        QTest::newRow("notice") << "notice" << four << QStringList{"a", "steve", "<b>c</b>"};
        QJsonObject elsewhere = post(1, "x");
        // The id starts like a valid one but would lead elsewhere as part of a path, so the post
        // must be left out. The second post with id 2 is left out as well. Post 3 is the fourth
        // entry and is missing too, so entries that are dropped still count towards the limit of
        // three.
        elsewhere["id"] = postId(1) + "/../../x";
        QTest::newRow("unusable") << "article" << QJsonArray{elsewhere, post(2, "a"), post(2, "b"), post(3, "c")}
                                  << QStringList{"+a"};
    }

    void makesCards()
    {
        QFETCH(QString, kind);
        QFETCH(QJsonArray, entries);
        QFETCH(QStringList, headings);
        LinkedPlayer player;
        player.m_site.on(feedPath, posts(entries));
        const ShownFeed feed(player, kind);
        QTRY_COMPARE(feed.headings(), headings);
        QCOMPARE(feed.status(), "");
        // The label's text is markup. The title "<b>c</b>" must be escaped in it, or it would turn
        // bold instead of showing its tags.
        QVERIFY(!feed.label("postTitle", headings.size() - 1)->text().contains("<b>"));
    }

    // An address of 220 characters has no space to wrap at. Title and body must still break it,
    // grow to the height of all lines and paint the last one, also when the width changes while
    // the feed is hidden.
    void breaksLongAddresses()
    {
        const QString address = "https://example.org/" + QString(200, 'w');
        LinkedPlayer player;
        QJsonObject entry = post(1, address);
        entry["body"] = address;
        player.m_site.on(feedPath, posts({entry}));
        ShownFeed feed(player);
        QTRY_COMPARE(feed.headings(), QStringList("+" + address));
        for (const int width : {400, 300}) {
            feed.hide(); // as behind another page
            feed.resize(width, 300);
            feed.show();
            for (const char* name : {"postTitle", "postBody"}) {
                QLabel* label = feed.label(name);
                const int lineHeight = label->fontMetrics().height();
                // A lower bound, as the division rounds down: a text 1900 wide needs at least 5
                // lines in a label 380 wide.
                const int lines = label->fontMetrics().horizontalAdvance(address) / label->width();
                // Makes sure that the text is long enough for the checks below to mean something.
                QVERIFY(lines > 2);
                QTRY_VERIFY2(label->height() >= lines * lineHeight, name);
                // The strip at the bottom, one line high. The negative sizes extend it to the
                // edges of the label.
                const QImage lastLine = label->grab({0, label->height() - lineHeight, -1, -1}).toImage();
                QImage empty = lastLine;
                // The pixel in the upper right corner serves as the background. If the whole strip
                // has its colour, no text was painted there, so the label is high enough but its
                // last line is missing.
                empty.fill(lastLine.pixel(lastLine.width() - 1, 0));
                QVERIFY2(lastLine != empty, name);
            }
        }
    }

    // A label that calls `update` while it paints would be painted again and again, and keep the
    // processor busy. The test paints each label once and counts the new requests.
    void restsOnceItIsPainted()
    {
        struct : QObject
        {
            bool eventFilter(QObject*, QEvent* event) override
            {
                m_count += event->type() == QEvent::UpdateLater; // posted when `update` is called while painting
                // Lets the event reach the label as usual. The filter just counts.
                return false;
            }
            int m_count = 0;
        } requests;
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1, "a")}));
        ShownFeed feed(player);
        QTRY_COMPARE(feed.headings(), QStringList("+a"));
        feed.grab();                                                      // gives all widgets their size
        QCoreApplication::sendPostedEvents(nullptr, QEvent::UpdateLater); // Qt also posts one for each new widget
        for (const char* name : {"postTitle", "postBody"}) {
            // The filters come after the pending requests are delivered, as those would be counted
            // too. `repaint` paints at once, so a request that it causes is already posted when
            // the events are sent below.
            feed.label(name)->installEventFilter(&requests);
            feed.label(name)->repaint();
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::UpdateLater);
        QCOMPARE(requests.m_count, 0);
    }

    // A post is recognised by its id, so what the player opened stays open when its title or
    // position changes. The first answer is for the sign-in, and the other five are for the
    // reloads in the loop.
    void keepsWhatThePlayerOpened()
    {
        LinkedPlayer player;
        player.m_site.answers(feedPath, {posts({post(1, "a"), post(2, "b")}), posts({post(1, "a"), post(2, "b!")}),
                                         posts({post(3, "new"), post(2, "b")}), posts({post(4, "newer")}),
                                         posts({post(5, "newest"), post(4, "newer")}), posts({})});
        ShownFeed feed(player);
        QTRY_COMPARE(feed.headings(), QStringList({"+a", "b"}));
        feed.click(1);
        // Opening a post closes the one that was open.
        QCOMPARE(feed.headings(), QStringList({"a", "+b"}));
        feed.click(1);
        QCOMPARE(feed.headings(), QStringList({"a", "b"}));
        feed.click(1);
        // The opened post 2 keeps its state with a new title, and with a new post before it. Once
        // it is gone, the first post opens by itself. That does not count as the player's choice:
        // when post 5 arrives, it is opened and post 4 is closed.
        for (const QStringList& expected :
             {QStringList{"a", "+b!"}, {"new", "+b"}, {"+newer"}, {"+newest", "newer"}, {}}) {
            feed.reload();
            QTRY_COMPARE(feed.headings(), expected);
        }
        QCOMPARE(feed.status(), "No posts");
    }

    void opensAndClosesByKeyboard()
    {
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1, "a"), post(2, "b")}));
        // Notices start closed, so the first Return opens the post and the second closes it.
        ShownFeed feed(player, "notice");
        QPushButton below(&feed);
        below.show();
        QTRY_COMPARE(feed.headings(), QStringList({"a", "b"}));
        feed.refreshButton()->show();
        feed.activateWindow();
        feed.label("postTitle")->setFocus(Qt::TabFocusReason);
        // The window may become active late, and until then its label has no focus. The keys below
        // go to the widget with the focus.
        QTRY_VERIFY(feed.label("postTitle")->hasFocus());
        const auto press = [](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
        for (const char* first : {"+a", "a"}) {
            press(Qt::Key_Return);
            QCOMPARE(feed.headings().first(), first);
        }
        press(Qt::Key_Tab);
        press(Qt::Key_Return);
        QCOMPARE(feed.headings(), QStringList({"a", "+b"}));
        QSignalSpy links(&feed, &TarnwickFeed::linkRequested);
        // The opened post has a link that is reached by Tab after its title, and Return follows
        // it.
        press(Qt::Key_Tab);
        press(Qt::Key_Return);
        QCOMPARE(links.size(), 1);
        press(Qt::Key_Tab);
        QCOMPARE(QApplication::focusWidget(), &below);
    }

    // Failures that may pass leave the cards, the open post and the scroll position alone and
    // offer a retry. An answer of another version is final: the cards go and the status offers no
    // retry.
    void keepsCardsWhileTheServiceFails()
    {
        LinkedPlayer player;
        QJsonObject longPost = post(1, "a");
        longPost["body"] = QString("line\n").repeated(100000); // would take a minute to lay out
        // One byte more than 2 MiB, which the feed must refuse. A reply of blanks would be no
        // valid JSON either.
        const Answer tooLong = Answer(QByteArray(2 * 1024 * 1024 + 1, ' ')).announcing(1e9);
        player.m_site.answers(feedPath,
                              {posts({longPost}), Answer(503), posts({longPost}), tooLong, posts({longPost}, 2)});
        ShownFeed feed(player, "bulletin");
        auto* scrollBar = feed.findChild<QScrollArea*>("postScroll")->verticalScrollBar();
        // The value set below must be within the range, so wait until the text is laid out. The
        // body has 500000 characters and must be cut to fewer than 20000 to be laid out quickly.
        QTRY_VERIFY(scrollBar->maximum() > 500);
        QVERIFY(feed.label("postBody")->text().size() < 20000);
        scrollBar->setValue(400);
        // Becomes null when the label is deleted. This shows that the same card stays, and not a
        // new one that looks alike.
        const QPointer<QLabel> card = feed.label("postTitle");
        // The statuses after the 503, after the same posts again and after the answer that is too
        // long.
        for (const char* status : {"Content unavailable — Retry", "", "Content unavailable — Retry"}) {
            feed.reload();
            QTRY_COMPARE(feed.status(), status);
            QCOMPARE(feed.refreshButton()->isVisible(), *status != 0);
            QVERIFY(card && card->isVisible());
            QCOMPARE(scrollBar->value(), 400);
        }
        feed.reload();
        QTRY_COMPARE(feed.status(), "Content unavailable");
        QCOMPARE(feed.headings(), QStringList());
    }

    // A redirect to the login page counts as a refusal. The feed must not ask again by itself, or
    // feed and session could go on asking in turns: the refusal starts a check of the access, and
    // its success would load the feed again. A click on the button still tries once more, and a
    // new sign-in ends the pause.
    void pausesAfterARefusal()
    {
        LinkedPlayer player;
        player.m_site.on(feedPath, Answer::redirect("/login"));
        ShownFeed feed(player);
        QTRY_COMPARE(feed.status(), "Reconnect Discord.");
        // The session then checks the player's access, which has not changed.
        QTRY_COMPARE(player.m_site.hits(LinkedPlayer::path("profile")), 2);
        // Wait for the end of the check before counting, or a request that follows it would be
        // missed.
        QTRY_VERIFY(!player.m_session.busy());
        QCOMPARE(player.m_site.hits(feedPath), 1);

        feed.refreshButton()->click();
        QTRY_COMPARE(player.m_site.hits(feedPath), 2);
        QTRY_COMPARE(player.m_site.hits(LinkedPlayer::path("profile")), 3);
        QTRY_VERIFY(!player.m_session.busy());
        feed.reload();
        QCOMPARE(feed.status(), "Reconnect Discord.");

        player.m_site.on(feedPath, posts({post(1, "a")}));
        player.m_session.disconnectAccount();
        player.signIn();
        QTRY_COMPARE(feed.headings(), QStringList("+a"));
    }

    void forgetsPostsWithTheLink()
    {
        LinkedPlayer player;
        // The second request stays open, so the account is disconnected in the middle of loading.
        player.m_site.answers(feedPath, {posts({post(1, "a")}), Answer::never()});
        ShownFeed feed(player);
        QTRY_COMPARE(feed.headings(), QStringList("+a"));
        feed.reload();
        QTRY_COMPARE(player.m_site.hits(feedPath), 2);
        player.m_session.disconnectAccount();
        // Compared without waiting: the posts must be gone as soon as the account is disconnected.
        QCOMPARE(feed.headings(), QStringList());
        feed.reload();
        QCOMPARE(feed.status(), "Connect Discord to read posts.");
    }

    // The cards get their new texts from the posts that are already there: the open post stays
    // open, and the site is asked for the feed just once.
    void speaksAnotherLanguageAtOnce()
    {
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1, "a"), post(2, "b")}));
        ShownFeed feed(player);
        QTRY_COMPARE(feed.headings().size(), 2);
        feed.click(1);
        QSignalSpy links(&feed, &TarnwickFeed::linkRequested);
        feed.setFrench(true);
        QTRY_COMPARE(feed.headings(), QStringList({"a", "+b"}));
        QCOMPARE(feed.accessibleName(), "Gazette");
        // Activates the link in the visible label, as a click would. Just post 2 is open, so one
        // request with its id is expected. The feed makes the full address from the short "site".
        for (QLabel* label : feed.findChildren<QLabel*>()) {
            if (label->isVisible() && label->text().contains("Lire sur le site →"))
                emit label->linkActivated("site");
        }
        QCOMPARE(links, (QList<QVariantList>{{QUrl("https://tarnwick.test/communaute/" + postId(2))}}));
        QCOMPARE(player.m_site.hits(feedPath), 1);
    }

    // The colours are part of the title's markup, so Qt does not replace them when the palette
    // changes. The feed has to make the text again.
    void followsThePalette()
    {
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1, "a")}));
        const ShownFeed feed(player);
        QTRY_COMPARE(feed.headings().size(), 1);
        QVERIFY(feed.label("postTitle")->text().contains("#1f2328"));
        QGuiApplication::setPalette(QPalette(Qt::black));
        QTRY_VERIFY(feed.label("postTitle")->text().contains("#ebeff4"));
        // The palette belongs to the application, so the tests that follow would get the dark one.
        QGuiApplication::setPalette(QPalette());
    }

    void showsPhotos_data()
    {
        QTest::addColumn<QByteArray>("data");
        QTest::addColumn<QString>("text");
        const QString unavailable = "Image unavailable. Reopen the post to retry.";
        QTest::newRow("photo") << testPicture(800, 400, "jpeg") << "";
        // A width of 800 is accepted in the row above, and 961 is not.
        QTest::newRow("too wide") << testPicture(961, 10, "jpeg") << unavailable;
        QTest::newRow("other format") << testPicture(80, 40) << unavailable;
        // A valid small picture, filled up with blanks to 49153 bytes, one more than 48 KiB. Its
        // format and its size in pixels are fine, so the amount of data is what is refused.
        QTest::newRow("too much") << testPicture(80, 40, "jpeg").leftJustified(48 * 1024 + 1) << unavailable;
    }

    // The article is open from the start, so its photo is loaded without a click.
    void showsPhotos()
    {
        QFETCH(QByteArray, data);
        QFETCH(QString, text);
        const QByteArray photoPath = LinkedPlayer::path("posts/" + postId(1).toLatin1() + "/photo");
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1)}));
        player.m_site.on(photoPath, Answer(data));
        const ShownFeed feed(player);
        QTRY_VERIFY(feed.label("postPhoto"));
        QTRY_COMPARE(feed.label("postPhoto")->text(), text);

        // Closes and reopens the post. A photo that was loaded is used again, so the site has one
        // request. After a failure, reopening asks for it again, which makes two.
        feed.click(0);
        feed.click(0);
        QCOMPARE(feed.label("postPhoto")->text().isEmpty(), text.isEmpty());
        QTRY_COMPARE(player.m_site.hits(photoPath), text.isEmpty() ? 1 : 2);
    }

    // A photo of 800 by 400 shrinks to 400 by 200 in a width of 400, but is not enlarged beyond
    // its own size in a width of 1000. The pixmap has twice as many pixels each way, as the tests
    // run with a scale factor of 2.
    void photosTakeTheWidthThatThereIs()
    {
        TarnwickPostPhoto area;
        area.setPhoto(QPixmap(800, 400));
        for (const auto& [width, photo] : {std::pair(400, QSize(400, 200)), std::pair(1000, QSize(800, 400))}) {
            area.resize(width, area.heightForWidth(width));
            area.grab(); // hidden widgets get their new size late
            QCOMPARE(area.pixmap().deviceIndependentSize(), QSizeF(photo));
            QCOMPARE(area.pixmap().size(), photo * 2); // sharp on this screen
            QCOMPARE(area.height(), photo.height());
        }
    }

    void showsTheNewSkinOfThePlayer()
    {
        LinkedPlayer player;
        player.m_site.on(feedPath, posts({post(1)}));
        player.wear(patternPicture("old", {64, 64}));
        const ShownFeed feed(player);
        QTRY_VERIFY(feed.label("playerFace"));
        const QImage old = feed.label("playerFace")->pixmap().toImage();
        QVERIFY(!old.isNull());
        player.wear(patternPicture("new", {64, 64}));
        // Compared without waiting, so the face must change as soon as the player wears the new
        // skin.
        QVERIFY(feed.label("playerFace")->pixmap().toImage() != old);
    }

    // The reload replaces post 1 by post 2 of the same author. The new card needs the same face
    // and must not ask the site for it again.
    void needsFewFaces()
    {
        LinkedPlayer player;
        player.m_site.on("/render/FACE/steve/JAVA", Answer(testPicture(64, 64)));
        player.m_site.answers(feedPath, {posts({post(1)}), posts({post(2)})});
        ShownFeed feed(player, "notice");
        QTRY_VERIFY(feed.label("playerFace") && !feed.label("playerFace")->pixmap().isNull());
        feed.reload();
        QTRY_COMPARE(player.m_site.hits(feedPath), 2);
        QTRY_VERIFY(feed.label("playerFace") && !feed.label("playerFace")->pixmap().isNull());
        QCOMPARE(player.m_site.hits("/render/FACE/steve/JAVA"), 1);
    }

    // This feed has no session, so it reads the public page of the site. The player is here for
    // its site, which gives a refusal, a text and an answer without posts, in this order.
    void showsPublicPostsWithoutASession()
    {
        LinkedPlayer player;
        player.m_site.answers("/communaute/flux",
                              {Answer(403), Answer(R"({"html": "<p>Fair &amp; <b>fun</b></p>"})"), Answer("{}")});
        TarnwickFeed feed("notice");
        feed.setFrench(false);
        const auto* status = feed.findChild<QLabel*>("feedStatus");
        feed.reload();
        QTRY_VERIFY(status->text().startsWith("Community posts stay private."));
        QCOMPARE(player.m_site.lastRequest("/communaute/flux").target, "/communaute/flux?kind=notice&lang=en");
        feed.reload();
        QTRY_COMPARE(status->text(), "Latest website posts");
        // The markup is removed and the entity decoded: "Fair &amp; <b>fun</b>" becomes "Fair &
        // fun".
        QCOMPARE(feed.findChild<QScrollArea*>()->findChild<QLabel*>()->text(), "Fair & fun");
        feed.reload();
        QTRY_COMPARE(status->text(), "No posts");
    }
};

QTEST_MAIN(tst_TarnwickPosts)
#include "tst_TarnwickPosts.moc"
