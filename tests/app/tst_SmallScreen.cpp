// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/NetworkJobFailedDialog.h"
#include "app/PageDialog.h"
#include "appearance/TranslationsModel.h"
#include "game/MCEditTool.h"
#include "java/JavaInstallList.h"
#include "kit/HttpServer.h"
#include "kit/ScriptedTask.h"
#include "kit/Widgets.h"
#include "launch/LogModel.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "ui/accounts/ChooseOfflineNameDialog.h"
#include "ui/accounts/MSALoginDialog.h"
#include "ui/accounts/ProfileSelectDialog.h"
#include "ui/accounts/ProfileSetupDialog.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/common/PageContainer.h"
#include "ui/common/ProgressDialog.h"
#include "ui/common/ReviewDialog.h"
#include "ui/common/SubTaskProgressBar.h"
#include "ui/common/VersionSelectDialog.h"
#include "ui/community/HomeStates.h"
#include "ui/community/TarnwickHome.h"
#include "ui/download/ChooseProviderDialog.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ReviewMessageBox.h"
#include "ui/download/ScrollMessageBox.h"
#include "ui/instance/ExportToModListDialog.h"
#include "ui/instance/InstallLoaderDialog.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/instance/NewComponentDialog.h"
#include "ui/instance/ViewLogWindow.h"
#include "ui/instance/WorldDataPacksDialog.h"
#include "ui/main/AboutDialog.h"
#include "ui/main/CopyInstanceDialog.h"
#include "ui/main/CreateShortcutDialog.h"
#include "ui/main/ExportInstanceDialog.h"
#include "ui/main/ImportResourceDialog.h"
#include "ui/main/MainWindow.h"
#include "ui/main/MainWindowServices.h"
#include "ui/main/NewsDialog.h"
#include "ui/modpacks/AtlOptionalModDialog.h"
#include "ui/modpacks/BlockedModsDialog.h"
#include "ui/modpacks/ExportPackDialog.h"
#include "ui/modpacks/OptionalModDialog.h"
#include "ui/modpacks/UntrustedModsDialog.h"
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui/settings/AutoJavaWizardPage.h"
#include "ui/settings/InstallJavaDialog.h"
#include "ui/settings/JavaWizardPage.h"
#include "ui/settings/LanguageWizardPage.h"
#include "ui/settings/LoginWizardPage.h"
#include "ui/settings/PasteWizardPage.h"
#include "ui/settings/SettingsPages.h"
#include "ui/settings/SetupWizard.h"
#include "ui/settings/ThemeWizardPage.h"
#include "ui/skins/SkinManageDialog.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAction>
#include <QScreen>
#include <QTest>

namespace {

constexpr int titleBar = 35; // in pixels of the screen, whatever the font size
const QString longText = "A line as services and modpacks write them, about a file that cannot be found\n";

class ScreenServices : public MainWindowServices
{
public:
    ScreenServices()
    {
        m_network.m_internet = &m_internet;
        m_translations = &m_languages;
        m_logModel = &m_log;
        m_javalist = &m_javas;
        m_mcedit = &m_editor;
        m_capabilities = SupportsMSA;
        settings()->set("TarnwickInstanceId", "Pack");
        for (const char* id : {"Pack", "Other"})
            FS::write(path("instances/" + QString(id) + "/bwr-pack.json"), R"({"formatVersion": 1, "components": []})");
        addInstances({"Pack", "Other"});
        addAccount("Steve");
    }

    QList<BasePage*> createTarnwickSettingsPages() const override { return SettingsPages().getPages(); }
    MinecraftInstance* instance(const QString& id = "Other")
    {
        return static_cast<MinecraftInstance*>(instances()->getInstanceById(id));
    }

