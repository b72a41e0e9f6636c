launcher_test(tst_MainWindow LINKS ui-main bundle)
