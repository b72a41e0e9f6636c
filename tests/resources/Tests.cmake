launcher_test(tst_CachedImage LINKS resources)
launcher_test(tst_ModMetadata LINKS resources)
launcher_test(tst_World LINKS resources)
