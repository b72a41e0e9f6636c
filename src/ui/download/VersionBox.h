// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QComboBox>

/// A combo box for the versions of a project, of which there can be thousands. The popup is wide enough for the longest
/// label. A label that does not fit into the box itself loses the project's name first, and then its middle.
class VersionBox : public QComboBox
{
    Q_OBJECT

public:
    struct Version
    {
        QString label;
        QVariant id; ///< the item's data
    };

    explicit VersionBox(QWidget* parent = nullptr);

    /// Emits no signals. Without any versions, the box has one item with `textForNone` and `idForNone`.
    void setVersions(const QString& project, const QList<Version>& versions, const QString& textForNone,
                     const QVariant& idForNone = {});

    void showPopup() override;

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;
    bool event(QEvent* event) override;

private:
    QString withoutProjectName(const QString& label) const;

    QString m_project; ///< the project's name
};
