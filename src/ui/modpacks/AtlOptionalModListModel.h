// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/JsonRequest.h"
#include "ui/modpacks/AtlModSelection.h"

#include <QAbstractListModel>

/// The optional mods of an ATLauncher pack, with check boxes.
class AtlOptionalModListModel : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Column { EnabledColumn, NameColumn, DescriptionColumn, ColumnCount };

    /// `parent` is also the parent of message boxes.
    AtlOptionalModListModel(QWidget* parent, const ATLauncher::PackVersion& version,
                            const QList<ATLauncher::VersionMod>& mods);

    /// The names of the checked mods, in their original order.
    QStringList getResult() const;

    /// Loads another player's choice from the service, and applies it.
    void useShareCode(const QString& code);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Toggles the check state, whatever the value.
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

public slots:
    // These do not check whether the mods exclude or need each other.
    void selectRecommended();
    void clearAll();

private:
    void toggle(int row);
    void setAll(const std::function<bool(const ATLauncher::VersionMod&)>& isChosen);
    void applyShareCodeResponse();
    void showShareCodeError(const QString& reason);
    void notifySelectionChanged();

    const QMap<QString, QString> m_colours;
    const QMap<QString, QString> m_warnings;
    const QList<ATLauncher::VersionMod> m_mods;
    AtlModSelection m_selection;
    Net::JsonRequest::Ptr m_shareRequest;
};
