launcher_test(tst_ChooseOfflineNameDialog LINKS ui-accounts)
launcher_test(tst_MSALoginDialog LINKS ui-accounts)
launcher_test(tst_ProfileSelectDialog LINKS ui-accounts)
launcher_test(tst_ProfileSetupDialog LINKS ui-accounts)
