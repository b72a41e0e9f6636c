launcher_test(tst_APIPage LINKS ui-settings)
launcher_test(tst_AccountListPage LINKS ui-settings)
launcher_test(tst_AppearancePage LINKS ui-settings bundle)
launcher_test(tst_CustomCommands LINKS ui-settings)
launcher_test(tst_EnvironmentVariables LINKS ui-settings)
launcher_test(tst_ExternalToolsPage LINKS ui-settings)
launcher_test(tst_InstallJavaDialog LINKS ui-settings)
launcher_test(tst_JavaCommon LINKS ui-settings)
launcher_test(tst_JavaPage LINKS ui-settings)
launcher_test(tst_JavaSettingsWidget LINKS ui-settings)
launcher_test(tst_JavaWizardPage LINKS ui-settings bundle)
launcher_test(tst_LanguagePage LINKS ui-settings)
launcher_test(tst_LauncherPage LINKS ui-settings)
launcher_test(tst_MinecraftSettingsWidget LINKS ui-settings)
launcher_test(tst_ProxyPage LINKS ui-settings)
launcher_test(tst_SettingsForm LINKS ui-settings)
launcher_test(tst_SetupWizard LINKS ui-settings)
launcher_test(tst_WizardPages LINKS ui-settings)

# Sets an address for help pages, which a build without options lacks.
set_property(TEST tst_JavaWizardPage APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${CMAKE_CURRENT_LIST_DIR}/../common/services.json
)
