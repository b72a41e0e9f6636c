launcher_test(tst_FirstQuestions LINKS app)
launcher_test(tst_GlobalSettings LINKS app)
launcher_test(tst_InstanceQuestions LINKS app)
launcher_test(tst_LauncherLog LINKS app)
launcher_test(tst_NetworkJobFailedDialog LINKS app)
launcher_test(tst_PageDialog LINKS app)
launcher_test(tst_SmallScreen LINKS app bundle)
launcher_test(tst_ToolTipFilter LINKS app)

# The system prefers fonts with Hebrew letters, and those of fixed width have none.
set_property(TEST tst_GlobalSettings APPEND PROPERTY ENVIRONMENT FC_LANG=he)

# At 144 DPI, 1.5 times the usual, Qt counts 1280 x 800 pixels as 853 x 533. A window that fits there also fits 1024 x
# 600.
set_property(TEST tst_SmallScreen APPEND PROPERTY ENVIRONMENT
    QT_QPA_PLATFORM=offscreen:configfile=${CMAKE_CURRENT_LIST_DIR}/small-screen.json QT_FONT_DPI=144
    TARNWICKLAUNCHER_SERVICES=${PROJECT_SOURCE_DIR}/tests/ui/community/services.json
)

launcher_test(tst_Program ON_DISPLAY)
add_dependencies(tst_Program tarnwick-launcher)

launcher_test(tst_LocalPeer LINKS app)
# With the launcher's other libraries, this program would take five times as long to start.
add_executable(peer app/Peer.cpp ${PROJECT_SOURCE_DIR}/src/app/LocalPeer.cpp ${PROJECT_SOURCE_DIR}/src/app/LocalPeer.h)
target_link_libraries(peer PRIVATE core Qt6::Network)
add_dependencies(tst_LocalPeer peer)
launcher_test(tst_Start LINKS app bundle)
add_dependencies(tst_Start peer)

add_library(player MODULE
    app/Player.cpp app/Player.h app/PlayerCommunity.cpp app/PlayerEvening.cpp app/PlayerFirstGame.cpp
    app/PlayerModpacks.cpp
)
target_link_libraries(player PRIVATE Qt6::Network Qt6::Widgets)
set_target_properties(player PROPERTIES UNITY_BUILD OFF
    LIBRARY_OUTPUT_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR}/plugins/generic)

# These tests run the built launcher, and restart it several times.
launcher_test(tst_FirstGame ON_DISPLAY LINKS formats)
launcher_test(tst_FirstModpack ON_DISPLAY LINKS modpacks)
launcher_test(tst_OneEvening ON_DISPLAY LINKS formats)
foreach(test tst_FirstGame tst_FirstModpack tst_OneEvening)
    target_sources(${test} PRIVATE sample/FrenchTexts.cpp sample/SampleServices.cpp)
    add_dependencies(${test} player tarnwick-launcher SampleGame)
    set_tests_properties(${test} PROPERTIES TIMEOUT 240)
endforeach()
