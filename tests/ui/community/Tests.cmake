# Builds a test for which the community's site has an address.
function(community_test name)
    launcher_test(${name} LINKS ui-community ${ARGN})
    set_property(TEST ${name} APPEND PROPERTY ENVIRONMENT
        TARNWICKLAUNCHER_SERVICES=${PROJECT_SOURCE_DIR}/tests/ui/community/services.json)
endfunction()

community_test(tst_HomeState)
community_test(tst_HomeView)
community_test(tst_TarnwickAppearance)
community_test(tst_TarnwickFeed)
community_test(tst_TarnwickHome bundle)
community_test(tst_TarnwickMicrosoftDialog)
community_test(tst_TarnwickPack)
add_dependencies(tst_TarnwickPack SampleGame)
community_test(tst_TarnwickPackVerification)
community_test(tst_TarnwickPosts)
community_test(tst_TarnwickResidents)
community_test(tst_TarnwickSession)
community_test(tst_TarnwickSite)
community_test(tst_TarnwickWorkspace bundle)

# As root, the web engine starts only without its sandbox. The sanitizer would report errors of the engine itself.
community_test(tst_TarnwickSitePage bundle ON_DISPLAY)
set_property(TEST tst_TarnwickSitePage APPEND PROPERTY ENVIRONMENT
    QTWEBENGINE_DISABLE_SANDBOX=1 ASAN_OPTIONS=new_delete_type_mismatch=0:detect_leaks=0)
