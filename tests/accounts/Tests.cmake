launcher_test(tst_Parsers LINKS accounts)
