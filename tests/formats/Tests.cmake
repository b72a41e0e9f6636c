launcher_test(tst_MurmurHash2 LINKS formats)
