// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QAbstractItemModel>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextCharFormat>
#include <QTimer>

/// Shows the lines of a log model, with the font and colours that it gives them. Lines that the model drops stay.
/// While the view is scrolled to its end, it follows new lines. These come up to 50 times a second, together: a game
/// may write thousands, and the layout of each alone takes longer than that of a hundred at once.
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
    struct Line
    {
        QString text;
        int look;
    };

    void repopulate();
    void rowsInserted(const QModelIndex& parent, int first, int last);
    int lookOf(const QModelIndex& line);
    bool isAtEnd() const;
    void showNewLines();
    void insertNewLines();

    QPointer<QAbstractItemModel> m_model;
    QList<Look> m_looks; ///< a log has few
    QList<Line> m_newLines;
    QTimer m_newLinesTimer;
    bool m_follow = false;
    bool m_colorLines = true;
};
