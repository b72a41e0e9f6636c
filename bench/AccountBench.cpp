// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "accounts/AccountList.h"
#include "kit/MemorySecretStore.h"
#include "kit/TestServices.h"

namespace {

// Times repeated changes of the default account in a saved account list. A fixture fills the list
// with 100 large accounts and writes it to the input folder, outside the timed work. The
// launcher's side then makes 20 changes on that one list in memory, while the other side runs jq
// 20 times over the saved file and leaves it untouched. Both lambdas are used again in later
// rounds, so the fixture is held by a shared pointer.
constexpr int accountCount = 100;
constexpr int changeCount = 20;

struct SignedInAccounts
{
    SignedInAccounts()
    {
        services.m_secrets = &secrets;
        for (int i = 0; i < accountCount; ++i) {
            const auto account = MinecraftAccount::createBlankMSA();
            AccountData& data = *account->accountData();
            for (Token* token : {&data.msaToken, &data.xboxUserToken, &data.xboxSecurityToken, &data.gameServicesToken})
                token->token = QString(1500, 'x');
            // The index is padded with zeros to 32 characters, so that the ids differ: 7 becomes
            // 31 zeros and a 7.
            data.profile.id = QString("%1").arg(i, 32, 10, QChar('0'));
            data.profile.name = "Steve";
            data.profile.skin.data = QByteArray(2000, 'x');
            list.addAccount(account);
        }
    }

    // Declared before the services that point to it, so that it is destroyed after them.
    MemorySecretStore secrets;
    TestServices services;
    AccountList list;
};

} // namespace

/// The launcher saves the whole list after each change.
Comparison changeAccounts(const QDir& input)
{
    const auto accounts = std::make_shared<SignedInAccounts>();
    const QString path = input.filePath("accounts.json");
    accounts->list.setListFilePath(path, true);
    require(accounts->list.saveList(), "saving " + path);

    return {
        .tool = "jq",
        .byLauncher =
            [accounts](const QDir&) {
                // Picks accounts 0 to 19. The next run starts at 0 again while 19 is the default,
                // so the first call is a change there too.
                for (int i = 0; i < changeCount; ++i)
                    accounts->list.setDefaultAccount(accounts->list.at(i % accountCount));
            },
        .byTool =
            [path](const QDir& folder) {
                // The shell takes the argument after the command as $0, here the path of the list.
                // The new file is synced before it is renamed, so the tool also waits for the
                // disk.
                const QString change = "jq '.accounts[1].active = true' \"$0\" >new && sync new && mv new copy";
                for (int i = 0; i < changeCount; ++i)
                    runTool("sh", {"-c", change, path}, folder);
            },
    };
}
