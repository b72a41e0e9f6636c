launcher_test(tst_JavaInstall LINKS java)
launcher_test(tst_JavaInstallTasks LINKS java)
launcher_test(tst_JavaVersionList LINKS java)
