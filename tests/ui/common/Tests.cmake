launcher_test(tst_Dialog LINKS ui-common)
launcher_test(tst_FileDialogs LINKS ui-common)
launcher_test(tst_FileIgnoreProxy LINKS ui-common)
launcher_test(tst_IconPickerDialog LINKS ui-common)
launcher_test(tst_InstanceGuards LINKS ui-common)
launcher_test(tst_ListViewDelegate LINKS ui-common)
launcher_test(tst_Markdown LINKS ui-common)
launcher_test(tst_MessageBoxes LINKS ui-common)
launcher_test(tst_PageContainer LINKS ui-common)
launcher_test(tst_ProgressDialog LINKS ui-common)
launcher_test(tst_SmallWidgets LINKS ui-common)
launcher_test(tst_TextBrowser LINKS ui-common)
launcher_test(tst_VersionProxyModel LINKS ui-common bundle)
launcher_test(tst_VersionSelectDialog LINKS ui-common)
launcher_test(tst_VersionSelectWidget LINKS ui-common)
launcher_test(tst_WideBar LINKS ui-common)

# Sets an address for help pages, which a build without options lacks.
set_property(TEST tst_PageContainer APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${CMAKE_CURRENT_LIST_DIR}/services.json
)
