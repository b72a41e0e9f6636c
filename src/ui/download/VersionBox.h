// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QComboBox>

/// The versions of a project, of which there can be thousands. Its popup has room for the longest.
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
    void setVersions(const QList<Version>& versions, const QString& textForNone, const QVariant& idForNone = {});

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;
};
