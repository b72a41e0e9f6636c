// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaWizardPage.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "ui/settings/JavaWizardWidget.h"

#include <QVBoxLayout>

// Wizard page that leaves the questions and the testing of Java to its one child widget and writes
// the answers to the global settings. The wizard calls initializePage() to load the stored values,
// and validatePage() when the player moves on; a false result keeps the page open.
JavaWizardPage::JavaWizardPage(QWidget* parent) : BaseWizardPage(parent), m_java(new JavaWizardWidget(this))
{
    setObjectName("javaPage");
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_java);
    retranslate();
}

void JavaWizardPage::refresh()
{
    m_java->refresh();
}

void JavaWizardPage::initializePage()
{
    m_java->initialize();
}

void JavaWizardPage::retranslate()
{
    setTitle(tr("Java"));
    setSubTitle(tr("Please select how much memory to allocate to instances and if %1 should manage Java automatically "
                   "or manually.")
                    .arg(BuildConfig.displayName));
    m_java->retranslate();
}

bool JavaWizardPage::validatePage()
{
    const JavaWizardWidget::ValidationStatus decision = m_java->validate();

    SettingsObject* settings = AppServices::instance()->settings();
    settings->set("AutomaticJavaSwitch", m_java->autoDetectJava());
    settings->set("AutomaticJavaDownload", m_java->autoDownloadJava());
    settings->set("UserAskedAboutAutomaticJavaDownload", true);
    // The choices about automatic Java are stored by now even if the page stays open, but the path
    // and the limits are not.
    if (decision == JavaWizardWidget::Blocked)
        return false;

    // After JavaSkipped the previously stored path stays, so a Java that failed its test never
    // replaces it.
    if (decision == JavaWizardWidget::AllValid)
        settings->set("JavaPath", m_java->javaPath());
    settings->set("MinMemAlloc", m_java->minHeapSize());
    settings->set("MaxMemAlloc", m_java->maxHeapSize());
    if (m_java->permGenEnabled())
        settings->set("PermGen", m_java->permGenSize());
    else
        settings->reset("PermGen");
    return true;
}
