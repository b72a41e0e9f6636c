// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/SetupWizard.h"

#include "core/BuildConfig.h"
#include "ui/common/WindowState.h"
#include "ui/settings/BaseWizardPage.h"

#include <QPushButton>

namespace {

constexpr QSize minWizardSize(300, 400);

} // namespace

SetupWizard::SetupWizard(QWidget* parent) : QWizard(parent)
{
    setObjectName("SetupWizard");
    resize(QSize(620, 660).boundedTo(WindowState::maxWindowSize(*this)));
    setMinimumSize(minWizardSize);
    setWizardStyle(ClassicStyle); // the same on every system
    setOptions(NoCancelButton | IndependentPages | HaveCustomButton1);
    retranslate();
    connect(this, &QWizard::currentIdChanged, this, &SetupWizard::pageChanged);
    connect(this, &QWizard::customButtonClicked, this, &SetupWizard::refreshCurrentPage);
}

BaseWizardPage* SetupWizard::getBasePage(int id) const
{
    return qobject_cast<BaseWizardPage*>(page(id));
}

void SetupWizard::retranslate()
{
    setButtonText(NextButton, tr("&Next >"));
    setButtonText(BackButton, tr("< &Back"));
    setButtonText(FinishButton, tr("&Finish"));
    setButtonText(CustomButton1, tr("&Refresh"));
    setWindowTitle(tr("%1 Quick Setup").arg(BuildConfig.displayName));
}

void SetupWizard::pageChanged(int id)
{
    BaseWizardPage* const page = getBasePage(id);
    if (!page)
        return;
    QList<WizardButton> layout{Stretch, BackButton, NextButton, FinishButton};
    if (page->wantsRefreshButton())
        layout.prepend(CustomButton1);
    setButtonLayout(layout);

    // Enter must open the next page, even if the first widget of this one is a button.
    if (qobject_cast<QPushButton*>(focusWidget()))
        button(nextId() < 0 ? FinishButton : NextButton)->setFocus();
}

void SetupWizard::refreshCurrentPage()
{
    if (BaseWizardPage* const page = getCurrentBasePage())
        page->refresh();
}

bool SetupWizard::event(QEvent* event)
{
    const bool isHandled = QWizard::event(event);
    if (event->type() == QEvent::LayoutRequest)
        updateMinimumSize();
    return isHandled;
}

/// Keeps texts from being cut off: when a window has a minimum size, Qt ignores that of the page in it.
void SetupWizard::updateMinimumSize()
{
    const QWidget* contents = currentPage();
    while (contents && contents->parentWidget() != this)
        contents = contents->parentWidget();
    if (contents)
        setMinimumSize(contents->minimumSizeHint().expandedTo(minWizardSize));
}

void SetupWizard::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        retranslate();
    QWizard::changeEvent(event);
}
