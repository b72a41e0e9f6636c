launcher_test(tst_ModLoader LINKS modplatform)
