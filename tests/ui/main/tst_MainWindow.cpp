// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "MainWindowServices.h"
#include "core/BuildConfig.h"

#include <QAction>
#include <QLabel>
#include <QMenu>
#include <QStatusBar>
#include <QTest>
#include <QToolBar>

class tst_MainWindow : public QObject
{
    Q_OBJECT

    std::optional<MainWindowServices> m_services;
    std::unique_ptr<MainWindow> m_window;

    void open()
    {
        m_window = std::make_unique<MainWindow>();
        m_window->setAttribute(Qt::WA_DeleteOnClose, false);
        m_window->show();
    }

    template <typename T = QAction>
    T* find(const QString& name) const
    {
        auto* found = m_window->findChild<T*>(name);
        if (!found)
            qFatal("There is no %s", qUtf8Printable(name));
        return found;
    }

    /// As the player reads them. Separators are "|", those that are off stand in brackets.
    static QStringList textsOf(const QMenu* menu)
    {
        QStringList texts;
        for (const QAction* action : menu->actions()) {
            if (!action->isVisible())
                continue;
            const QString text = action->isSeparator() ? "|" : action->text();
            texts += action->isEnabled() ? text : '(' + text + ')';
        }
        return texts;
    }

private slots:
    void init() { m_services.emplace(); }
    void cleanup()
    {
        m_window.reset();
        m_services.reset();
    }

    void listsTheAccounts()
    {
        open();
        const auto* menu = find<QMenu>("accountsMenu");
        const QStringList rest = {"|", "No Default Account", "|", "&Manage Accounts..."};
        QCOMPARE(textsOf(menu), QStringList("(No accounts added!)") + rest);
        QVERIFY(find("actionNoDefaultAccount")->isChecked());
        QCOMPARE(find("actionAccountsButton")->text(), "Accounts");

        const MinecraftAccount::Ptr alice = m_services->addAccount("Alice");
        alice->incrementUses();
        for (int i = 2; i <= 10; ++i)
            m_services->addAccount(QString("Player%1").arg(i));
        QCOMPARE(textsOf(menu).mid(0, 2), QStringList({"Alice (in use)", "Player2"}));
        QCOMPARE(menu->actions().at(8)->shortcut(), QKeySequence("Ctrl+9"));
        QCOMPARE(menu->actions().at(9)->shortcut(), QKeySequence());
        QCOMPARE(textsOf(find("actionAccountsButton")->menu()), textsOf(menu));
    }
};

QTEST_MAIN(tst_MainWindow)
#include "tst_MainWindow.moc"
