launcher_test(tst_AboutDialog LINKS ui-main bundle)
launcher_test(tst_CopyInstanceDialog LINKS ui-main bundle)
launcher_test(tst_CreateShortcutDialog LINKS ui-main)
launcher_test(tst_ExportInstanceDialog LINKS ui-main bundle)
launcher_test(tst_InstanceProxyModel LINKS ui-main)
launcher_test(tst_InstanceShortcuts LINKS ui-main)
launcher_test(tst_InstanceView ON_DISPLAY LINKS ui-main)
launcher_test(tst_InstanceViewAccessibility LINKS ui-main)
launcher_test(tst_LabeledToolButton LINKS ui-main)
launcher_test(tst_MainWindow LINKS ui-main bundle)
launcher_test(tst_MainWindowActions LINKS ui-main bundle)
launcher_test(tst_MainWindowCommunity LINKS ui-main bundle)
launcher_test(tst_News LINKS ui-main)

# Sets links and a news feed, which a build without options lacks.
set_property(TEST tst_MainWindow APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${CMAKE_CURRENT_LIST_DIR}/services.json
)
set_property(TEST tst_MainWindowCommunity APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${PROJECT_SOURCE_DIR}/tests/ui/community/services.json
)
