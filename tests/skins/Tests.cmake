launcher_test(tst_SkinList LINKS skins)
