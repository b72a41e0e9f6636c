// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickHome.h"

#include "ui/common/LabelLinks.h"
#include "ui/common/PageScrollArea.h"
#include "ui/community/HomeScenarios.h"
#include "ui/community/HomeView.h"
#include "ui/community/TarnwickFeed.h"
#include "ui/community/TarnwickWordmark.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QLabel>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedWidget>
#include <QVBoxLayout>

namespace {

// Builds the widget tree of the home. Small factories create named widgets without a parent,
// larger ones arrange them into sections, and `buildUi` joins the sections and attaches them to
// the home. Most widgets start without text, which `refresh` adds later. The object names are what
// ties this to the rest: `HomeView`, `connectButtons` and `findChild` calls use them, so a name
// must be changed in all these places together.
struct CommunityCard
{
    const char* kind;
    Bilingual::Wording title;
    QRect cell;
};

// Cells are column, row, width and height. The bulletin fills both columns of row 0; the other two
// cards share row 1.
constexpr CommunityCard communityCards[] = {
    {"bulletin", {"Intendance", "Stewardship"}, {0, 0, 2, 1}},
    {"article", {"Gazette", "Gazette"}, {0, 1, 1, 1}},
    {"notice", {"Tableau d’affichage", "Notice board"}, {1, 1, 1, 1}},
};

/// Creates a widget with a name and, optionally, a property `mark`, by which the style sheet selects it.
template <class Widget>
Widget* make(const QString& name, const char* mark = nullptr)
{
    // Has no parent yet. It gets one when its layout belongs to a widget, and from then on is
    // deleted with that widget.
    auto* widget = new Widget;
    widget->setObjectName(name);
    if (mark)
        widget->setProperty(mark, true);
    return widget;
}

QLabel* makeLabel(const QString& name, const char* mark = nullptr)
{
    auto* label = make<QLabel>(name, mark);
    // Shows markup in a text literally instead of interpreting it.
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

/// Creates a label for a link whose address can be selected.
QLabel* makeLinkLabel(const QString& name)
{
    auto* label = make<QLabel>(name);
    label->setTextFormat(Qt::RichText);
    label->setTextInteractionFlags(Qt::TextBrowserInteraction);
    enableLinks(label);
    return label;
}

QPushButton* makeButton(const QString& name, const char* mark = nullptr, int minimumHeight = 34)
{
    auto* button = make<QPushButton>(name, mark);
    button->setCursor(Qt::PointingHandCursor);
    button->setMinimumHeight(minimumHeight);
    return button;
}

QPushButton* makeLinkButton(const QString& name, int minimumHeight = 22)
{
    return makeButton(name, "link", minimumHeight);
}

// By default, the margins passed as `{}` are 0, and a spacing of -1 leaves the choice to the
// style.
template <class Layout>
Layout* makeLayout(QWidget* widget, const QMargins& margins, int spacing = -1)
{
    auto* layout = new Layout(widget);
    layout->setContentsMargins(margins);
    layout->setSpacing(spacing);
    return layout;
}

/// Creates a row of these widgets, from left to right.
QWidget* makeRow(const QString& name, const QList<QWidget*>& widgets)
{
    auto* row = make<QWidget>(name);
    auto* layout = makeLayout<QHBoxLayout>(row, {});
    for (QWidget* widget : widgets)
        layout->addWidget(widget);
    return row;
}

QWidget* makeHeader()
{
    auto* header = make<QFrame>("header");
    auto* layout = makeLayout<QHBoxLayout>(header, {0, 0, 0, 6});
    auto* wordmark = new TarnwickWordmark(header, 180);
    wordmark->setObjectName("wordmark");
    layout->addWidget(wordmark);
    layout->addStretch();
    QLabel* status = makeLabel("serverStatus", "muted");
    status->setWordWrap(false);
    layout->addWidget(status);
    return header;
}

QWidget* makeHeading(bool isDashboard)
{
    auto* frame = make<QFrame>("homeHeader");
    auto* layout = makeLayout<QVBoxLayout>(frame, {0, 0, 0, 4}, 2);
    QLabel* heading = makeLabel("heading");
    heading->setProperty("dashboard", isDashboard);
    QLabel* feedback = makeLabel("feedback", "muted");
    // Stays hidden until `showFeedback` receives a text.
    feedback->hide();
    for (QLabel* label : {makeLabel("eyebrow"), heading, makeLabel("subtitle"), feedback})
        layout->addWidget(label);
    return frame;
}

QWidget* makeSessionBar()
{
    auto* scenarios = make<QComboBox>("scenarios");
    // The first entry stands for no particular scenario. The data of an entry identifies its
    // scenario, because the texts are set later and change with the language.
    scenarios->addItem(QString(), "");
    for (const HomeScenario& scenario : homeScenarios)
        scenarios->addItem(QString(), scenario.name);
    auto* notice = new QWidget;
    auto* texts = makeLayout<QVBoxLayout>(notice, {}, 2);
    texts->addWidget(makeLabel("previewNotice", "muted"));
    texts->addWidget(makeLinkLabel("previewNoticeLink"));
    QWidget* bar = makeRow("demoBar", {notice, scenarios, makeButton("resetPreview"),
                                       makeButton("discordSessionConnect"), makeButton("discordSessionRefresh")});
    // The notice takes the spare width, so the controls stay together at the right.
    static_cast<QHBoxLayout*>(bar->layout())->setStretchFactor(notice, 1);
    return bar;
}

/// The font of the character code: the game's alphabet for enchantments.
QFont enchantmentFont()
{
    // Static, so that the font is registered only once, however many labels use it.
    static const int id = QFontDatabase::addApplicationFont(":/tarnwick/Sga-Regular.ttf");
    QFont font;
    const QStringList families = QFontDatabase::applicationFontFamilies(id);
    // If the font could not be loaded, the code appears in the default font.
    if (families.isEmpty())
        return font;
    font.setFamily(families.first());
    font.setPointSize(20);
    font.setLetterSpacing(QFont::AbsoluteSpacing, 4);
    return font;
}

QLabel* makeCodeLabel(const QString& name)
{
    QLabel* code = makeLabel(name);
    code->setWordWrap(false);
    code->setFont(enchantmentFont());
    return code;
}

QWidget* makeCodeRow(const QString& name, const QString& value, const QString& copy)
{
    QWidget* row = makeRow(name, {makeCodeLabel(value), makeButton(copy)});
    // Keeps the copy button next to the code instead of letting both spread over the row.
    static_cast<QHBoxLayout*>(row->layout())->addStretch();
    return row;
}

// Adds the row of one step, whose widgets carry its number: step 2 has "title2", "detail2" and
// "status2". The number is in column 0, the texts are in column 1 and the status is in column 2.
// Grid rows from 2 on stay free for extras, which the caller adds to the returned layout.
QGridLayout* addStep(QVBoxLayout* steps, int step)
{
    const QString number = QString::number(step);
    auto* row = make<QFrame>("step" + number, "stepRow");
    auto* layout = makeLayout<QGridLayout>(row, {12, 5, 12, 5});
    layout->setHorizontalSpacing(12);
    layout->setVerticalSpacing(2);
    layout->setColumnStretch(1, 1);
    QLabel* circle = makeLabel("number" + number, "number");
    circle->setFixedSize(28, 28);
    circle->setAlignment(Qt::AlignCenter);
    QLabel* status = makeLabel("status" + number, "badge");
    status->setWordWrap(false);
    status->setAlignment(Qt::AlignCenter);
    layout->addWidget(circle, 0, 0, 2, 1, Qt::AlignVCenter);
    layout->addWidget(makeLabel("title" + number, "rowTitle"), 0, 1);
    layout->addWidget(makeLabel("detail" + number, "muted"), 1, 1);
    // `makeSetupStepsPage` puts the step's button into this same cell. The layout lets them
    // overlap, so their visibility must decide which one is seen.
    layout->addWidget(status, 0, 2, 2, 1, Qt::AlignVCenter);
    steps->addWidget(row);
    return layout;
}

QWidget* makeSetupStepsPage()
{
    auto* steps = make<QFrame>("steps");
    auto* layout = makeLayout<QVBoxLayout>(steps, {1, 1, 1, 1}, 0);
    QList<QGridLayout*> rows;
    // Relies on the steps being consecutive numbers from 1: `step - 1` is the index into
    // `stepButtons`, and also into `rows` below.
    for (int step = HomeState::LinkDiscord; step <= HomeState::InstallPack; ++step) {
        QGridLayout* row = addStep(layout, step);
        if (step != HomeState::InstallPack) // the button of the last step is next to Play
            row->addWidget(makeButton(HomeView::stepButtons[step - 1], nullptr, 28), 0, 2, 2, 1, Qt::AlignVCenter);
        rows.append(row);
    }

    // The extras of this step go below its texts, into rows 2 and 3 of the grid.
    QGridLayout* access = rows[HomeState::GetAccess - 1];
    QLabel* badge = makeLabel("historicalBadge", "badge");
    badge->setWordWrap(false);
    access->addWidget(badge, 2, 1, 1, 2, Qt::AlignLeft);
    access->addWidget(makeLinkButton("sponsor", 24), 3, 1, Qt::AlignLeft);

    QGridLayout* code = rows[HomeState::CharacterCode - 1];
    QWidget* codeLine = makeCodeRow("codeLine", "codeValue", "copyCode");
    codeLine->layout()->setContentsMargins(0, 2, 0, 0);
    // Spans columns 1 and 2, so that the code can also use the width below the status.
    code->addWidget(codeLine, 2, 1, 1, 2);
    code->addWidget(makeLabel("codeHelp", "muted"), 3, 1, 1, 2);

    auto* page = make<QWidget>("inlineAccounts");
    auto* pageLayout = makeLayout<QVBoxLayout>(page, {}, 0);
    pageLayout->addWidget(steps);
    // Takes the spare height, so the steps stay together at the top.
    pageLayout->addStretch();
    return page;
}

QWidget* makeCommunityCards()
{
    auto* page = make<QWidget>("communityHome");
    auto* layout = makeLayout<QGridLayout>(page, {}, 10);
    for (const CommunityCard& card : communityCards) {
        const QString kind = card.kind;
        auto* frame = make<QFrame>("communityCard-" + kind, "communityCard");
        auto* column = makeLayout<QVBoxLayout>(frame, {12, 12, 12, 12}, 5);
        QLabel* title = makeLabel("communityTitle-" + kind, "communityTitle");
        // The title carries both wordings, and `updateFeeds` picks one by the current language. It
        // finds these labels by the mark "communityTitle".
        title->setProperty("labelFr", card.title.french);
        title->setProperty("labelEn", card.title.english);
        column->addWidget(title);
        column->addWidget(new TarnwickFeed(kind), 1);
        // The grid expects the row before the column, hence y before x. The bulletin's {0, 0, 2,
        // 1} becomes row 0, column 0, one row high and two columns wide.
        layout->addWidget(frame, card.cell.y(), card.cell.x(), card.cell.height(), card.cell.width());
    }
    layout->setColumnStretch(0, 1);
    layout->setColumnStretch(1, 1);
    layout->setRowStretch(0, 1);
    // The lower row gets two thirds of the spare height.
    layout->setRowStretch(1, 2);
    return page;
}

QWidget* makeDashboard()
{
    auto* page = make<QWidget>("dashboard");
    auto* layout = makeLayout<QVBoxLayout>(page, {});
    layout->addWidget(makeLabel("dashboardMessage"));
    layout->addWidget(makeLinkLabel("dashboardLink"));
    layout->addWidget(makeButton("startSetup"), 0, Qt::AlignLeft);
    layout->addStretch();
    return page;
}

QLayout* makePackLine()
{
    auto* line = new QHBoxLayout;
    line->setSpacing(8);
    auto* heading = new QLabel("Tarnwick Beta");
    heading->setObjectName("packHeading");
    heading->setStyleSheet("font-weight:600;");
    QLabel* summary = makeLabel("packSummary", "muted");
    // With `Ignored`, a long summary does not widen the window; the label just gets the width that
    // remains beside the heading.
    summary->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    line->addWidget(heading);
    line->addWidget(summary, 1);
    return line;
}

QLayout* makePlayGroup()
{
    auto* group = new QHBoxLayout;
    group->setSpacing(0);
    QPushButton* play = makeButton("play", "primary");
    // Same height as the button for the modes, and no spacing between them, so the two look like
    // one split button.
    play->setMinimumSize(88, 38);
    QPushButton* modes = makeButton("playModes");
    modes->setFixedSize(30, 38);
    auto* menu = new QMenu(modes);
    for (const char* name : {"playSolo", "playJoin"}) {
        QAction* action = menu->addAction(QString());
        // Named like the widgets, so that the constructor also collects the actions, and
        // `connectButtons` finds them.
        action->setObjectName(name);
        action->setCheckable(true);
    }
    modes->setMenu(menu);
    group->addWidget(play);
    group->addWidget(modes);
    return group;
}

QWidget* makeFooter()
{
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addLayout(makePackLine());
    auto* links = new QHBoxLayout;
    for (const char* name : {"news", "site", "help", "settings", "setupToggle", "readyCodeToggle"})
        links->addWidget(makeLinkButton(name));
    links->addStretch();
    texts->addLayout(links);
    texts->addWidget(makeLabel("helpText", "muted"));
    texts->addWidget(makeLabel("footerVersion", "muted"));

    // The widgets in these nested layouts have no parent until `addLayout` attaches the row to the
    // footer's layout.
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    row->addLayout(texts, 1);
    row->addWidget(makeButton("install", nullptr, 28), 0, Qt::AlignBottom);
    QLayout* playGroup = makePlayGroup();
    row->addLayout(playGroup);
    // `addLayout` has no parameter for the alignment, so it is set afterwards, once the group is
    // in the row.
    row->setAlignment(playGroup, Qt::AlignBottom);

    auto* footer = make<QFrame>("footer");
    auto* layout = makeLayout<QVBoxLayout>(footer, {0, 8, 0, 0}, 4);
    layout->addWidget(make<QProgressBar>("installationProgress"));
    layout->addLayout(row);
    return footer;
}

} // namespace

// Needs `m_state.view`, and must run before the constructor collects the named objects.
void TarnwickHome::buildUi()
{
    auto* body = make<QStackedWidget>("homeBody");
    // The order of the pages does not matter, since `refresh` selects them by name.
    for (QWidget* page : {makeSetupStepsPage(), makeCommunityCards(), makeDashboard()})
        body->addWidget(page);

    auto* scrollArea = new PageScrollArea; // does not contain "Play", which is always visible
    scrollArea->setWidget(body);

    auto* content = make<QWidget>("content");
    auto* column = makeLayout<QVBoxLayout>(content, {}, 8);
    column->addWidget(makeHeader());
    column->addWidget(makeHeading(m_state.view == MainHome));
    column->addWidget(makeSessionBar());
    column->addWidget(scrollArea, 1);
    column->addWidget(makeRow(
        "tools", {makeButton("mods"), makeButton("shaders"), makeButton("instanceSettings"), makeButton("advanced")}));
    column->addWidget(makeCodeRow("readyCode", "readyCodeValue", "readyCodeCopy"));
    column->addWidget(makeFooter());

    auto* surface = make<QWidget>("surface");
    auto* middle = new QHBoxLayout(surface);
    // Only `content` has a stretch factor, so it grows first, up to its maximum width. What
    // remains is split between both sides: with 1176 pixels and a maximum of 960, each side gets
    // 108.
    middle->addStretch();
    middle->addWidget(content, 1);
    middle->addStretch();
    // Makes the whole tree a descendant of the home. `findChild` finds nothing before this, so the
    // loop below has to come after it.
    makeLayout<QVBoxLayout>(this, {})->addWidget(surface);

    for (const char* name : {"feedback", "packSummary"}) {
        auto* label = findChild<QLabel*>(name);
        label->ensurePolished();           // applies the font of the style sheet
        label->setAlignment(Qt::AlignTop); // of a longer text, shows the first two lines
        // Needs the final font, so it must follow `ensurePolished`. With a line spacing of 17
        // pixels, the limit is 34.
        label->setMaximumHeight(2 * label->fontMetrics().lineSpacing());
    }
}
