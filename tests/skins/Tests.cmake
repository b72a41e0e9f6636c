launcher_test(tst_SkinList LINKS skins)
launcher_test(tst_SkinManageDialog LINKS skins)
launcher_test(tst_SkinModel LINKS skins)
launcher_test(tst_SkinRequests LINKS skins)
