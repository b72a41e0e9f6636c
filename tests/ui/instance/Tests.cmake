launcher_test(tst_LaunchController LINKS ui-instance)
launcher_test(tst_InstanceWindow LINKS ui-instance bundle)
launcher_test(tst_LogPage LINKS ui-instance bundle)
launcher_test(tst_OtherLogsPage LINKS ui-instance bundle)
