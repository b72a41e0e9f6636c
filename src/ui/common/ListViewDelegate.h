// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/NameDelegate.h"
#include "ui/common/TextBrowser.h"

/// Edits a single line of text, which may wrap. Return ends the editing.
class NoReturnTextEdit : public TextEditor
{
    Q_OBJECT

public:
    using TextEditor::TextEditor;

signals:
    void editingDone();

protected:
    bool event(QEvent* event) override;
};

/// Paints an item as a tile: its icon, its full name below and, for an instance, a badge with its state. Names can be
/// edited in place.
class ListViewDelegate : public NameDelegate
{
    Q_OBJECT

public:
    enum AdditionalRoles { TileProgressValueRole = 257, TileProgressMaximumRole = 258 };

    explicit ListViewDelegate(QObject* parent = nullptr);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;

signals:
    /// Emitted before the model gets the new name.
    void textChanged(QString before, QString after) const;

private slots:
    void editingDone();
};
