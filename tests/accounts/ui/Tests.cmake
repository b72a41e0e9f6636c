launcher_test(tst_ChooseOfflineNameDialog LINKS accounts-ui)
launcher_test(tst_MSALoginDialog LINKS accounts-ui)
launcher_test(tst_ProfileSelectDialog LINKS accounts-ui)
launcher_test(tst_ProfileSetupDialog LINKS accounts-ui)
