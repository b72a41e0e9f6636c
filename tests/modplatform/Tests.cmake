launcher_test(tst_ModLoader LINKS modplatform)
launcher_test(tst_Packwiz LINKS modplatform)
launcher_test(tst_PlatformRecords LINKS modplatform)
