// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlUserInteractionSupport.h"

#include <QObject>
#include <QPointer>
#include <QWidget>

/// Shows the questions of an ATLauncher installation as dialogs.
class AtlUserInteractionSupportImpl : public QObject, public ATLauncher::UserInteractionSupport
{
    Q_OBJECT

public:
    /// The dialogs open above the progress dialog of the installation or, without one, above the parent.
    explicit AtlUserInteractionSupportImpl(QWidget* parent) : m_parent(parent) {}

    std::optional<QStringList> chooseOptionalMods(const ATLauncher::PackVersion& version,
                                                  QList<ATLauncher::VersionMod> mods) override;
    QString chooseVersion(std::shared_ptr<Meta::VersionList> versions, QString gameVersion) override;
    void displayMessage(QString message) override;

private:
    QWidget* window() const;

    const QPointer<QWidget> m_parent;
};
