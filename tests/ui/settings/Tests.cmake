launcher_test(tst_AccountListPage LINKS ui-settings)
launcher_test(tst_InstallJavaDialog LINKS ui-settings)
launcher_test(tst_JavaCommon LINKS ui-settings)
launcher_test(tst_SetupWizard LINKS ui-settings)
