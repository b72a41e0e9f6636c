// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/NameDelegate.h"
#include "ui/common/TextBrowser.h"

/// For a text of one line, however long: Return ends it.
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

/// Paints an item as a tile: its icon, the name below it in as many lines as it needs and, on an instance, badges that
/// tell how it is doing. Names can be edited in place.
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
    /// Comes before the model has the new name.
    void textChanged(QString before, QString after) const;

private slots:
    void editingDone();
};
