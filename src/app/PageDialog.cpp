// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/PageDialog.h"

#include "core/BuildConfig.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/PageContainer.h"

#include <QCloseEvent>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QScrollArea>
#include <QVBoxLayout>

// Shows the pages of a provider in one container and closes with approval once the container has
// agreed. OK and closing the window both pass through handleClose, which asks the container and
// then emits applied; Cancel goes straight to reject and skips both. The texts are set at the end
// of the constructor, when the buttons and the provider that they need are in place.
PageDialog::PageDialog(BasePageProvider* provider, const QString& defaultPageId, QWidget* parent)
    : Dialog(parent, "PagedGeometry")
    , m_provider(provider)
    , m_container(new PageContainer(provider, defaultPageId, this))
    , m_buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help))
{
    // A hidden default button, so that Enter does not close the dialog while the player types into a page.
    auto* noButton = new QPushButton(this);
    noButton->setDefault(true);
    noButton->hide();

    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(noButton);
    layout->addWidget(m_container);

    m_buttons->button(QDialogButtonBox::Help)->setEnabled(!BuildConfig.helpURL.isEmpty());
    m_buttons->setContentsMargins(0, 0, 6, 6);
    m_container->addButtons(m_buttons);
    connect(m_buttons, &QDialogButtonBox::accepted, this, &PageDialog::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &PageDialog::reject);
    connect(m_buttons, &QDialogButtonBox::helpRequested, m_container, &PageContainer::help);
    retranslate();
}

void PageDialog::retranslate()
{
    setWindowTitle(m_provider->dialogTitle());
    m_buttons->button(QDialogButtonBox::Ok)->setText(tr("&OK"));
    m_buttons->button(QDialogButtonBox::Cancel)->setText(tr("&Cancel"));
    m_buttons->button(QDialogButtonBox::Help)->setText(tr("Help"));
}

// Searches the children of the container at any depth. An unknown name changes nothing.
void PageDialog::focusField(const QString& name)
{
    auto* const field = m_container->findChild<QWidget*>(name);
    if (!field)
        return;
    field->setFocus();
    const auto scrollThere = [field] { // called when the pages have their size
        // Goes up to the top instead of stopping at the first scroll area, because areas may be
        // nested and each has to bring the field into view.
        for (QWidget* parent = field->parentWidget(); parent; parent = parent->parentWidget()) {
            if (auto* const area = qobject_cast<QScrollArea*>(parent))
                area->ensureWidgetVisible(field);
        }
    };
    // Runs in the next round of the event loop, and is dropped if the field is deleted before.
    QMetaObject::invokeMethod(field, scrollThere, Qt::QueuedConnection);
}

void PageDialog::accept()
{
    if (handleClose())
        Dialog::accept();
}

void PageDialog::closeEvent(QCloseEvent* event)
{
    // After a refusal the event has to be ignored, or the window would close in spite of it.
    if (handleClose())
        Dialog::closeEvent(event);
    else
        event->ignore();
}

bool PageDialog::handleClose()
{
    qDebug() << "Paged dialog close requested";
    if (!m_container->prepareToClose())
        return false;

    qDebug() << "Paged dialog close approved";
    // Listeners run while the dialog is still open, before the base class closes it.
    emit applied();
    return true;
}
