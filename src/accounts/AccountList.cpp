// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountList.h"

#include "core/FileSystem.h"
#include "core/UnsavedFiles.h"

#include <QDebug>
#include <QJsonArray>
#include <QJsonDocument>

using namespace std::chrono_literals;

namespace {

constexpr int listFormat = 3;
const QLatin1String secretsToRemoveKey("removed-key-store-ids");

QString freeNameForOldList(const QDir& folder)
{
    QString name = "accounts-old.json";
    for (int n = 2; folder.exists(name); ++n)
        name = QString("accounts-old-%1.json").arg(n);
    return name;
}

/// Reading the file is much faster than waiting until a new one is written to the disk.
bool isSavedAlready(const QString& path, const QByteArray& text)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.readAll() == text;
}

} // namespace

AccountList::AccountList(QObject* parent) : QAbstractListModel(parent)
{
    m_fillTimer.setObjectName("fillTimer");
    m_fillTimer.setSingleShot(true);
    connect(&m_fillTimer, &QTimer::timeout, this, &AccountList::fillQueue);

    m_nextRefreshTimer.setObjectName("nextTimer");
    m_nextRefreshTimer.setSingleShot(true);
    m_nextRefreshTimer.setInterval(20s);
    connect(&m_nextRefreshTimer, &QTimer::timeout, this, &AccountList::tryNext);
}

AccountList::~AccountList() = default;

void AccountList::setListFilePath(const QString& path, bool autosave)
{
    m_listFilePath = path;
    m_autosave = autosave;
}

bool AccountList::loadList()
{
    if (m_listFilePath.isEmpty()) {
        qCritical() << "Can't load Mojang account list. No file path given and no default set.";
        return false;
    }
    m_hasUnreadFile = true;

    QFile file(m_listFilePath);
    QByteArray text;
    if (file.open(QIODevice::ReadOnly))
        text = file.readAll();
    if (file.error() != QFile::NoError) {
        qCritical().noquote()
            << QString("Failed to read the account list file %1 (%2).").arg(m_listFilePath, file.errorString());
        return false;
    }

    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(text, &error);
    if (error.error != QJsonParseError::NoError) {
        qCritical().noquote() << QString("Failed to parse account list file: %1 at offset %2")
                                     .arg(error.errorString(), QString::number(error.offset));
        return false;
    }
    if (!document.isObject()) {
        qCritical() << "The account list file holds no object.";
        return false;
    }

    const QJsonObject root = document.object();
    if (root["formatVersion"].toVariant().toInt() != listFormat) {
        if (backUpUnreadFile("Unknown format version when loading account list."))
            QFile::remove(m_listFilePath);
        return false;
    }
    if (!root["accounts"].isArray()) {
        qCritical() << "The account list file holds no list.";
        return false;
    }
    m_hasUnreadFile = false;
    m_secretsIdsToRemove = root[secretsToRemoveKey].toVariant().toStringList();
    loadV3(root["accounts"].toArray());
    return true;
}

void AccountList::loadV3(const QJsonArray& accounts)
{
    beginResetModel();
    for (const QJsonValue& each : accounts) {
        const QJsonObject object = each.toObject();
        const MinecraftAccount::Ptr account = MinecraftAccount::loadFromJsonV3(object);
        if (!account) {
            qWarning() << "Failed to load an account.";
            m_hasUnreadFile = true;
            continue;
        }
        if (rowOfSameProfile(account) != -1)
            continue;
        m_accounts.append(account);
        follow(account);
        if (object["active"].toBool())
            m_defaultAccount = account;
    }
    endResetModel();
}

/// Lets the next save remove the account's secrets, unless another account of the same player uses them.
void AccountList::markSecretsForRemoval(const MinecraftAccount::Ptr& account)
{
    account->accountData()->markSecretsForRemoval();
    m_secretsIdsToRemove += account->accountData()->takeOldSecretsIds();
}

