launcher_test(tst_DesktopServices LINKS core)
launcher_test(tst_FileSystem LINKS core)