    QWidget m_page;

private:
    HttpServer m_internet;
    TranslationsModel m_languages{"translations", nullptr, {}};
    LogModel m_log;
    JavaInstallList m_javas;
    MCEditTool m_editor{settings()};
};

using Opener = std::function<QWidget*(ScreenServices&)>;

QWidget* wizard(ScreenServices&)
{
    auto* wizard = new SetupWizard;
    for (QWizardPage* page : std::initializer_list<QWizardPage*>{
             new LanguageWizardPage(wizard), new JavaWizardPage(wizard), new AutoJavaWizardPage(wizard),
             new PasteWizardPage(wizard), new ThemeWizardPage(wizard), new LoginWizardPage(wizard)})
        wizard->addPage(page);
    return wizard;
}

QWidget* progress(ScreenServices&)
{
    auto* dialog = new ProgressDialog;
    auto* task = new ScriptedTask;
    task->setParent(dialog);
    task->start();
    dialog->setSkipButton(true, "Abort");
    dialog->openForRunningTask(task);
    for (int step = 0; step < 50; ++step) {
        TaskStepProgress progress;
        progress.uid = QUuid::createUuid();
        progress.state = TaskStepState::Running;
        progress.status = longText;
        emit task->stepProgress(progress);
    }
    if (!QTest::qWaitFor([dialog] { return dialog->findChildren<SubTaskProgressBar*>().size() == 50; }))
        qFatal("The steps are not shown");
    return dialog;
}

QWidget* review(ScreenServices&)
{
    auto* dialog = new ReviewMessageBox(nullptr, "Review");
    dialog->retranslateUi("mods");
    ReviewMessageBox::res_info mod;
    mod.name = mod.fileName = longText;
    for (int row = 0; row < 60; ++row)
        dialog->appendResource(mod);
    return dialog;
}

QWidget* blockedMods(ScreenServices&)
{
    static QList<BlockedMod> mods;
    mods = QList<BlockedMod>(60, {.name = "mod.jar", .websiteUrl = "https://example.org/mod"});
    return new BlockedModsDialog(nullptr, "Blocked", longText, mods, "sha1");
}

QWidget* failedRequests(ScreenServices&)
{
    auto* dialog = new NetworkJobFailedDialog("Job", 3, 60, 60);
    for (int request = 0; request < 60; ++request)
        dialog->addFailedRequest(QUrl("https://example.org/a/long/way/to/a/file.jar"), longText);
    return dialog;
}

QWidget* settings(ScreenServices&)
{
    static SettingsPages pages;
    return new PageDialog(&pages, {});
}

const std::pair<const char*, Opener> windows[] = {
    {"main window", [](auto&) { return new MainWindow; }},
    {"instance", [](auto& s) { return new InstanceWindow(s.instance()); }},
    {"launcher's logs", [](auto&) { return new ViewLogWindow; }},
    {"settings", settings},
    {"first questions", wizard},
    {"new instance", [](auto&) { return new NewInstanceDialog("", "", {}); }},
    {"copy", [](auto& s) { return new CopyInstanceDialog(s.instance()); }},
    {"export", [](auto& s) { return new ExportInstanceDialog(s.instance()); }},
    {"export for Modrinth",
     [](auto& s) { return new ExportPackDialog(s.instance(), nullptr, ModPlatform::ResourceProvider::Modrinth); }},
    {"export for CurseForge",
     [](auto& s) { return new ExportPackDialog(s.instance(), nullptr, ModPlatform::ResourceProvider::CurseForge); }},
    {"mod list", [](auto&) { return new ExportToModListDialog("Other", {}); }},
    {"shortcut", [](auto& s) { return new CreateShortcutDialog(s.instance()); }},
    {"icons", [](auto&) { return new IconPickerDialog; }},
    {"import", [](auto&) { return new ImportResourceDialog("mod.jar", ModPlatform::ResourceType::Mod); }},
    {"about", [](auto&) { return new AboutDialog; }},
    {"news", [](auto&) { return new NewsDialog({std::make_shared<NewsEntry>(longText, longText.repeated(90), "")}); }},
    {"skins", [](auto& s) { return new SkinManageDialog(nullptr, s.accounts()->at(0)); }},
    {"sign-in", [](auto&) { return new MSALoginDialog; }},
    {"offline name", [](auto&) { return new ChooseOfflineNameDialog(longText); }},
    {"account", [](auto&) { return new ProfileSelectDialog(longText, ProfileSelectDialog::GlobalDefaultCheck); }},
    {"profile", [](auto& s) { return new ProfileSetupDialog(s.accounts()->at(0)); }},
    {"mods",
     [](auto& s) {
         return new ResourceDownload::ModDownloadDialog(&s.m_page, s.instance()->loaderModList(), s.instance(), true);
     }},
    {"review", review},
    {"provider", [](auto&) { return new ChooseProviderDialog(nullptr); }},
    {"long question",
     [](auto&) { return new ScrollMessageBox(nullptr, "Title", longText, longText.repeated(300), longText); }},
    {"commands of others",
     [](auto&) {
         return new ReviewDialog("Title", longText, QList<ReviewDialog::Entry>(40, {"Command", longText}), "Yes", "No",
                                 nullptr);
     }},
    {"message",
     [](auto&) { return CustomMessageBox::plain(nullptr, "Title", longText.repeated(300), QMessageBox::Critical); }},
    {"blocked mods", blockedMods},
    {"untrusted mods", [](auto&) { return new UntrustedModsDialog(QStringList(60, longText), nullptr); }},
    {"optional mods", [](auto&) { return new OptionalModDialog(QStringList(60, longText), nullptr); }},
    {"failed requests", failedRequests},
    {"progress", progress},
    {"loader", [](auto& s) { return new InstallLoaderDialog(s.instance()->getPackProfile()); }},
    {"Java", [](auto& s) { return new Java::InstallDialog({}, s.instance()); }},
    {"component", [](auto&) { return new NewComponentDialog; }},
    {"data packs", [](auto& s) { return new WorldDataPacksDialog(s.instance(), "World", "World", &s.m_page); }},
    {"versions", [](auto& s) { return new VersionSelectDialog(s.javalist(), "Title"); }},
};

} // namespace

