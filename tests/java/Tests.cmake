launcher_test(tst_JavaInstall LINKS java)
