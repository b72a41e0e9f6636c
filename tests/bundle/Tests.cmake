launcher_test(tst_IconThemes LINKS bundle)
launcher_test(tst_Pictures LINKS bundle)