/// Backs up a list that could not be loaded. Returns true when a new list may be written.
bool AccountList::backUpUnreadFile(const char* reason)
{
    if (QFileInfo(m_listFilePath).isFile()) {
        const QDir folder = QFileInfo(m_listFilePath).dir();
        const QString name = freeNameForOldList(folder);
        qWarning() << reason << "Existing one will be renamed to" << name;
        QFile file(m_listFilePath);
        // Copied first, so that a list exists at any time. A file without read permission can only be renamed.
        if (!file.copy(folder.filePath(name)) && !file.rename(folder.filePath(name))) {
            qCritical() << "Renaming" << m_listFilePath << "failed:" << file.errorString();
            return false;
        }
    }
    m_hasUnreadFile = false;
    return true;
}

bool AccountList::saveList()
{
    if (m_listFilePath.isEmpty()) {
        qCritical() << "Can't save Mojang account list. No file path given and no default set.";
        return false;
    }
    if (!FS::ensureFilePathExists(m_listFilePath))
        return false;

    qDebug() << "Writing account list to" << m_listFilePath;
    qDebug() << "Building JSON data structure.";
    qDebug() << "Building account array.";
    QJsonArray accounts;
    for (const MinecraftAccount::Ptr& account : std::as_const(m_accounts)) {
        QJsonObject object = account->saveToJson();
        if (account == m_defaultAccount)
            object["active"] = true;
        accounts.append(object);
        m_secretsIdsToRemove += account->accountData()->takeOldSecretsIds();
    }
    for (const MinecraftAccount::Ptr& account : std::as_const(m_accounts))
        m_secretsIdsToRemove.removeAll(account->accountData()->secretsId());

    // The secrets of removed accounts are only deleted after the new file is written, as the old one still refers to
    // them. While the key store is locked, their ids stay in the file.
    if (!writeFile(accounts))
        return false;
    return m_secretsIdsToRemove.removeIf(AccountSecrets::remove) == 0 || writeFile(accounts);
}

bool AccountList::writeFile(const QJsonArray& accounts)
{
    QJsonObject root{{"formatVersion", listFormat}, {"accounts", accounts}};
    if (!m_secretsIdsToRemove.isEmpty())
        root[secretsToRemoveKey] = QJsonArray::fromStringList(m_secretsIdsToRemove);
    const QByteArray text = QJsonDocument(root).toJson();

    qDebug() << "Writing account list to file.";
    constexpr QFile::Permissions ownerOnly = QFile::ReadOwner | QFile::WriteOwner;
    if (!isSavedAlready(m_listFilePath, text) || !QFile::setPermissions(m_listFilePath, ownerOnly)) {
        // A list that is owned by another user, for example after a start as root, can still be renamed.
        const QFileInfo before(m_listFilePath);
        const bool isInTheWay = m_hasUnreadFile && before.exists() && !before.isWritable();
        if (isInTheWay && !backUpUnreadFile("The account list may not be read."))
            return false;
        PSaveFile file(m_listFilePath);
        if (!file.open(QIODevice::WriteOnly)) {
            qCritical().noquote()
                << QString("Failed to save the account list file %1 (%2).").arg(m_listFilePath, file.errorString());
            return false;
        }
        file.setPermissions(ownerOnly);
        file.write(text);
        // Only after the new list is written: otherwise a full disk would leave no list at all.
        if (m_hasUnreadFile && file.flush() && !backUpUnreadFile("The account list could not be loaded."))
            return false;
        if (!file.commit()) {
            qDebug() << "Failed to save accounts to" << m_listFilePath << "error:" << file.errorString();
            return false;
        }
    }
    qDebug() << "Saved account list to" << m_listFilePath;
    return true;
}

void AccountList::autosave()
{
    if (!m_autosave)
        return;
    if (!saveList())
        UnsavedFiles::report(this, m_listFilePath, [this] { autosave(); });
    else if (std::any_of(m_accounts.begin(), m_accounts.end(), [](const MinecraftAccount::Ptr& account) {
                 return account->accountData()->areSecretsUnsaved();
             }))
        saveOnceStoreOpens();
}

/// Waits until the key store is open before it saves again: without any store, repeated saving would fill the log.
void AccountList::saveOnceStoreOpens()
{
    UnsavedFiles::report(this, {}, [this] {
        if (AccountSecrets::isStoreOpen())
            autosave();
        else
            saveOnceStoreOpens();
    });
}

int AccountList::findAccountByProfileId(const QString& id) const
{
    for (int row = 0; row < count(); ++row) {
        if (m_accounts[row]->accountData()->profileId() == id)
            return row;
    }
    return -1;
}

