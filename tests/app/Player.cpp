// SPDX-License-Identifier: GPL-3.0-or-later
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QElapsedTimer>
#include <QGenericPlugin>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTimer>
#include <QWidget>

#include <functional>

/// A player in the flesh: looks at the windows of the launcher that loaded it and presses what is on them. It goes
/// through one story, tells of each step, and ends the launcher when one takes too long.
///
/// It presses nothing directly, because that may open a dialog and come back only when that is closed.
class Player : public QObject
{
    Q_OBJECT

public:
    struct Step
    {
        const char* what;
        std::function<bool()> isDone; ///< asked again until it answers true
    };

    explicit Player(QList<Step> story);

    static QList<Step> answerQuestions();
    static QList<Step> closeQuestions();
    /// Where there was nothing to ask.
    static QList<Step> leave();
    /// `runningGame` is a file that the game watches: it ends when the file is gone.
    static QList<Step> firstGame(const QString& runningGame);
    /// From the archive with which the launcher was started.
    static QList<Step> import();
    /// The same with one modpack of each kind: from CurseForge, Modrinth and Technic. "fetched.jar" in the data folder
    /// is what a browser gets from the site of CurseForge.
    static QList<Step> importPacks();
    /// Modpacks on the pages of their services.
    static QList<Step> browsePacks();
    /// Of an instance whose window is open, to the latest version.
    static QList<Step> updateModpack();
    /// When a game wants an account, and there is none.
    static QList<Step> signIn();
    /// In the instance that "firstGame" has left, whose window is open. "lantern.jar" lies in the data folder.
    static QList<Step> changeInstance();
    /// From the first start to the community's server.
    static QList<Step> joinCommunity();
    /// After "joinCommunity", when the pack has a second version.
    static QList<Step> updatePack();

private:
    void goOn();
    /// Also by its title. Or a part of a window, such as a page.
    static QWidget* window(const char* className);
    static bool trigger(const char* action, const char* windowClass = "MainWindow");
    /// The entry of a list.
    static bool choose(const char* windowClass, const QString& text);
    static bool press(const char* windowClass, const QString& text);
    /// The page of the first questions.
    static bool goOnFrom(const char* pageClass) { return window(pageClass) && press("SetupWizard", "Next >"); }
    static bool type(const char* windowClass, const char* field, const QString& text);
    static bool reads(const char* windowClass, const QString& text);
    static bool close(const char* windowClass);
    /// In the community's half of the main window, with its two sign-ins.
    static QList<Step> connectAccounts();
    static QList<Step> leaveWithoutKeyStore();
    /// Into a group that is called like the service.
    static QList<Step> installPack(const char* service, const QString& pack, const QList<Step>& answers = {});
    /// The launcher runs in its data folder.
    static bool putMods(const QStringList& names);

    QList<Step> m_steps;
    QTimer m_timer;
    QElapsedTimer m_patience;
};

Player::Player(QList<Step> story) : m_steps(std::move(story))
{
    connect(&m_timer, &QTimer::timeout, this, &Player::goOn);
    m_timer.start(50);
    m_patience.start();
}

QList<Player::Step> Player::connectAccounts()
{
    return {
        {"connects Discord", [] { return press("TarnwickWorkspace", "Connecter Discord"); }},
        {"connects Microsoft", [] { return press("TarnwickWorkspace", "Connecter Microsoft"); }},
    };
}

