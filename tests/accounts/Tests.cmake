launcher_test(tst_Parsers LINKS accounts)
launcher_test(tst_AuthFlow LINKS accounts)
launcher_test(tst_MinecraftAccount LINKS accounts)
launcher_test(tst_AccountData LINKS accounts)
