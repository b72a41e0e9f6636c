launcher_test(tst_BaseVersionList LINKS tasks)
launcher_test(tst_ConcurrentTask LINKS tasks)
launcher_test(tst_SharedTask LINKS tasks)
launcher_test(tst_Task LINKS tasks)
