# launcher_test(tst_<Name> LINKS launch)
