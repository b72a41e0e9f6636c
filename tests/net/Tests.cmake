launcher_test(tst_NetRequest LINKS net)
