launcher_test(tst_AtlRecords LINKS modpacks)
launcher_test(tst_FileResolvingTask LINKS modpacks)
launcher_test(tst_FlameManifest LINKS modpacks)
launcher_test(tst_ModpackTask LINKS modpacks)
