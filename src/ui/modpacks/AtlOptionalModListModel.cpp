// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/AtlOptionalModListModel.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/StringUtils.h"
#include "modpacks/AtlPackList.h"
#include "ui/common/CustomMessageBox.h"

#include <QColor>

// Presents the optional mods as a table with check boxes, and keeps the choice in `m_selection`.
// Table rows are also indexes into `m_mods` and `m_selection`, which holds because the list of
// mods never changes. A click goes through setData() to toggle(), which respects needs and groups,
// while the buttons and share codes go through setAll(), which sets each row by itself. Changes
// are announced for the whole column of check boxes, as one click can affect other rows.
AtlOptionalModListModel::AtlOptionalModListModel(QWidget* parent, const ATLauncher::PackVersion& version,
                                                 const QList<ATLauncher::VersionMod>& mods)
    : QAbstractListModel(parent)
    , m_colours(version.colours)
    , m_warnings(version.warnings)
    , m_mods(mods)
    , m_selection(mods)
{
}

QStringList AtlOptionalModListModel::getResult() const
{
    QStringList names;
    for (int row = 0; row < m_mods.size(); ++row) {
        // Rows with the same name share one state, so a chosen name is listed once for each of its
        // rows.
        if (m_selection.isChosen(row))
            names += m_mods[row].name;
    }
    return names;
}

int AtlOptionalModListModel::rowCount(const QModelIndex& parent) const
{
    // The rows have no children.
    return parent.isValid() ? 0 : int(m_mods.size());
}

int AtlOptionalModListModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant AtlOptionalModListModel::data(const QModelIndex& index, int role) const
{
    // Makes sure that the row can be used as an index into `m_mods` below.
    if (!checkIndex(index, CheckIndexOption::IndexIsValid))
        return {};
    const ATLauncher::VersionMod& mod = m_mods[index.row()];
    if (role == Qt::ForegroundRole) {
        // The pack stores colours without the hash sign. A mod without a known colour yields just
        // "#", which is invalid, and so the view keeps its usual colour.
        const QColor colour('#' + m_colours.value(mod.colour));
        return colour.isValid() ? colour : QVariant();
    }
    switch (index.column()) {
    case EnabledColumn:
        if (role == Qt::CheckStateRole)
            return m_selection.isChosen(index.row()) ? Qt::Checked : Qt::Unchecked;
        return {};
    case NameColumn:
        return role == Qt::DisplayRole ? mod.name : QVariant();
    default:
        // The tool tip shows the whole description when the column is too narrow for it.
        return role == Qt::DisplayRole || role == Qt::ToolTipRole ? mod.description : QVariant();
    }
}

bool AtlOptionalModListModel::setData(const QModelIndex& index, const QVariant&, int role)
{
    if (role != Qt::CheckStateRole || !checkIndex(index, CheckIndexOption::IndexIsValid))
        return false;
    toggle(index.row());
    return true;
}

QVariant AtlOptionalModListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    // value() returns an empty text for a section out of range.
    return QStringList{"", "Name", "Description"}.value(section);
}

Qt::ItemFlags AtlOptionalModListModel::flags(const QModelIndex& index) const
{
    const Qt::ItemFlags flags = QAbstractListModel::flags(index);
    // The delegate toggles only cells that have this flag.
    return index.isValid() && index.column() == EnabledColumn ? flags | Qt::ItemIsUserCheckable : flags;
}

void AtlOptionalModListModel::toggle(int row)
{
    // Deselecting needs no question and cannot fail, but it may take other mods along.
    if (m_selection.isChosen(row)) {
        m_selection.deselect(row);
        notifySelectionChanged();
        return;
    }
    const ATLauncher::VersionMod& mod = m_mods[row];
    auto* const window = qobject_cast<QWidget*>(parent());
    // A mod without a warning finds no entry and skips the question. It is asked before anything
    // changes, so refusing it leaves the selection alone. Warnings of mods that are chosen along
    // with this one are not shown.
    if (const QString warning = m_warnings.value(mod.warning); !warning.isEmpty()) {
        const QString question = warning + "\n\n" + tr("Are you sure that you want to enable this mod?");
        if (!CustomMessageBox::confirm(window, tr("Warning"), question, QMessageBox::Warning))
            return;
    }
    // On failure the selection is unchanged, so there is nothing to announce, only a reason to
    // show.
    if (m_selection.choose(row)) {
        notifySelectionChanged();
        return;
    }
    const QString reason = tr("%1 cannot be installed together with all that it needs.").arg(mod.name);
    CustomMessageBox::showMessage(window, tr("Warning"), reason, QMessageBox::Warning);
}

void AtlOptionalModListModel::selectRecommended()
{
    setAll([](const ATLauncher::VersionMod& mod) { return mod.recommended; });
}

void AtlOptionalModListModel::clearAll()
{
    setAll([](const ATLauncher::VersionMod&) { return false; });
}

void AtlOptionalModListModel::setAll(const std::function<bool(const ATLauncher::VersionMod&)>& isChosen)
{
    // Rows with the same name write to the same entry, so the last of them decides: true and then
    // false leaves the mod unchecked.
    for (int row = 0; row < m_mods.size(); ++row)
        m_selection.set(row, isChosen(m_mods[row]));
    notifySelectionChanged();
}

void AtlOptionalModListModel::notifySelectionChanged()
{
    // Without rows there would be no valid index for the range.
    if (!m_mods.isEmpty())
        emit dataChanged(index(0, EnabledColumn), index(rowCount() - 1, EnabledColumn));
}

void AtlOptionalModListModel::useShareCode(const QString& code)
{
    // Encoding keeps the code within one part of the path: "a/b" becomes "a%2Fb".
    const QString address = BuildConfig.atlAPIBaseURL + "share-codes/" + QUrl::toPercentEncoding(code);
    m_shareRequest = Net::JsonRequest::get("Atl::Request", QUrl(address)); // aborts the previous request
    // Asking for a retry is the only way in which the player learns of a failure.
    m_shareRequest->setAskRetry(true);
    connect(m_shareRequest.get(), &Task::succeeded, this, &AtlOptionalModListModel::applyShareCodeResponse);
    m_shareRequest->start();
}

void AtlOptionalModListModel::applyShareCodeResponse()
{
    ATLauncher::ShareCodeResponse response;
    try {
        // Reading the answer may throw at several steps. The player gets one general reason for
        // all of them, and the details go to the log.
        response = ATLauncher::loadShareCodeResponse(Json::requireObject(m_shareRequest->takeAnswer()));
    } catch (const Exception& error) {
        qWarning() << "Error while reading response from ATLauncher:" << error.what();
        showShareCodeError(m_shareRequest->unreadableReason());
        return;
    }
    // The answer can be well-formed and still report an error, whose message is then shown to the
    // player.
    if (response.error) {
        qWarning() << "ATLauncher API Response Error" << response.message;
        showShareCodeError(response.message);
        return;
    }
    // If a name occurs more than once in the answer, its last entry counts.
    QSet<QString> chosen;
    for (const ATLauncher::SharedModSelection& mod : std::as_const(response.optionalMods)) {
        if (mod.selected)
            chosen += mod.name;
        else
            chosen -= mod.name;
    }
    // This replaces the whole choice: mods that the answer does not mention are unchecked too.
    setAll([&](const ATLauncher::VersionMod& mod) { return chosen.contains(mod.name); });
}

void AtlOptionalModListModel::showShareCodeError(const QString& reason)
{
    CustomMessageBox::showError(qobject_cast<QWidget*>(parent()), tr("Error"),
                                StringUtils::withReason(tr("This share code cannot be used."), reason));
}
