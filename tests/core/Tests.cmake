launcher_test(tst_FileSystem LINKS core)
