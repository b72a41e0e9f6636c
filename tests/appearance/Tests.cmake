launcher_test(tst_BWRIcon LINKS appearance)
launcher_test(tst_IconList LINKS appearance bundle)
launcher_test(tst_IconUtils LINKS appearance)
launcher_test(tst_POTranslator LINKS appearance)
