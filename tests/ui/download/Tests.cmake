launcher_test(tst_ReviewMessageBox LINKS ui-download)
launcher_test(tst_ChooseProviderDialog LINKS ui-download)
launcher_test(tst_SearchFilter LINKS ui-download)
launcher_test(tst_VersionListWait LINKS ui-download)
