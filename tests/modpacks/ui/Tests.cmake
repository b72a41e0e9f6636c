launcher_test(tst_BlockedModsDialog LINKS modpacks-ui)
launcher_test(tst_ExportPackDialog LINKS modpacks-ui)
launcher_test(tst_OptionalModDialog LINKS modpacks-ui)
launcher_test(tst_UntrustedModsDialog LINKS modpacks-ui)
