launcher_test(tst_MessageLevel LINKS launch)
launcher_test(tst_LogModel LINKS launch)
