// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/BaseVersionList.h"
#include "ui/common/BasePage.h"

#include <QWidget>

class VersionSelectWidget;
namespace Java {
class VersionList;
}

/// The Java runtimes that one vendor offers for this machine: first the major version, then the build.
class InstallJavaPage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    /// `id` is the vendor's package in the metadata index.
    InstallJavaPage(const QString& id, const QString& iconName, const QString& name, QWidget* parent = nullptr);

    QString id() const override { return m_uid; }
    QString displayName() const override { return m_name; }
    QIcon icon() const override { return QIcon::fromTheme(m_iconName); }
    void openedImpl() override;

    VersionSelectWidget* runtimes() const { return m_javaVersionSelect; }
    /// Shows the runtimes of this major version.
    void setSelectedVersion(const BaseVersion::Ptr& version);
    /// Reloads both lists from the service.
    void refresh();

public slots:
    void setRecommendedMajors(const QStringList& majors);
    /// Whether only the recommended major versions are shown, if there are any.
    void setRecommend(bool recommend);

private:
    VersionSelectWidget* addSelector(const QString& emptyText, int stretch);
    void recommendedFilterChanged();

    const QString m_uid;
    const QString m_iconName;
    const QString m_name;
    bool m_loaded = false;
    VersionSelectWidget* m_majorVersionSelect;
    VersionSelectWidget* m_javaVersionSelect;
    BaseVersion::Ptr m_majorVersion; ///< whose runtimes are shown
    Java::VersionList* m_runtimes = nullptr;
    QStringList m_recommendedMajors; ///< "Java 17"
    bool m_recommend = true;
};
