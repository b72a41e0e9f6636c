// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QComboBox>

/// A combo box of which several entries can be checked. Closed, it shows their texts in the order of checking.
/// An entry is known by its text, so it stays checked when its row goes and comes back.
class CheckComboBox : public QComboBox
{
    Q_OBJECT

public:
    explicit CheckComboBox(QWidget* parent = nullptr);

    /// The entries, to be used in place of `setModel()`. Those that are checked may get their rows later.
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

    /// Stays open when an entry was clicked, for further ones.
    void hidePopup() override;

public slots:
    /// Other entries keep their state.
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
