// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QWizard>

class BaseWizardPage;

/// The wizard of a first start, for settings that the launcher cannot choose by itself. The caller adds the pages.
class SetupWizard : public QWizard
{
    Q_OBJECT

public:
    explicit SetupWizard(QWidget* parent = nullptr);

    /// Null when there is no such page, or it is no `BaseWizardPage`.
    BaseWizardPage* getBasePage(int id) const;
    BaseWizardPage* getCurrentBasePage() const { return getBasePage(currentId()); }

protected:
    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void retranslate();
    void pageChanged(int id);
    void refreshCurrentPage();
    void updateMinimumSize();
};