QList<Player::Step> Player::leaveWithoutKeyStore()
{
    return {
        {"reads that the sign-ins cannot be kept", [] { return press("QMessageBox", "OK"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
    };
}

QList<Player::Step> Player::joinCommunity()
{
    return connectAccounts() +
           QList<Step>{
               {"installs the pack", [] { return press("TarnwickWorkspace", "Installer Tarnwick"); }},
               {"wants to join the server", [] { return trigger("playJoin", "TarnwickHome"); }},
               {"plays", [] { return press("TarnwickHome", "Rejoindre Tarnwick"); }},
               {"reads that it is the server", [] { return reads("LogPage", "Told to join the server: 127.0.0.1:"); }},
               {"looks at all instances", [] { return trigger("actionShowInstances"); }},
               {"edits that of the pack", [] { return trigger("actionEditInstance"); }},
               {"looks at the mods when the game has ended", [] { return press("TarnwickWorkspace", "Mods"); }},
               {"goes to one that is optional", [] { return choose("ModFolderPage", "Lanterns"); }},
               {"disables that", [] { return trigger("actionDisableItem", "ModFolderPage"); }},
           } +
           leaveWithoutKeyStore();
}

QList<Player::Step> Player::updatePack()
{
    return connectAccounts() +
           QList<Step>{
               {"updates the pack", [] { return press("TarnwickWorkspace", "Mise à jour disponible"); }},
               {"can play again",
                [] {
                    return QFile::exists("instances/Tarnwick Beta/minecraft/mods/tarnwick-2.0.jar") &&
                           press("TarnwickHome", "Rejoindre Tarnwick");
                }},
               {"reads that the mod is still disabled", [] { return reads("LogPage", "lanterns-2.0.jar (disabled)"); }},
           } +
           leaveWithoutKeyStore();
}

QList<Player::Step> Player::answerQuestions()
{
    return {
        {"takes the language of the system", [] { return goOnFrom("LanguageWizardPage"); }},
        {"lets the launcher see to Java", [] { return goOnFrom("JavaWizardPage"); }},
        {"wants the old paste service", [] { return press("PasteWizardPage", "Keep previous settings"); }},
        {"keeps it", [] { return goOnFrom("PasteWizardPage"); }},
        {"looks at the icons", [] { return goOnFrom("ThemeWizardPage"); }},
        {"signs in", [] { return press("LoginWizardPage", "Add Microsoft account"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
        {"reads that the sign-in cannot be kept", [] { return press("QMessageBox", "OK"); }},
    };
}

QList<Player::Step> Player::closeQuestions()
{
    return {
        {"closes the questions", [] { return close("SetupWizard"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
    };
}

QList<Player::Step> Player::leave()
{
    return {{"closes the main window", [] { return !window("SetupWizard") && close("MainWindow"); }}};
}

QList<Player::Step> Player::firstGame(const QString& runningGame)
{
    return {
        {"sees the main window", [] { return window("MainWindow"); }},
        {"opens the accounts", [] { return trigger("actionManageAccounts"); }},
        {"adds an offline one", [] { return trigger("actionAddOffline", "PageDialog"); }},
        {"names it", [] { return type("ChooseOfflineNameDialog", "usernameTextBox", "Alex"); }},
        {"confirms the name", [] { return press("ChooseOfflineNameDialog", "OK"); }},
        {"closes the accounts", [] { return !window("ChooseOfflineNameDialog") && close("PageDialog"); }},
        {"asks for an instance", [] { return !window("PageDialog") && trigger("actionAddInstance"); }},
        {"names it", [] { return type("NewInstanceDialog", "instNameTextBox", "First"); }},
        {"creates it, once the versions are there", [] { return press("NewInstanceDialog", "OK"); }},
        {"sees it", [] { return window("MainWindow")->findChild<QWidget*>("instanceToolBar")->isEnabled(); }},
        {"puts mods into it",
         [] {
             return putMods({"useful.jar", "old.jar.disabled"});
         }},
        {"launches it", [] { return !window("ProgressDialog") && trigger("actionLaunchInstance"); }},
        {"looks at its window", [] { return trigger("actionEditInstance"); }},
        {"reads that the useful mod is there", [] { return reads("InstanceWindow", "[✔] useful"); }},
        {"reads that the old one is disabled", [] { return reads("InstanceWindow", "[✘] old.jar (disabled)"); }},
        {"reads what the game says", [] { return reads("InstanceWindow", "Setting user: Alex"); }},
        {"closes both windows", [] { return close("InstanceWindow") && close("MainWindow"); }},
        {"sees no window while the game goes on", [] { return !window("InstanceWindow") && !window("MainWindow"); }},
        {"ends the game", [runningGame] { return QFile::remove(runningGame); }},
    };
}

QList<Player::Step> Player::import()
{
    return {
        {"confirms the import", [] { return press("NewInstanceDialog", "OK"); }},
        {"sees the instance", [] { return window("MainWindow")->findChild<QWidget*>("instanceToolBar")->isEnabled(); }},
        {"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }},
    };
}

QList<Player::Step> Player::importPacks()
{
    const auto confirm = [] { return press("NewInstanceDialog", "OK"); };
    return {
        {"confirms the import from CurseForge", confirm},
        {"wants all optional mods", [] { return press("OptionalModDialog", "Select All"); }},
        {"goes on", [] { return press("OptionalModDialog", "OK"); }},
        {"fetches the mod that is missing",
         [] {
             return window("BlockedModsDialog") && QFile::rename("fetched.jar", "downloads/Rune_Stones-1.1 (1).jar");
         }},
        {"goes on, as it was found", [] { return press("BlockedModsDialog", "OK"); }},

        {"confirms the import from Modrinth", confirm},
        {"wants no optional mods", [] { return press("OptionalModDialog", "OK"); }},
        {"trusts the files",
         [] { return press("UntrustedModsDialog", "I trust this modpack and wish to proceed regardless"); }},
        {"goes on", [] { return press("UntrustedModsDialog", "OK"); }},

        {"confirms the import from Technic", confirm},
        {"sees the instance", [] { return QFile::exists("instances/lantern-isles/instance.cfg"); }},
        {"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }},
    };
}

QList<Player::Step> Player::installPack(const char* service, const QString& pack, const QList<Step>& answers)
{
    const auto seesLogo = [] {
        const auto* const icon = window("NewInstanceDialog")->findChild<QAbstractButton*>("iconButton");
        return icon->icon().name().isEmpty(); // those of the launcher have one
    };
    return QList<Step>{
               {"asks for an instance", [] { return !window("ProgressDialog") && trigger("actionAddInstance"); }},
               {"goes to the page of a service", [service] { return choose("NewInstanceDialog", service); }},
               {"finds a pack there", [pack] { return choose("NewInstanceDialog", pack); }},
               {"sees its logo, once its versions are there", seesLogo},
               {"names a group", [service] { return type("NewInstanceDialog", "groupBox", service); }},
               {"takes the pack", [] { return press("NewInstanceDialog", "OK"); }},
           } +
           answers + QList<Step>{{"has it", [pack] { return QFile::exists("instances/" + pack + "/instance.cfg"); }}};
}

QList<Player::Step> Player::browsePacks()
{
    const QList<Step> atlAnswers{
        {"reads what the pack says", [] { return press("Installing", "OK"); }},
        {"wants what is recommended", [] { return press("AtlOptionalModDialog", "Select Recommended"); }},
        {"goes on", [] { return press("AtlOptionalModDialog", "Install"); }},
        {"prefers the older loader", [] { return choose("VersionSelectDialog", "0.15.11"); }},
        {"goes on", [] { return press("VersionSelectDialog", "OK"); }},
    };
    const QList<Step> modrinthAnswers{{"wants no optional mods", [] { return press("OptionalModDialog", "OK"); }}};
    return installPack("ATLauncher", "Crossroads", atlAnswers) +
           installPack("Modrinth", "Lantern Trails", modrinthAnswers) + installPack("FTB", "Zero Gravity") +
           installPack("FTB Legacy", "Winter Post") + installPack("FTB App Import", "Quiet Harbour") +
           installPack("Technic", "Lantern Isles") +
           QList<Step>{{"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }}};
}

QList<Player::Step> Player::updateModpack()
{
    return {
        {"looks at the modpack",
         [] { return choose("InstanceWindow", "CurseForge") || choose("InstanceWindow", "Modrinth"); }},
        {"updates it", [] { return press("ManagedPackPage", "Update Pack"); }},
        {"keeps the world that came with it", [] { return press("QMessageBox", "No"); }},
        {"reads that it is updated",
         [] {
             const QWidget* const box = window("QMessageBox");
             return box && box->windowTitle() == "Update Successful" && press("QMessageBox", "OK");
         }},
        {"closes the window", [] { return !window("QMessageBox") && close("InstanceWindow"); }},
    };
}

QList<Player::Step> Player::signIn()
{
    return {
        {"wants to add an account", [] { return press("QMessageBox", "Yes"); }},
        {"adds that of Microsoft", [] { return trigger("actionAddMicrosoft", "PageDialog"); }},
        {"closes the accounts when it is there",
         [] { return choose("AccountListPage", "Steve") && close("PageDialog"); }},
        {"reads that the sign-in cannot be kept", [] { return press("QMessageBox", "OK"); }},
    };
}

QList<Player::Step> Player::changeInstance()
{
    return {
        {"looks at the components", [] { return choose("InstanceWindow", "Version"); }},
        {"asks for a mod loader", [] { return trigger("actionInstall_Loader", "VersionPage"); }},
        {"decides for Fabric", [] { return choose("InstallLoaderDialog", "Fabric"); }},
        {"takes the older version", [] { return choose("InstallLoaderDialog", "0.15.11"); }},
        {"installs it", [] { return press("InstallLoaderDialog", "OK"); }},
        {"sees it", [] { return !window("InstallLoaderDialog") && choose("VersionPage", "Fabric Loader"); }},

        {"looks at the mods", [] { return choose("InstanceWindow", "Mods"); }},
        {"wants to add one", [] { return trigger("actionAddItem", "ModFolderPage"); }},
        {"names its file", [] { return type("QFileDialog", "fileNameEdit", QDir::current().filePath("lantern.jar")); }},
        {"adds it", [] { return press("QFileDialog", "Open"); }},
        {"sees it", [] { return !window("QFileDialog") && choose("ModFolderPage", "lantern"); }},
        {"goes to another", [] { return choose("ModFolderPage", "useful"); }},
        {"disables that", [] { return trigger("actionDisableItem", "ModFolderPage"); }},

        {"looks at the worlds", [] { return choose("InstanceWindow", "Worlds"); }},
        {"goes to the only one", [] { return choose("WorldListPage", "Home"); }},
        {"wants to copy it", [] { return trigger("actionCopy", "WorldListPage"); }},
        {"names the copy", [] { return type("QInputDialog", {}, "Second Home"); }},
        {"copies it", [] { return press("QInputDialog", "OK"); }},
        {"goes to the copy", [] { return !window("ProgressDialog") && choose("WorldListPage", "Second Home"); }},
        {"joins it", [] { return trigger("actionJoin", "WorldListPage"); }},

        {"reads that the new mod is there", [] { return reads("InstanceWindow", "[✔] lantern"); }},
        {"reads that the other is disabled", [] { return reads("InstanceWindow", "[✘] useful.jar (disabled)"); }},
        {"reads which world it is", [] { return reads("InstanceWindow", "Told to join the world: Second Home"); }},
        {"closes the window", [] { return close("InstanceWindow"); }},
    };
}

void Player::goOn()
{
    if (m_steps.isEmpty())
        return;
    const Step step = m_steps.first();
    if (step.isDone()) {
        qInfo("The player %s.", step.what);
        m_steps.removeFirst();
        m_patience.start();
    } else if (m_patience.hasExpired(30000)) {
        for (const QWidget* widget : QApplication::topLevelWidgets()) {
            if (widget->isVisible())
                qInfo() << "Open:" << widget << widget->windowTitle() << widget->property("text").toString();
        }
        qFatal("The player never %s.", step.what);
    }
}

QWidget* Player::window(const char* className)
{
    for (QWidget* widget : QApplication::allWidgets()) {
        if (widget->isVisible() && (widget->inherits(className) || widget->windowTitle() == className))
            return widget;
    }
    return nullptr;
}

bool Player::trigger(const char* action, const char* windowClass)
{
    const QWidget* const where = window(windowClass);
    auto* const found = where ? where->findChild<QAction*>(action) : nullptr;
    return found && found->isEnabled() && found->isVisible() &&
           QMetaObject::invokeMethod(found, &QAction::trigger, Qt::QueuedConnection);
}

bool Player::choose(const char* windowClass, const QString& text)
{
    const QWidget* const where = window(windowClass);
    for (auto* view : where ? where->findChildren<QAbstractItemView*>() : QList<QAbstractItemView*>()) {
        for (int column = 0; view->isVisible() && column < view->model()->columnCount(); ++column) {
            const QModelIndexList found =
                view->model()->match(view->model()->index(0, column), Qt::DisplayRole, text, 1, Qt::MatchExactly);
            if (!found.isEmpty()) {
                view->setCurrentIndex(found.first());
                return true;
            }
        }
    }
    return false;
}

bool Player::press(const char* windowClass, const QString& text)
{
    const QWidget* const where = window(windowClass);
    if (!where)
        return false;
    for (QAbstractButton* button : where->findChildren<QAbstractButton*>()) {
        if (button->isVisible() && button->isEnabled() && QString(button->text()).remove('&') == text)
            return QMetaObject::invokeMethod(button, &QAbstractButton::click, Qt::QueuedConnection);
    }
    return false;
}

bool Player::type(const char* windowClass, const char* field, const QString& text)
{
    const QWidget* const where = window(windowClass);
    if (!where)
        return false;
    const auto* const box = where->findChild<QComboBox*>(field);
    auto* const edit = box ? box->lineEdit() : where->findChild<QLineEdit*>(field);
    if (!edit)
        return false;
    edit->selectAll();
    edit->insert(text); // which counts as typed
    return true;
}

bool Player::putMods(const QStringList& names)
{
    const QDir mods("instances/First/minecraft/mods");
    return mods.mkpath(".") && std::all_of(names.begin(), names.end(), [&mods](const QString& name) {
               return QFile(mods.filePath(name)).open(QIODevice::WriteOnly);
           });
}

bool Player::reads(const char* windowClass, const QString& text)
{
    const QWidget* const where = window(windowClass);
    const auto texts = where ? where->findChildren<QPlainTextEdit*>() : QList<QPlainTextEdit*>();
    return std::any_of(texts.begin(), texts.end(), [&text](const QPlainTextEdit* edit) {
        return edit->isVisible() && edit->toPlainText().contains(text);
    });
}

bool Player::close(const char* windowClass)
{
    QWidget* const found = window(windowClass);
    return found && QMetaObject::invokeMethod(found, &QWidget::close, Qt::QueuedConnection);
}

class PlayerPlugin : public QGenericPlugin
{
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "player.json")

public:
    QObject* create(const QString& key, const QString& specification) override
    {
        if (key != "player")
            return nullptr;
        const QHash<QString, QList<Player::Step>> stories{
            {"answer", Player::answerQuestions()},
            {"close", Player::closeQuestions()},
            {"leave", Player::leave()},
            {"import", Player::import()},
            {"packs", Player::importPacks()},
            {"browse", Player::browsePacks()},
            {"updateModpack", Player::updateModpack()},
            {"signIn", Player::signIn()},
            {"change", Player::changeInstance()},
            {"join", Player::joinCommunity()},
            {"update", Player::updatePack()},
        };
        return new Player(stories.value(specification, Player::firstGame(specification)));
    }
};

#include "Player.moc"
