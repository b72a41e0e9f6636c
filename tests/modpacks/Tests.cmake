launcher_test(tst_AtlRecords LINKS modpacks)
launcher_test(tst_ModpackTask LINKS modpacks)
