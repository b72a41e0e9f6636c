launcher_test(tst_ConcurrentTask LINKS tasks)
launcher_test(tst_SharedTask LINKS tasks)
launcher_test(tst_Task LINKS tasks)
launcher_test(tst_WorkerTask LINKS tasks)
