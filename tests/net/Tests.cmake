launcher_test(tst_HttpMetaCache LINKS net)
launcher_test(tst_MetaCacheSink LINKS net)
launcher_test(tst_NetJob LINKS net)
launcher_test(tst_NetRequest LINKS net)
