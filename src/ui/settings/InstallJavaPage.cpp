// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/InstallJavaPage.h"

#include "core/AppServices.h"
#include "java/JavaVersionList.h"
#include "meta/Index.h"
#include "meta/Version.h"
#include "meta/VersionList.h"
#include "ui/common/VersionSelectWidget.h"

#include <QHBoxLayout>

// Links two selectors: the first lists the major versions in a metadata package, and choosing one
// fills the second with its runtimes. The first list is handed over only when the page is first
// opened. From then on, the selection signal drives setSelectedVersion, which builds a new runtime
// list whenever the major version changes. The recommended majors and the switch for them may be
// set in either order, as both setters compute the same filter again.
InstallJavaPage::InstallJavaPage(const QString& id, const QString& iconName, const QString& name, QWidget* parent)
    : QWidget(parent), m_uid(id), m_iconName(iconName), m_name(name)
{
    setObjectName("VersionSelectWidget");
    auto* layout = new QHBoxLayout(this);
    layout->setObjectName("horizontalLayout");
    layout->setContentsMargins(0, 0, 0, 0);
    m_majorVersionSelect = addSelector(tr("No Java versions are currently available in the meta."), 1);
    m_javaVersionSelect = addSelector(tr("No Java versions are currently available for your OS."), 4);
    connect(m_majorVersionSelect, &VersionSelectWidget::selectedVersionChanged, this,
            &InstallJavaPage::setSelectedVersion);
}

VersionSelectWidget* InstallJavaPage::addSelector(const QString& emptyText, int stretch)
{
    auto* selector = new VersionSelectWidget(this);
    selector->setEmptyString(""); // no text before the list was loaded
    selector->setEmptyErrorString(tr("Couldn't load or download the Java version lists!"));
    // Needs the layout that the constructor has created. The stretch factors 1 and 4 leave most of
    // the width to the runtimes.
    static_cast<QHBoxLayout*>(layout())->addWidget(selector, stretch);
    connect(selector, &VersionSelectWidget::loadFinished, selector,
            [selector, emptyText] { selector->setEmptyString(emptyText); });
    return selector;
}

void InstallJavaPage::openedImpl()
{
    if (m_loaded)
        return;
    // Records that the list was handed over, not that it could be loaded; opening the page again
    // does not retry, but refresh does.
    m_loaded = true;
    // The metadata index owns the list.
    Meta::VersionList* const majors = AppServices::instance()->metadataIndex()->get(m_uid).get();
    majors->setProvidedRoles(
        {BaseVersionList::JavaMajorRole, BaseVersionList::RecommendedRole, BaseVersionList::VersionPointerRole});
    m_majorVersionSelect->initialize(majors);
}

void InstallJavaPage::setSelectedVersion(const BaseVersion::Ptr& version)
{
    const auto major = std::dynamic_pointer_cast<Meta::Version>(version);
    // A null version is ignored too, so the runtimes of the last major version stay visible when
    // the selection is lost.
    if (!major || major == m_majorVersion) // a refresh selects the same one again
        return;
    m_majorVersion = major;
    auto* runtimes = new Java::VersionList(major, this);
    // Removes the text that an earlier load has set, which would otherwise claim that there are no
    // runtimes while the new list is still loading.
    m_javaVersionSelect->setEmptyString("");
    m_javaVersionSelect->initialize(runtimes);
    // The old list is deleted only after the selector has received the new one, so the selector is
    // never left with a deleted list. The first time, the old pointer is null and nothing is
    // deleted.
    delete std::exchange(m_runtimes, runtimes);
}

void InstallJavaPage::refresh()
{
    m_majorVersionSelect->loadList(true);
    m_javaVersionSelect->loadList(true);
}

void InstallJavaPage::setRecommendedMajors(const QStringList& majors)
{
    m_recommendedMajors = majors;
    recommendedFilterChanged();
}

void InstallJavaPage::setRecommend(bool recommend)
{
    m_recommend = recommend;
    recommendedFilterChanged();
}

void InstallJavaPage::recommendedFilterChanged()
{
    // An empty list stands for no restriction, so a switched-off recommendation and a lack of
    // recommended majors look the same.
    m_majorVersionSelect->setFilter(BaseVersionList::JavaMajorRole,
                                    Filters::equalsAny(m_recommend ? m_recommendedMajors : QStringList()));
}
