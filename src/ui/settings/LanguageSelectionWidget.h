// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWidget>

class QCheckBox;
class QLabel;
class QModelIndex;
class QTreeView;

/// The list of languages. Choosing one translates the whole launcher at once; whoever shows the list stores the choice.
class LanguageSelectionWidget : public QWidget
{
    Q_OBJECT

public:
    explicit LanguageSelectionWidget(QWidget* parent = nullptr);

    /// Empty when no language of the list is selected. Never store that: it would replace the player's choice.
    QString getSelectedLanguageKey() const;
    void retranslate();

private:
    void languageRowChanged(const QModelIndex& current, const QModelIndex& previous);
    void languageSettingChanged();

    QTreeView* m_languageView;
    QLabel* m_helpUsLabel;
    QCheckBox* m_formatCheckbox;
};