/// Opens each window on a small screen, and checks that it fits, with all its buttons.
class tst_SmallScreen : public QObject
{
    Q_OBJECT

    std::optional<ScreenServices> m_services;
    std::unique_ptr<QWidget> m_window;
    QStringList m_faults;

    void look(const QString& page)
    {
        QTest::qWait(0);
        const QSize room =
            m_window->screen()->availableSize() - QSize(0, qCeil(titleBar / m_window->devicePixelRatio()));
        const QSize needed = m_window->size().expandedTo(m_window->minimumSizeHint());
        if (needed.boundedTo(room) != needed)
            m_faults += QString("%1 needs %2 x %3").arg(page).arg(needed.width()).arg(needed.height());
        for (const auto* button : m_window->findChildren<QAbstractButton*>()) {
            const QRect place(button->mapTo(m_window.get(), QPoint()), button->size());
            if (button->isVisible() && !scrolls(button) && !m_window->rect().contains(place))
                m_faults += QString("%1 hides %2 \"%3\"").arg(page, button->objectName(), button->text());
        }
    }

    bool scrolls(const QWidget* widget) const
    {
        while (widget && widget != m_window.get() && !qobject_cast<const QAbstractScrollArea*>(widget))
            widget = widget->parentWidget();
        return widget != m_window.get();
    }

    void lookAtPages()
    {
        for (auto* container : m_window->findChildren<PageContainer*>()) {
            for (const BasePage* page : container->getPages()) {
                container->selectPage(page->id());
                look(page->id());
            }
        }
        if (auto* wizard = qobject_cast<QWizard*>(m_window.get())) {
            for (int page = 1; page < wizard->pageIds().size(); ++page) {
                wizard->next();
                look(wizard->currentPage()->metaObject()->className());
            }
        }
    }

    void lookAtWorkspace()
    {
        for (auto* button : m_window->findChildren<QAbstractButton*>()) {
            const bool startsWebView = QStringList{"nav-map", "nav-wiki"}.contains(button->objectName());
            if (!button->isVisible() || !button->property("nav").toBool() || startsWebView)
                continue;
            button->click();
            look(button->objectName());
        }
    }

    void lookAtMainWindow(MainWindow& window)
    {
        window.showTarnwickInstance(m_services->instance("Pack"), {});
        lookAtWorkspace();
        window.showTarnwickHome();
        auto* home = findOne<TarnwickHome>(window);
        home->setMicrosoftSignInState(TarnwickHome::Official, true, "Steve", {});
        home->setPackState(true, false, "1", "Pack 1", -1, "2");
        home->setDiscordState(true, false, profileWith("granted"), {});
        look("what is new");
        window.showTarnwickSettings({});
        lookAtWorkspace();
        findOne<QAction>(window, "actionShowInstances")->trigger();
        look("instances");
    }

private slots:
    void init() { m_services.emplace(); }
    void cleanup()
    {
        m_window.reset();
        m_services.reset();
        m_faults.clear();
    }

    void hasRoomFor_data()
    {
        QTest::addColumn<Opener>("open");
        for (const auto& [name, open] : windows)
            QTest::newRow(name) << open;
    }
    void hasRoomFor()
    {
        QFETCH(Opener, open);
        m_window.reset(open(*m_services));
        m_window->setAttribute(Qt::WA_DeleteOnClose, false);
        m_window->show();
        look("the first page");
        lookAtPages();
        if (auto* main = qobject_cast<MainWindow*>(m_window.get()))
            lookAtMainWindow(*main);
        QCOMPARE(m_faults.join('\n'), "");
    }
};

QTEST_MAIN(tst_SmallScreen)
#include "tst_SmallScreen.moc"
