launcher_test(tst_MessageLevel LINKS launch)
launcher_test(tst_LogModel LINKS launch)
launcher_test(tst_LogParser LINKS launch)
launcher_test(tst_LoggedProcess LINKS launch)
