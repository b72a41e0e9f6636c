// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AppearanceWidget.h"
#include "ui_AppearanceWidget.h"

#include "appearance/CatPack.h"
#include "appearance/IconUtils.h"
#include "appearance/ThemeManager.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"

#include <QGraphicsOpacityEffect>

namespace {

/// The stored values for the rows of the box. Any other value stretches the cat, too.
const QStringList catFits{"fit", "fill", "strech"};

// Takes the picture from the theme's own folder, so each row shows its theme rather than the
// active one.
QIcon pictureOf(const IconTheme& theme)
{
    return IconUtils::iconFromFile(IconUtils::findBestIconIn(theme.path + "/scalable", "settings"));
}

/// Selects the row with this id, or the first one when the theme or cat is missing.
void selectItem(QComboBox* box, const QVariant& id)
{
    // `findData` returns -1 for an unknown id, which `max` turns into row 0.
    box->setCurrentIndex(std::max(0, box->findData(id.toString())));
}

} // namespace

AppearanceWidget::AppearanceWidget(bool simple, QWidget* parent)
    : QWidget(parent)
    , m_ui(std::make_unique<Ui::AppearanceWidget>())
    , m_form(AppServices::instance()->settings())
    , m_isSimple(simple)
{
    m_ui->setupUi(this);
    createPreview();
    if (m_isSimple) {
        for (QWidget* other :
             std::initializer_list<QWidget*>{m_ui->catPackLabel, m_ui->catPackComboBox, m_ui->catPackFolder,
                                             m_ui->settingsBox, m_ui->consolePreview, m_ui->catPreview})
            other->hide();
    }
    // The order matters. Settings must be bound before they are loaded, and the boxes need their
    // rows before `loadSettings` can select one by id. The controls are connected last, so that
    // loading doesn't redraw the console preview for each changed value; it is drawn once instead.
    bindSettings();
    loadThemeSettings();
    loadSettings();
    if (!m_isSimple)
        updateConsolePreview();
    connectControls();
}

AppearanceWidget::~AppearanceWidget() = default;

void AppearanceWidget::createPreview()
{
    int number = 0;
    for (const char* icon :
         {"new", "centralmods", "viewfolder", "launch", "copy", "export", "delete", "about", "settings", "cat"}) {
        // The first button goes to position 0 and, as `number` has then grown, is named "icon1";
        // the last goes to position 9 as "icon10".
        auto* button = new QPushButton(QIcon::fromTheme(icon), {}, m_ui->previewBox);
        m_ui->iconsLayout->insertWidget(number++, button);
        button->setObjectName(QString("icon%1").arg(number));
        button->setFlat(true);
        button->setMinimumWidth(24); // otherwise the row would make the window wider
        button->setFocusPolicy(Qt::NoFocus);
    }

    auto* opacity = new QGraphicsOpacityEffect(m_ui->catPreview);
    opacity->setOpacity(0);
    m_ui->catPreview->setGraphicsEffect(opacity);
    // Connected before the settings are loaded, so that the loaded value reaches the effect, too.
    // The slider counts in percent: 25 gives an opacity of 0.25.
    connect(m_ui->catOpacitySlider, &QSlider::valueChanged, opacity,
            [opacity](int percent) { opacity->setOpacity(percent / 100.0); });
    // Kept from the untouched widget. `updateConsolePreview` later replaces just the font family
    // and size in it.
    m_defaultFormat = m_ui->consolePreview->currentCharFormat();
}

void AppearanceWidget::bindSettings()
{
    const auto notStored = [] { return QVariant(); }; // the theme or cat was stored when the player chose it
    m_form.bind("IconTheme", [this](const QVariant& id) { selectItem(m_ui->iconsComboBox, id); }, notStored);
    // In simple mode nothing else is bound, so applying can't overwrite the console and cat
    // settings with the values of hidden controls.
    if (m_isSimple)
        return;
    // Selecting a row from code doesn't emit `activated`, so the preview has to be updated here.
    const auto showCat = [this](const QVariant& id) {
        selectItem(m_ui->catPackComboBox, id);
        updateCatPreview();
    };
    m_form.bind("BackgroundCat", showCat, notStored);

    m_form.bind(m_ui->consoleFont, "ConsoleFont");
    // A value that isn't a number, such as "big", shows 11. The spin box limits other values to
    // its own range.
    const auto showSize = [this](const QVariant& size) {
        bool isNumber = false;
        const int points = size.toInt(&isNumber);
        m_ui->fontSizeBox->setValue(isNumber ? points : 11);
    };
    m_form.bind("ConsoleFontSize", showSize, [this] { return m_ui->fontSizeBox->value(); });
    m_form.bind(m_ui->catOpacitySlider, "CatOpacity");
    // "fill" selects row 1. An unknown value gives -1 and so selects the last row, 2.
    const auto showFit = [this](const QVariant& fit) {
        const auto row = catFits.indexOf(fit.toString());
        m_ui->catFitComboBox->setCurrentIndex(int(row < 0 ? catFits.size() - 1 : row));
    };
    // The row is used as an index into `catFits`, so the rows in the form must keep the order of
    // that list.
    m_form.bind("CatFit", showFit, [this] { return catFits[m_ui->catFitComboBox->currentIndex()]; });
}

