launcher_test(tst_ModpackTask LINKS modpacks)
