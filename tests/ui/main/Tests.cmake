launcher_test(tst_ExportInstanceDialog LINKS ui-main)
launcher_test(tst_AboutDialog LINKS ui-main bundle)
launcher_test(tst_MainWindow LINKS ui-main bundle)
launcher_test(tst_News LINKS ui-main)
