launcher_test(tst_LaunchController LINKS ui-instance)
