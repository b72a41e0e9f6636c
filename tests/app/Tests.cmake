launcher_test(tst_GlobalSettings LINKS app)
launcher_test(tst_LauncherLog LINKS app)

launcher_test(tst_Program)
add_dependencies(tst_Program tarnwick-launcher)

launcher_test(tst_LocalPeer LINKS app)
add_executable(peer app/Peer.cpp)
target_link_libraries(peer PRIVATE app)
add_dependencies(tst_LocalPeer peer)
launcher_test(tst_Start LINKS app bundle)
