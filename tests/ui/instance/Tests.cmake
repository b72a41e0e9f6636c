launcher_test(tst_ExternalResourcesPage LINKS ui-instance)
launcher_test(tst_FilterModel LINKS ui-instance bundle)
launcher_test(tst_InfoFrame LINKS ui-instance)
launcher_test(tst_ExportToModListDialog LINKS ui-instance)
launcher_test(tst_ModFolderPage LINKS ui-instance)
launcher_test(tst_PackPages LINKS ui-instance)
launcher_test(tst_PlatformResourcesPage LINKS ui-instance)
launcher_test(tst_LaunchController LINKS ui-instance)
launcher_test(tst_InstanceWindow LINKS ui-instance bundle)
launcher_test(tst_LogPage LINKS ui-instance bundle)
launcher_test(tst_OtherLogsPage LINKS ui-instance bundle)
launcher_test(tst_ManagedPackPage LINKS ui-instance bundle)
launcher_test(tst_ScreenshotsPage LINKS ui-instance bundle)
launcher_test(tst_ServersPage LINKS ui-instance bundle)
launcher_test(tst_InstallLoaderDialog LINKS ui-instance)
launcher_test(tst_NewComponentDialog LINKS ui-instance)
launcher_test(tst_VersionPage LINKS ui-instance bundle)
launcher_test(tst_WorldListPage LINKS ui-instance bundle)

# Uploads need an id at the image host, which a build without options has none of.
set_property(TEST tst_ScreenshotsPage APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${CMAKE_CURRENT_LIST_DIR}/services.json
)
