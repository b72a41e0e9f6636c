// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QAbstractItemModel>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextCharFormat>
#include <QTimer>

/// Shows the lines of a log model, with the font and colours that it gives them. Such a model adds lines at its end and
/// drops the oldest. While the view is scrolled to its end, it follows new lines. The text changes at most 50 times a
/// second: a game may write thousands of lines, and the layout of a single one takes longer than that of a hundred at
/// once.
class LogView : public QPlainTextEdit
{
    Q_OBJECT

public:
    explicit LogView(QWidget* parent = nullptr);

    virtual void setModel(QAbstractItemModel* model);
    QAbstractItemModel* model() const { return m_model; }

public slots:
    void setWordWrap(bool wrapping);
    void setColorLines(bool colorLines);
    /// From the cursor on, and once around the end of the text.
    void findNext(const QString& what, bool reverse);
    void scrollToBottom();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Look
    {
        QVariant font;
        QVariant foreground;
        QVariant background;
        QTextCharFormat format;
    };

    void repopulate();
    void rowsRemoved(const QModelIndex& parent, int first, int last);
    void updateSoon();
    void updateLines();
    void removeDroppedLines();
    void insertNewLines();
    void insertLine(QTextCursor& end, const QModelIndex& line);
    int lookOf(const QModelIndex& line);
    bool isAtEnd() const;

    QPointer<QAbstractItemModel> m_model;
    QList<Look> m_looks;   ///< a log has few
    int m_shownRows = 0;   ///< of the model, from its first on
    int m_droppedRows = 0; ///< which the model no longer has, but the text still begins with
    QTimer m_updateTimer;
    bool m_follow = false;
    bool m_colorLines = true;
};
