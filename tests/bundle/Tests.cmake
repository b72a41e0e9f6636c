launcher_test(tst_IconThemes LINKS bundle)
