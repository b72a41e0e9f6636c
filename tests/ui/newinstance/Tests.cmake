launcher_test(tst_CustomPage LINKS ui-newinstance)
