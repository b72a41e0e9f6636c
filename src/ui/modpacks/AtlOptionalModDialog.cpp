// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlOptionalModDialog.h"
#include "ui_AtlOptionalModDialog.h"

#include "ui/common/CustomMessageBox.h"
#include "ui/common/InputDialogs.h"
#include "ui/common/NameDelegate.h"
#include "ui/common/PlainToolTips.h"
#include "ui/common/ReadableText.h"
#include "ui/modpacks/AtlOptionalModListModel.h"

namespace {

// Lets the player pick optional mods in a tree view. The model holds the choice, and the buttons
// act on it, so the dialog keeps no selection of its own. The delegate limits the width of
// columns, keeps the pack's colours readable and redirects keys to the check box. After the dialog
// is accepted, the caller fetches the names through getResult().
class PackColourDelegate : public NameDelegate
{
public:
    using NameDelegate::NameDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QSize size = NameDelegate::sizeHint(option, index);
        // In a view that is 600 pixels wide, a name of 450 pixels gets 300.
        return {std::min(size.width(), option.widget->width() / 2), size.height()}; // leaves room for the description
    }

protected:
    /// Lets the space bar toggle the row even if its name was clicked.
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        // Only the first column has a check state, so key presses are handled as if they came from
        // there. Mouse events keep their own cell.
        const bool isKey = event->type() == QEvent::KeyPress;
        return NameDelegate::editorEvent(event, model, option, isKey ? index.siblingAtColumn(0) : index);
    }
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        // Must be read before the base call, which can replace the text colour with the one from
        // the model.
        const QColor usual = option->palette.color(QPalette::Text);
        NameDelegate::initStyleOption(option, index);
        makeTextReadable(*option, usual);
    }
};

} // namespace

AtlOptionalModDialog::AtlOptionalModDialog(QWidget* parent, const ATLauncher::PackVersion& version,
                                           const QList<ATLauncher::VersionMod>& mods)
    : Dialog(parent), m_model(new AtlOptionalModListModel(this, version, mods))
{
    // A local form is enough, as the dialog owns the widgets after setupUi().
    Ui::AtlOptionalModDialog form;
    form.setupUi(this);
    form.treeView->setSortingEnabled(false);
    form.treeView->setUniformRowHeights(true);
    form.treeView->setItemDelegate(new PackColourDelegate(this));
    form.treeView->setModel(m_model);
    // The first two columns follow the size hints, and the description takes the rest.
    form.treeView->setResizeModes({QHeaderView::ResizeToContents, QHeaderView::ResizeToContents, QHeaderView::Stretch});
    PlainToolTips::installOn(form.treeView);

    connect(form.shareCodeButton, &QPushButton::clicked, this, &AtlOptionalModDialog::useShareCode);
    connect(form.selectRecommendedButton, &QPushButton::clicked, m_model, &AtlOptionalModListModel::selectRecommended);
    connect(form.clearAllButton, &QPushButton::clicked, m_model, &AtlOptionalModListModel::clearAll);
    connect(form.installButton, &QPushButton::clicked, this, &QDialog::accept);
}

QStringList AtlOptionalModDialog::getResult() const
{
    return m_model->getResult();
}

// The model loads the code in the background, so the check marks change some time after this
// returns.
void AtlOptionalModDialog::useShareCode()
{
    const QString title = tr("Select a share code");
    const auto code = InputDialogs::getText(this, title, tr("Share code:"));
    // No value ends this silently, while an empty text gets a warning.
    if (!code)
        return;
    if (code->isEmpty())
        CustomMessageBox::showMessage(this, title, tr("No share code specified!"), QMessageBox::Warning);
    else
        m_model->useShareCode(*code);
}
