launcher_test(tst_MessageBoxes LINKS ui-common)
