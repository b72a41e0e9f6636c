# The options of a build, and constants about the build itself. The generated BuildOptions.h has all of them under the
# same names.

set(build_constants "")

macro(build_constant name value)
    string(APPEND build_constants "constexpr char ${name}[] = R\"(${value})\";\n")
endmacro()

macro(build_option name meaning)
    set(${name} "" CACHE STRING "${meaning}")
    build_constant(${name} "${${name}}")
endmacro()

# Addresses end without a slash. An empty option turns its feature off.
build_option(TARNWICK_SITE_URL "Community site, scheme and host")
build_option(TARNWICK_GAME_SERVER "Community game server, host or host:port")
build_option(TARNWICK_META_URL "Metadata index, scheme and host")
build_option(TARNWICK_NEWS_FEED_URL "News of the launcher, as an Atom feed")
build_option(TARNWICK_HELP_URL "Help pages, scheme and host")
build_option(TARNWICK_TRANSLATION_FILES_URL "Translation files, scheme and host")
build_option(TARNWICK_LEGACY_FILES_URL "Libraries of old Forge versions, scheme and host")
build_option(TARNWICK_PLAYER_FACES_URL "Pictures of players' faces, scheme and host")
build_option(TARNWICK_PACK_BOOTSTRAP_SHA256 "SHA-256 of packwiz-installer-bootstrap.jar in the official pack")
build_option(TARNWICK_PACK_INSTALLER_SHA256 "SHA-256 of packwiz-installer.jar in the official pack")
build_option(TARNWICK_TRANSLATIONS_URL "Web page of the translation project")
build_option(TARNWICK_SOURCE_URL "Web page of the source repository")
build_option(TARNWICK_UPDATE_FEED_URL "Update feed")
build_option(TARNWICK_UPDATE_PUBLIC_KEY "Ed25519 key that updates are signed with, in Base64")
build_option(TARNWICK_APP_ID "Application identifier, in reverse-domain form")
build_option(TARNWICK_MSA_CLIENT_ID "Client identifier for the Microsoft sign-in")
build_option(TARNWICK_FLAME_API_KEY "CurseForge API key")
build_option(TARNWICK_IMGUR_CLIENT_ID "Client identifier for image uploads")

# The base name of the desktop entry and of its icon.
set(APPLICATION_FILES ${TARNWICK_APP_ID})
if(NOT APPLICATION_FILES)
    set(APPLICATION_FILES tarnwick-launcher)
endif()

# Given as options, as reading them from the repository would rebuild the launcher after every commit.
build_option(TARNWICK_GIT_COMMIT "Commit of a release")
build_option(TARNWICK_GIT_TAG "Tag of a release")
build_option(TARNWICK_GIT_REFSPEC "Branch reference of a release")

string(TOLOWER "tarnwick-${CMAKE_SYSTEM_NAME}-${CMAKE_SYSTEM_PROCESSOR}" build_platform)
string(TIMESTAMP build_date "%Y-%m-%d" UTC)
build_constant(BUILD_PLATFORM "${build_platform}")
build_constant(BUILD_DATE "${build_date}")
build_constant(COMPILER_NAME "${CMAKE_CXX_COMPILER_ID}")
build_constant(COMPILER_VERSION "${CMAKE_CXX_COMPILER_VERSION}")
build_constant(SYSTEM_NAME "${CMAKE_SYSTEM_NAME}")
build_constant(SYSTEM_VERSION "${CMAKE_SYSTEM_VERSION}")
build_constant(SYSTEM_PROCESSOR "${CMAKE_SYSTEM_PROCESSOR}")
build_constant(LIBRARY_SUFFIX "${CMAKE_SHARED_LIBRARY_SUFFIX}")
foreach(part MAJOR MINOR PATCH)
    string(APPEND build_constants "constexpr int VERSION_${part} = ${PROJECT_VERSION_${part}};\n")
endforeach()

file(GENERATE OUTPUT ${PROJECT_BINARY_DIR}/generated/BuildOptions.h CONTENT "${build_constants}")