MinecraftAccount::Ptr AccountList::getAccountByProfileName(const QString& name) const
{
    // An offline account belongs to another player, so it has the lowest rank, even if the others need a new sign-in.
    const auto rank = [](const MinecraftAccount& account) {
        if (account.accountData()->type == AccountType::Offline)
            return 1;
        return account.needsAttention() ? 2 : 3;
    };
    MinecraftAccount::Ptr found;
    for (const MinecraftAccount::Ptr& account : m_accounts) {
        if (account->accountData()->profileName() == name && (!found || rank(*account) > rank(*found)))
            found = account;
    }
    return found;
}

QStringList AccountList::profileNames() const
{
    QStringList names;
    for (const MinecraftAccount::Ptr& account : m_accounts)
        names.append(account->accountData()->profileName());
    return names;
}

/// Returns -1 when there is none, or the account has no profile.
int AccountList::rowOfSameProfile(const MinecraftAccount::Ptr& account) const
{
    const QString id = account->accountData()->profileId();
    return id.isEmpty() ? -1 : findAccountByProfileId(id);
}

void AccountList::addAccount(const MinecraftAccount::Ptr& account)
{
    if (m_accounts.contains(account)) {
        qDebug() << "Tried to add account that's already on the accounts list!";
        return;
    }
    if (const int row = rowOfSameProfile(account); row != -1) {
        qDebug() << "Replacing old account with a new one with the same profile ID!";
        const MinecraftAccount::Ptr old = std::exchange(m_accounts[row], account);
        markSecretsForRemoval(old); // the new account uses the secrets of this profile now
        if (m_defaultAccount == old)
            m_defaultAccount = account;
        emitRowChanged(row);
        follow(account);
        unfollow(old);
    } else {
        qDebug() << "Inserting account at index" << count();
        beginInsertRows({}, count(), count());
        m_accounts.append(account);
        endInsertRows();
        follow(account);
    }
    accountChanged();
}

void AccountList::removeAccount(const QModelIndex& index)
{
    if (!isRow(index))
        return;
    const MinecraftAccount::Ptr account = m_accounts[index.row()];
    if (account == m_defaultAccount)
        setDefaultAccount({});
    const int row = int(m_accounts.indexOf(account)); // a slot may have moved the account
    if (row == -1)
        return;
    beginRemoveRows({}, row, row);
    m_accounts.removeAt(row);
    endRemoveRows();
    unfollow(account);
    markSecretsForRemoval(account);
    accountChanged();
}

void AccountList::moveAccount(const QModelIndex& index, int delta)
{
    if (!isRow(index))
        return;
    const int row = index.row();
    const int target = row + delta;
    if (target < 0 || target >= count())
        return;
    if (!beginMoveRows({}, row, row, {}, delta > 0 ? target + 1 : target)) {
        qCritical() << "AccountList: failed to move account from" << row << "to" << target
                    << qPrintable(QString("(%1 accounts in total)").arg(count()));
        return;
    }
    m_accounts.move(row, target);
    endMoveRows();
    accountChanged();
}

void AccountList::setDefaultAccount(const MinecraftAccount::Ptr& account)
{
    if (account == m_defaultAccount || (account && !m_accounts.contains(account)))
        return;
    const MinecraftAccount::Ptr previous = std::exchange(m_defaultAccount, account);
    for (const MinecraftAccount::Ptr& changed : {previous, account}) {
        if (changed)
            emitRowChanged(int(m_accounts.indexOf(changed)));
    }
    autosave();
    emit defaultAccountChanged();
    // A default account that waits in the queue counts as not signed in, so it is renewed first.
    if (account && m_refreshQueue.contains(account->accountData()->internalId))
        requestRefresh(account->accountData()->internalId);
}

void AccountList::follow(const MinecraftAccount::Ptr& account)
{
    connect(account.get(), &MinecraftAccount::changed, this, &AccountList::accountChanged);
    connect(account.get(), &MinecraftAccount::activityChanged, this,
            [this, account = account.get()](bool active) { accountActivityChanged(account, active); });
    if (account->isActive())
        setBusy(account.get(), true);
}

