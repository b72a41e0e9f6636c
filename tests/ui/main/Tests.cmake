launcher_test(tst_ExportInstanceDialog LINKS ui-main)
launcher_test(tst_MainWindow LINKS ui-main bundle)
