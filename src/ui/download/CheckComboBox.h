// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QComboBox>

/// A combo box with a check box for each entry. When closed, it shows the checked texts in the order of checking.
/// Entries are identified by their text, so they stay checked when their row is removed and comes back.
class CheckComboBox : public QComboBox
{
    Q_OBJECT

public:
    explicit CheckComboBox(QWidget* parent = nullptr);

    /// Use this instead of `setModel()`. The model may get the rows of `checked` texts later.
    void setSourceModel(QAbstractItemModel* model, const QStringList& checked = {});

    QStringList checkedItems() const;
    Qt::CheckState itemCheckState(int row) const;
    void setItemCheckState(int row, Qt::CheckState state);
    void toggleCheckState(int row);

    /// Shown when nothing is checked.
    QString defaultText() const { return m_defaultText; }
    void setDefaultText(const QString& text);
    QString separator() const { return m_separator; }
    void setSeparator(const QString& separator);

    /// Keeps the popup open after a click on an entry, so that the player can check more.
    void hidePopup() override;

public slots:
    /// Checks these items. Others keep their state.
    void setCheckedItems(const QStringList& items);

signals:
    void checkedItemsChanged(const QStringList& items);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QString shownText() const;
    void updateText();
    void emitCheckedItemsChanged();
    bool filterKey(const QObject* watched, const QKeyEvent& event);

    QString m_defaultText;
    QString m_separator = ", ";
    bool m_entryPressed = false;
};
