launcher_test(tst_BaseInstance LINKS instances)
launcher_test(tst_InstanceCopy LINKS instances)
launcher_test(tst_InstanceList LINKS instances)
launcher_test(tst_InstanceStaging LINKS instances)
