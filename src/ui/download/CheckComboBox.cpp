// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/CheckComboBox.h"

#include <QAbstractItemView>
#include <QIdentityProxyModel>
#include <QKeyEvent>
#include <QStylePainter>
#include <QStyledItemDelegate>

#include <utility>

namespace {

/// Adds a check box to each row of another model.
class CheckComboModel : public QIdentityProxyModel
{
public:
    // The checked texts needn't be in the source model yet; a row that arrives later with such a
    // text appears checked.
    CheckComboModel(const QStringList& checked, QObject* parent) : QIdentityProxyModel(parent), m_checked(checked) {}

    const QStringList& checkedTexts() const { return m_checked; }

    Qt::ItemFlags flags(const QModelIndex& index) const override
    {
        return QIdentityProxyModel::flags(index) | Qt::ItemIsUserCheckable;
    }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const QVariant text = QIdentityProxyModel::data(index, Qt::DisplayRole);
        if (role == Qt::CheckStateRole)
            return m_checked.contains(text.toString()) ? Qt::Checked : Qt::Unchecked;
        // Withholds all other roles, so icons, tooltips or user data of the source model can't be
        // read through the combo box.
        return role == Qt::DisplayRole ? text : QVariant();
    }

    bool setData(const QModelIndex& index, const QVariant& value, int role) override
    {
        if (role != Qt::CheckStateRole)
            return QIdentityProxyModel::setData(index, value, role);
        const QString text = index.data().toString();
        // Anything but Checked, including PartiallyChecked, removes the text. Checks stay in this
        // model and are not written to the source.
        if (value.toInt() != Qt::Checked)
            m_checked.removeOne(text);
        else if (!m_checked.contains(text))
            m_checked.append(text);
        // CheckComboBox listens for this role to refresh its text and emit checkedItemsChanged.
        emit dataChanged(index, index, {Qt::CheckStateRole});
        return true;
    }

private:
    // Holds texts, not rows, so checks survive when rows are inserted, removed or moved, and rows
    // with equal texts share one check. New texts go to the end, which gives the order in
    // checkedItems().
    QStringList m_checked;
};

/// Adds space between the rows, as their check boxes would touch each other.
class CheckComboDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(0, 8);
    }
};

} // namespace

CheckComboBox::CheckComboBox(QWidget* parent) : QComboBox(parent)
{
    // Key and mouse events of the popup can arrive at the list, its window or its viewport, and
    // those of the closed box at the combo box itself.
    for (QObject* watched : std::initializer_list<QObject*>{view(), view()->window(), view()->viewport(), this})
        watched->installEventFilter(this);
    setItemDelegate(new CheckComboDelegate(this));
    // `activated` is also emitted when the current entry is chosen again, so the same entry can be
    // checked and then unchecked.
    connect(this, &QComboBox::activated, this, &CheckComboBox::toggleCheckState);
}

void CheckComboBox::setSourceModel(QAbstractItemModel* model, const QStringList& checked)
{
    auto* checks = new CheckComboModel(checked, this);
    // Doesn't take ownership: the caller must keep the source model alive while it is in use.
    checks->setSourceModel(model);
    setModel(checks); // deletes the previous model
    connect(checks, &QAbstractItemModel::rowsInserted, this, &CheckComboBox::emitCheckedItemsChanged);
    connect(checks, &QAbstractItemModel::rowsRemoved, this, &CheckComboBox::emitCheckedItemsChanged);
    connect(checks, &QAbstractItemModel::dataChanged, this,
            [this](const QModelIndex&, const QModelIndex&, const QList<int>& roles) {
                if (roles.contains(Qt::CheckStateRole))
                    emitCheckedItemsChanged();
            });
    updateText();
}

QStringList CheckComboBox::checkedItems() const
{
    const auto* checks = dynamic_cast<const CheckComboModel*>(model());
    // Before setSourceModel the box still has Qt's default model, and nothing is checked.
    return checks ? checks->checkedTexts() : QStringList();
}

