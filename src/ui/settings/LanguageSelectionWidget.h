// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

class QCheckBox;
class QLabel;
class QModelIndex;
class QTreeView;
class TranslationsModel;

/// The list of languages. Choosing one translates the whole launcher at once. The page with the list stores the choice.
class LanguageSelectionWidget : public QWidget
{
    Q_OBJECT

public:
    explicit LanguageSelectionWidget(QWidget* parent = nullptr);

    /// Empty when the launcher's language is not listed. Do not store that, as it would replace the player's choice.
    QString getSelectedLanguageKey() const;
    void retranslate();

private:
    void createWidgets();
    void showLanguages();
    void languageRowChanged(const QModelIndex& current);
    void languageSettingChanged();

    TranslationsModel* const m_languages;
    QTreeView* m_languageView;
    QLabel* m_helpUsLabel;
    QCheckBox* m_formatCheckbox;
    bool m_isLosingRows = false;
};
