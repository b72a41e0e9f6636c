launcher_test(tst_CachedImage LINKS resources)
