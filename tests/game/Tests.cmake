launcher_test(tst_ComponentResolution LINKS game)
launcher_test(tst_ComponentUpdateTask LINKS game)
launcher_test(tst_ExternalTools LINKS game)
launcher_test(tst_InstanceCreation LINKS game)
