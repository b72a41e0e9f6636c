launcher_test(tst_CheckComboBox LINKS ui-common)
launcher_test(tst_GuiUtil LINKS ui-common)
launcher_test(tst_IconPickerDialog LINKS ui-common)
launcher_test(tst_InstanceQuestions LINKS ui-common)
launcher_test(tst_InstanceRename LINKS ui-common)
launcher_test(tst_InstanceShortcuts LINKS ui-common)
launcher_test(tst_LogView LINKS ui-common)
launcher_test(tst_MessageBoxes LINKS ui-common)
launcher_test(tst_NetworkJobFailedDialog LINKS ui-common)
launcher_test(tst_PageContainer LINKS ui-common)
launcher_test(tst_PageDialog LINKS ui-common)
launcher_test(tst_ProgressDialog LINKS ui-common)
launcher_test(tst_ProgressWidget LINKS ui-common)
launcher_test(tst_ProjectDescriptionPage LINKS ui-common)
launcher_test(tst_SmallWidgets LINKS ui-common)
launcher_test(tst_VersionProxyModel LINKS ui-common bundle)
launcher_test(tst_VersionSelectDialog LINKS ui-common)
launcher_test(tst_VersionSelectWidget LINKS ui-common)
launcher_test(tst_WideBar LINKS ui-common)

# Help pages, which a build without options has none of, and a paste service of the test's own.
set_property(TEST tst_GuiUtil tst_PageContainer APPEND PROPERTY
    ENVIRONMENT TARNWICKLAUNCHER_SERVICES=${CMAKE_CURRENT_LIST_DIR}/services.json
)
