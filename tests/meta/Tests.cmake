launcher_test(tst_JavaMetadata LINKS meta)
launcher_test(tst_JavaVersion LINKS meta)
launcher_test(tst_Require LINKS meta)
