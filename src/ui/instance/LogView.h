// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QAbstractItemModel>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextCharFormat>
#include <QTimer>

/// Shows the lines of a log model with their font and colours. The model may only append lines and remove the oldest
/// ones. The view follows new lines while it is scrolled to the end. It updates the text at most 50 times a second, as
/// a game may write thousands of lines, and the layout is much faster for many lines at once.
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
    /// Searches from the cursor on, and then once from the other end of the text.
    void findNext(const QString& what, bool reverse);
    void scrollToBottom();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct LineFormat
    {
        QVariant font;
        QVariant foreground;
        QVariant background;
        QTextCharFormat format;
    };

    void repopulate();
    void rowsRemoved(const QModelIndex& parent, int first, int last);
    void scheduleUpdate();
    void updateLines();
    void removeDroppedLines();
    void insertNewLines();
    void insertLine(QTextCursor& end, const QModelIndex& line);
    int findOrAddFormat(const QModelIndex& line);
    bool isAtEnd() const;

    QPointer<QAbstractItemModel> m_model;
    QList<LineFormat> m_formats; ///< the different fonts and colours of the lines
    int m_shownRows = 0;         ///< number of the model's rows in the text, from the first on
    int m_droppedRows = 0;       ///< number of rows removed from the model that are still in the text
    QTimer m_updateTimer;
    bool m_follow = false;
    bool m_colorLines = true;
};
