launcher_test(tst_InstallJavaDialog LINKS ui-settings)
