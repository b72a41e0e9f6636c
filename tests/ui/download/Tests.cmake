launcher_test(tst_SearchFilter LINKS ui-download)
