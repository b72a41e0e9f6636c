launcher_test(tst_CssMetadata LINKS formats)
launcher_test(tst_MurmurHash2 LINKS formats)
launcher_test(tst_Nbt LINKS formats)
launcher_test(tst_NbtIo LINKS formats)
