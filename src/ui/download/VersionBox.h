// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QComboBox>

/// The versions of a project, of which there can be thousands. Its popup has room for the longest. Where the box itself
/// is too narrow, it leaves out the name of the project first, and then the middle.
class VersionBox : public QComboBox
{
    Q_OBJECT

public:
    struct Version
    {
        QString label;
        QVariant id; ///< the data of its item
    };

    explicit VersionBox(QWidget* parent = nullptr);

    /// Without any signal. Where there are none, the player reads `textForNone`, whose data is `idForNone`.
    void setVersions(const QString& project, const QList<Version>& versions, const QString& textForNone,
                     const QVariant& idForNone = {});

    void showPopup() override;

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;
    bool event(QEvent* event) override;

private:
    QString withoutProject(const QString& label) const;

    QString m_project; ///< its name
};
