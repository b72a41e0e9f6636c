launcher_test(tst_AtlPage LINKS ui-newinstance)
launcher_test(tst_CustomPage LINKS ui-newinstance)
launcher_test(tst_ImportPage LINKS ui-newinstance)
launcher_test(tst_NewInstanceDialog LINKS ui-newinstance)
