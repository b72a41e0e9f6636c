// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LanguageSelectionWidget.h"

#include "appearance/TranslationsModel.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "ui/common/LabelLinks.h"
#include "ui/common/PlainToolTips.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QTreeView>
#include <QVBoxLayout>

// Shows the translations model as a list and keeps the current row and the launcher's language in
// step, both ways. A row chosen by the player goes to the model through languageRowChanged(); a
// changed setting or changed rows come back through languageSettingChanged(). The widgets must
// exist before the list is connected and the texts are set.
LanguageSelectionWidget::LanguageSelectionWidget(QWidget* parent)
    : QWidget(parent), m_languages(AppServices::instance()->translations())
{
    createWidgets();
    showLanguages();
    retranslate();

    SettingsObject* const settings = AppServices::instance()->settings();
    // Set before connecting, so that showing the stored value does not count as a change by the
    // player.
    m_formatCheckbox->setChecked(settings->get("UseSystemLocale").toBool());
    connect(m_formatCheckbox, &QCheckBox::toggled, m_languages, &TranslationsModel::setUseSystemLocale);
    connect(settings->getSetting("Language").get(), &Setting::SettingChanged, this,
            &LanguageSelectionWidget::languageSettingChanged);
}

void LanguageSelectionWidget::createWidgets()
{
    m_languageView = new QTreeView(this);
    m_languageView->setObjectName("languageView");
    m_languageView->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_languageView->setAlternatingRowColors(true);
    m_languageView->setRootIsDecorated(false);
    m_languageView->setItemsExpandable(false);
    m_languageView->setWordWrap(true);
    PlainToolTips::installOn(m_languageView); // a translator's file may have any name
    m_languageView->header()->setCascadingSectionResizes(true);
    m_languageView->header()->setStretchLastSection(false);

    m_helpUsLabel = new QLabel(this);
    m_helpUsLabel->setObjectName("helpUsLabel");
    m_helpUsLabel->setWordWrap(true);
    m_helpUsLabel->setTextInteractionFlags(Qt::LinksAccessibleByMouse);
    // The text is a link, which would lead nowhere without an address.
    m_helpUsLabel->setHidden(BuildConfig.translationsURL.isEmpty());
    enableLinks(m_helpUsLabel);

    m_formatCheckbox = new QCheckBox(this);
    m_formatCheckbox->setObjectName("formatCheckbox");

    auto* layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_languageView);
    layout->addWidget(m_helpUsLabel);
    layout->addWidget(m_formatCheckbox);
}

void LanguageSelectionWidget::showLanguages()
{
    // Connected before the view, which makes a neighbour of the removed row the current one.
    connect(m_languages, &QAbstractItemModel::rowsAboutToBeRemoved, this, [this] { m_isLosingRows = true; });
    m_languageView->setModel(m_languages);
    m_languageView->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    // The first column takes the space that the others leave. This needs the model to be set, as
    // the section does not exist before.
    m_languageView->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    // Selects the row before currentRowChanged is connected, so opening the list does not select a
    // language.
    languageSettingChanged();

    // Connected after the view, so its own handling of the removal is over. The flag is cleared
    // last, because moving back to the right row also emits currentRowChanged.
    connect(m_languages, &QAbstractItemModel::rowsRemoved, this, [this] {
        languageSettingChanged();
        m_isLosingRows = false;
    });
    // A language that was not listed before may have appeared, and can now be selected.
    connect(m_languages, &QAbstractItemModel::rowsInserted, this, &LanguageSelectionWidget::languageSettingChanged);
    // setModel() creates the selection model, so this connection has to come after it.
    connect(m_languageView->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &LanguageSelectionWidget::languageRowChanged);
}

QString LanguageSelectionWidget::getSelectedLanguageKey() const
{
    return m_languages->selectedIndex().data(Qt::UserRole).toString();
}

void LanguageSelectionWidget::retranslate()
{
    m_helpUsLabel->setText(tr("Don't see your language or the quality is poor?<br/><a href=\"%1\">Help us with "
                              "translations!</a>")
                               .arg(BuildConfig.translationsURL));
    m_formatCheckbox->setText(tr("Use system regional standards"));
}

void LanguageSelectionWidget::languageRowChanged(const QModelIndex& current)
{
    const QString key = current.data(Qt::UserRole).toString();
    // The key comparison also ends the circle: when languageSettingChanged() moves the current row
    // to the model's language, nothing is selected again. A row that becomes current only because
    // others are removed must not switch the language.
    if (m_isLosingRows || !current.isValid() || key == m_languages->selectedLanguage())
        return;
    m_languages->selectLanguage(key);
    m_languages->updateLanguage(key);
}

void LanguageSelectionWidget::languageSettingChanged()
{
    // If the language is not listed, the index is invalid and no row is current;
    // languageRowChanged() ignores that.
    m_languageView->setCurrentIndex(m_languages->selectedIndex());
}
