# The library that all tests link. `testmain`, below, has their precompiled headers.
add_library(testkit
    kit/AtlService.cpp
    kit/CommunityPages.cpp kit/CommunityPages.h
    kit/CommunityPictures.cpp kit/CommunityPictures.h
    kit/CommunityPosts.cpp kit/CommunityPosts.h
    kit/CommunitySite.cpp kit/CommunitySite.h
    kit/CurseForgeService.cpp kit/CurseForgeService.h
    kit/FakeJava.cpp kit/FakeJava.h
    kit/FtbAppFolder.h
    kit/FtbServices.cpp
    kit/HttpServer.cpp kit/HttpServer.h
    kit/ImageHost.h
    kit/KeyRingSession.h
    kit/ListedPacks.cpp kit/ListedPacks.h
    kit/LogCapture.cpp kit/LogCapture.h
    kit/MemorySecretStore.h
    kit/MessageBoxAnswerer.cpp kit/MessageBoxAnswerer.h
    kit/MetadataTree.cpp kit/MetadataTree.h
    kit/ModPlatforms.cpp kit/ModPlatforms.h
    kit/ModrinthService.cpp kit/ModrinthService.h
    kit/OfferedPacks.cpp kit/OfferedPacks.h
    kit/OfferedProjects.cpp kit/OfferedProjects.h
    kit/OfficialPack.cpp kit/OfficialPack.h
    kit/PackServices.cpp kit/PackServices.h
    kit/PaintedSkins.cpp kit/PaintedSkins.h
    kit/PlatformService.cpp kit/PlatformService.h
    kit/SignInServer.h
    kit/SkinServices.cpp kit/SkinServices.h
    kit/StatusServer.cpp kit/StatusServer.h
    kit/TemporaryData.cpp kit/TemporaryData.h
    kit/TestServices.cpp kit/TestServices.h
    kit/Widgets.h
)
qt_add_resources(testkit certificate PREFIX / FILES kit/localhost.pem)
target_include_directories(testkit PUBLIC ${PROJECT_SOURCE_DIR}/tests)
target_link_libraries(testkit PUBLIC net formats launch Qt6::Test Qt6::Widgets Qt6::Network)
add_dependencies(testkit StubGame)
share_precompiled_headers(testkit)

add_executable(testmain kit/Main.cpp)
target_link_libraries(testmain PRIVATE testkit)
target_precompile_headers(testmain PRIVATE <Precompiled.h> <QSignalSpy> <QTemporaryDir> <QTest>)

launcher_test(tst_HttpServer)
launcher_test(tst_Kit)
launcher_test(tst_ModPlatforms)