void AppearanceWidget::connectControls()
{
    connect(m_ui->fontSizeBox, &QSpinBox::valueChanged, this, &AppearanceWidget::updateConsolePreview);
    connect(m_ui->consoleFont, &QFontComboBox::currentFontChanged, this, &AppearanceWidget::updateConsolePreview);
    // `activated` is only emitted when the player chooses a row, even the current one, shown for a missing theme.
    connect(m_ui->iconsComboBox, &QComboBox::activated, this, &AppearanceWidget::applyIconTheme);
    connect(m_ui->catPackComboBox, &QComboBox::activated, this, &AppearanceWidget::applyCatTheme);

    // The two folder buttons keep this pointer and ask for the path at each click, so the manager
    // must outlive the widget.
    const ThemeManager* const themes = AppServices::instance()->themeManager();
    connect(m_ui->iconsFolder, &QPushButton::clicked, this,
            [themes] { DesktopServices::openPath(themes->getIconThemesFolder().path()); });
    connect(m_ui->catPackFolder, &QPushButton::clicked, this,
            [themes] { DesktopServices::openPath(themes->getCatPacksFolder().path()); });
    connect(m_ui->reloadThemesButton, &QPushButton::clicked, this, &AppearanceWidget::loadThemeSettings);
}

// Rescans first, then rebuilds the boxes. Clearing a box loses its selection, so the stored id is
// selected again. None of this emits `activated`, so a first row shown in place of a missing theme
// isn't stored.
void AppearanceWidget::loadThemeSettings()
{
    ThemeManager* const themes = AppServices::instance()->themeManager();
    themes->refresh();

    m_ui->iconsComboBox->clear();
    for (const IconTheme* theme : themes->getValidIconThemes())
        m_ui->iconsComboBox->addItem(pictureOf(*theme), theme->name, theme->id);
    SettingsObject* const settings = AppServices::instance()->settings();
    selectItem(m_ui->iconsComboBox, settings->get("IconTheme"));
    if (m_isSimple)
        return;

    m_ui->catPackComboBox->clear();
    for (const CatPack* pack : themes->getValidCatPacks())
        m_ui->catPackComboBox->addItem(IconUtils::iconFromFile(pack->path()), pack->name(), pack->id());
    selectItem(m_ui->catPackComboBox, settings->get("BackgroundCat"));
    updateCatPreview();
}

void AppearanceWidget::loadSettings()
{
    m_form.load();
}

void AppearanceWidget::applySettings()
{
    m_form.apply();
}

void AppearanceWidget::retranslateUi()
{
    m_ui->retranslateUi(this);
}

// Compares with the stored id, not with the row shown before. If the stored theme is missing and
// the first row stands in for it, choosing that row still applies it, while choosing the stored
// theme again does nothing.
void AppearanceWidget::applyIconTheme(int row)
{
    const QString id = m_ui->iconsComboBox->itemData(row).toString();
    SettingsObject* const settings = AppServices::instance()->settings();
    if (id == settings->get("IconTheme").toString())
        return;
    settings->set("IconTheme", id);
    AppServices::instance()->themeManager()->setIconTheme(id);
}

void AppearanceWidget::applyCatTheme(int row)
{
    AppServices* const services = AppServices::instance();
    // Stored before the signal is emitted, so that its receivers already find the new cat in the
    // settings. The signal carries the row in the box, not the id.
    services->settings()->set("BackgroundCat", m_ui->catPackComboBox->itemData(row));
    emit services->currentCatChanged(row);
    updateCatPreview();
}

void AppearanceWidget::updateCatPreview()
{
    m_ui->catPreview->setIcon(IconUtils::iconFromFile(AppServices::instance()->themeManager()->getCatPack()));
}

QString AppearanceWidget::errorLine(const QDate& date)
{
    const bool isHalloween = date.month() == 10 && date.day() == 31;
    return isHalloween ? tr("[ERROR] OOoooOOOoooo! A spooky error!") : tr("[ERROR] A spooky error!");
}

// Rewrites the whole preview, as the font is part of the format of each inserted text.
void AppearanceWidget::updateConsolePreview()
{
    m_defaultFormat.setFontFamilies({m_ui->consoleFont->currentFont().family()});
    m_defaultFormat.setFontPointSize(m_ui->fontSizeBox->value());

    const LogColors colors = AppServices::instance()->themeManager()->logColors();
    // Works on a copy of the format, so the colors of one level don't carry over to the next line.
    // A level without a color of its own keeps the default. Each call ends with a new block; the
    // version text has a line break as well, which leaves an empty line below it.
    const auto append = [&](const QString& text, MessageLevel level) {
        QTextCharFormat format = m_defaultFormat;
        if (colors.background.contains(level))
            format.setBackground(colors.background[level]);
        if (colors.foreground.contains(level))
            format.setForeground(colors.foreground[level]);
        QTextCursor cursor(m_ui->consolePreview->document());
        cursor.movePosition(QTextCursor::End);
        cursor.insertText(text, format);
        cursor.insertBlock();
    };
    m_ui->consolePreview->clear();
    append(tr("%1 version: %2\n").arg(BuildConfig.displayName, BuildConfig.printableVersionString()),
           MessageLevel::Launcher);
    append(errorLine(QDate::currentDate()), MessageLevel::Error);
    append(tr("[INFO] A harmless message..."), MessageLevel::Info);
    append(tr("[WARN] A not so spooky warning."), MessageLevel::Warning);
    append(tr("[DEBUG] A secret debugging message..."), MessageLevel::Debug);
    append(tr("[FATAL] A terrifying fatal error!"), MessageLevel::Fatal);
    // Brings the view back to the first line after the text has been rebuilt.
    m_ui->consolePreview->moveCursor(QTextCursor::Start);
}
