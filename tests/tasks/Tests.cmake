# launcher_test(tst_<Name> LINKS tasks)
