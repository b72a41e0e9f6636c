launcher_test(tst_UntrustedModsDialog LINKS modpacks-ui)