void AccountList::unfollow(const MinecraftAccount::Ptr& account)
{
    disconnect(account.get(), nullptr, this, nullptr);
    if (m_busyAccounts.contains(account.get()))
        setBusy(account.get(), false);
}

void AccountList::accountChanged()
{
    autosave();
    emit listChanged();
}

void AccountList::accountActivityChanged(const MinecraftAccount* account, bool active)
{
    for (int row = 0; row < count(); ++row) {
        if (m_accounts[row].get() == account)
            emitRowChanged(row);
    }
    emit listActivityChanged();
    setBusy(account, active);
}

void AccountList::setBusy(const MinecraftAccount* account, bool busy)
{
    const bool wasActive = isActive();
    if (busy)
        m_busyAccounts.insert(account);
    else if (!m_busyAccounts.remove(account))
        qWarning() << "Activity count would become below zero";
    if (isActive() != wasActive)
        emit activityChanged(!wasActive);
}

void AccountList::emitRowChanged(int row)
{
    emit dataChanged(index(row, 0), index(row, ColumnCount - 1));
}

bool AccountList::isRow(const QModelIndex& index) const
{
    return index.isValid() && index.row() < count();
}

int AccountList::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : count();
}

int AccountList::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant AccountList::data(const QModelIndex& index, int role) const
{
    if (!isRow(index))
        return {};
    const MinecraftAccount::Ptr& account = m_accounts[index.row()];
    if (role == AccountPointerRole)
        return QVariant::fromValue(account);
    switch (index.column()) {
    case NameColumn:
        return nameData(account, role);
    case TypeColumn:
        if (role != Qt::DisplayRole)
            return {};
        return account->accountData()->type == AccountType::MSA ? tr("MSA", "Account type")
                                                                : tr("Offline", "Account type");
    case StatusColumn:
        return role == Qt::DisplayRole ? statusText(account->accountState()) : QVariant();
    default:
        return {};
    }
}

QVariant AccountList::nameData(const MinecraftAccount::Ptr& account, int role) const
{
    switch (role) {
    case Qt::DisplayRole:
        return account->accountData()->profileName();
    case Qt::DecorationRole:
        return account->icon(24).pixmap(24);
    case Qt::CheckStateRole:
        return account == m_defaultAccount ? Qt::Checked : Qt::Unchecked;
    case Qt::SizeHintRole:
        return QSize(0, 30);
    default:
        return {};
    }
}

QString AccountList::statusText(AccountState state)
{
    switch (state) {
    case AccountState::Unchecked:
        return tr("Unchecked", "Account status");
    case AccountState::Offline:
        return tr("Offline", "Account status");
    case AccountState::Working:
        return tr("Working", "Account status");
    case AccountState::Ready:
        return tr("Ready", "Account status");
    case AccountState::Disabled:
        return tr("Disabled", "Account status");
    case AccountState::Errored:
        return tr("Errored", "Account status");
    case AccountState::Expired:
        return tr("Expired", "Account status");
    case AccountState::Gone:
        return tr("Gone", "Account status");
    }
    return tr("Unknown", "Account status");
}

bool AccountList::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!isRow(index))
        return false;
    if (role == Qt::CheckStateRole) {
        const MinecraftAccount::Ptr account = m_accounts[index.row()];
        if (value.toInt() == Qt::Checked)
            setDefaultAccount(account);
        else if (account == m_defaultAccount)
            setDefaultAccount({});
    }
    emitRowChanged(index.row());
    return true;
}

QVariant AccountList::headerData(int section, Qt::Orientation, int role) const
{
    const auto pick = [role](const QString& title, const QString& toolTip) -> QVariant {
        return role == Qt::DisplayRole ? title : role == Qt::ToolTipRole ? toolTip : QVariant();
    };
    switch (section) {
    case NameColumn:
        return pick(tr("Username"), tr("Minecraft username associated with the account."));
    case TypeColumn:
        return pick(tr("Type"), tr("Type of the account (MSA or Offline)"));
    case StatusColumn:
        return pick(tr("Status"), tr("Current status of the account."));
    default:
        return {};
    }
}

Qt::ItemFlags AccountList::flags(const QModelIndex& index) const
{
    return isRow(index) ? Qt::ItemIsSelectable | Qt::ItemIsUserCheckable | Qt::ItemIsEnabled : Qt::NoItemFlags;
}
