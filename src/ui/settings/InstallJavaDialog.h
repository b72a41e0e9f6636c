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

/// Downloads a managed Java runtime that the player picks, and closes after the attempt, whatever came of it.
class InstallDialog : public InstallVersionDialog
{
    Q_OBJECT

public:
    /// Recommends what the game of `instance` needs, or without one what any version of the game does. `pageUid` is the
    /// vendor's package to show first, or empty.
    InstallDialog(const QString& pageUid, BaseInstance* instance, QWidget* parent = nullptr);

    QList<BasePage*> getPages() override;
    QString dialogTitle() override;

public slots:
    void done(int result) override;

protected:
    VersionSelectWidget* versionsOf(BasePage* page) const override;
    void refresh() override;

private:
    void recommendFor(BaseInstance* instance);
    void setRecommendedMajors(const QStringList& majors);
    /// Why it failed; empty when it did not.
    QString install(const std::shared_ptr<Metadata>& runtime);

    Task::Ptr m_recommendationLoad;
};

/// The major versions in the list, as "Java 17".
QStringList getRecommendedJavaVersionsFromVersionList(const std::shared_ptr<Meta::VersionList>& list);

} // namespace Java