QString CheckComboBox::shownText() const
{
    const QStringList checked = checkedItems();
    return checked.isEmpty() ? m_defaultText : checked.join(m_separator);
}

void CheckComboBox::updateText()
{
    setAccessibleDescription(shownText()); // otherwise screen readers only read the current entry
    update();
}

void CheckComboBox::emitCheckedItemsChanged()
{
    updateText();
    emit checkedItemsChanged(checkedItems());
}

// Adds checks and leaves existing ones alone. For an unknown text findText gives -1, and setting
// data on that row does nothing.
void CheckComboBox::setCheckedItems(const QStringList& items)
{
    for (const QString& item : items)
        setItemCheckState(findText(item), Qt::Checked);
}

Qt::CheckState CheckComboBox::itemCheckState(int row) const
{
    return itemData(row, Qt::CheckStateRole).value<Qt::CheckState>();
}

void CheckComboBox::setItemCheckState(int row, Qt::CheckState state)
{
    setItemData(row, state, Qt::CheckStateRole);
}

void CheckComboBox::toggleCheckState(int row)
{
    setItemCheckState(row, itemCheckState(row) == Qt::Unchecked ? Qt::Checked : Qt::Unchecked);
}

void CheckComboBox::setDefaultText(const QString& text)
{
    m_defaultText = text;
    // Reserves room for the default text, which is not an entry and so wouldn't count towards the
    // width.
    setMinimumContentsLength(int(text.size()));
    updateText();
}

void CheckComboBox::setSeparator(const QString& separator)
{
    m_separator = separator;
    updateText();
}

// Qt calls this after an entry is chosen. A press on an entry has set m_entryPressed, which
// cancels one such call and keeps the popup open for further choices.
void CheckComboBox::hidePopup()
{
    if (!std::exchange(m_entryPressed, false))
        QComboBox::hidePopup();
}

bool CheckComboBox::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: {
        // The popup handles Return on this event already, and would choose its current entry.
        const int key = static_cast<QKeyEvent*>(event)->key();
        return watched != this && (key == Qt::Key_Return || key == Qt::Key_Enter);
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        return filterKey(watched, *static_cast<QKeyEvent*>(event));
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: { // sent for the second of two quick clicks
        const QWidget* entries = view()->viewport();
        // Converts from global coordinates, as the watched widgets have different origins. A press
        // beside the entries gives false, and the popup may close.
        const QPoint position = entries->mapFromGlobal(static_cast<QMouseEvent*>(event)->globalPosition().toPoint());
        m_entryPressed = watched != this && entries->rect().contains(position) && view()->indexAt(position).isValid();
        return false;
    }
    case QEvent::Wheel:
        // On the closed box the wheel would change the current entry and emit `activated`, and so
        // toggle its check. In the popup it still scrolls.
        return watched == this;
    default:
        return false;
    }
}

bool CheckComboBox::filterKey(const QObject* watched, const QKeyEvent& event)
{
    switch (event.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
        // On the closed box the arrows open the popup instead of changing the entry, and the
        // release is swallowed too. In the popup they move through the list as usual.
        if (watched == this && event.type() == QEvent::KeyPress)
            showPopup();
        return watched == this;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // Calls the base class directly, so that m_entryPressed can't keep the popup open. No
        // check is changed.
        QComboBox::hidePopup();
        return true;
    case Qt::Key_Escape:
        QComboBox::hidePopup();
        return false;
    default:
        return false;
    }
}

void CheckComboBox::keyPressEvent(QKeyEvent* event)
{
    // Blocks `activated`, which would check every entry that a key selects in the closed box.
    const QSignalBlocker blocker(this);
    QComboBox::keyPressEvent(event);
}

void CheckComboBox::paintEvent(QPaintEvent*)
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    // Replaces the current entry, which the base class would show, with the checked texts, cut to
    // the style's own text field: 102 pixels leave 100 for the text.
    option.currentText = fontMetrics().elidedText(shownText(), Qt::ElideRight, field.width() - 2);

    QStylePainter painter(this);
    painter.setPen(palette().color(QPalette::Text));
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}
