// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"
#include "ui/common/InstallVersionDialog.h"

class BaseInstance;
namespace Meta {
class VersionList;
}

namespace Java {

class Metadata;

/// Downloads and installs the Java runtime that the player selects. Closes afterwards, even if that failed.
class InstallDialog : public InstallVersionDialog
{
    Q_OBJECT

public:
    /// Recommends the Java versions that the game of `instance` needs or, if that is null, those that any version of
    /// the game needs. `pageUid` is the vendor's package to show first, or empty.
    InstallDialog(const QString& pageUid, BaseInstance* instance, QWidget* parent = nullptr);

    QList<BasePage*> getPages() override;
    QString dialogTitle() override;

public slots:
    void done(int result) override;

protected:
    VersionSelectWidget* versionSelector(BasePage* page) const override;
    void refresh() override;

private:
    void updateRecommendedMajors(BaseInstance* instance);
    void setRecommendedMajors(const QStringList& majors);
    /// Returns an error message, or an empty text.
    QString install(const std::shared_ptr<Metadata>& runtime);

    Task::Ptr m_recommendationLoad;
};

/// The major versions in the list, as "Java 17".
QStringList getRecommendedJavaVersionsFromVersionList(const std::shared_ptr<Meta::VersionList>& list);

} // namespace Java
