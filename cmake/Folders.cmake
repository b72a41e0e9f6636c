# Each folder of src/ is one library: static in a release, shared for editing and tests, so that tests stay small. A
# folder may include only what it links: the test "forbidden_includes" reads LAYERS and fails on others.

set_property(GLOBAL PROPERTY LAYERS "")

# All folders reuse the precompiled headers of `core`.
function(share_precompiled_headers name)
    if(name STREQUAL core)
        target_precompile_headers(core PRIVATE <Precompiled.h>)
    else()
        target_precompile_headers(${name} REUSE_FROM core)
    endif()
    # GCC rejects precompiled headers when a macro differs, such as the one that CMake defines for each shared library.
    set_target_properties(${name} PROPERTIES DEFINE_SYMBOL "")
endfunction()

# launcher_folder(<name> SOURCES <files>... [LINKS <folders and libraries>...])
function(launcher_folder name)
    cmake_parse_arguments(ARG "" "" "SOURCES;LINKS" ${ARGN})
    add_library(${name} ${ARG_SOURCES})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${ARG_LINKS})
    share_precompiled_headers(${name})

    file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
    set_target_properties(${name} PROPERTIES FOLDER_PATH ${folder})
    set_property(GLOBAL APPEND PROPERTY LAYERS ${name})
endfunction()

# launcher_test(<source without .cpp> [ON_DISPLAY] [LINKS <folders and libraries>...]), from the folder's Tests.cmake
# ON_DISPLAY runs the test on an X server, for what the offscreen platform lacks, such as drag and drop.
function(launcher_test name)
    cmake_parse_arguments(ARG "ON_DISPLAY" "" "LINKS" ${ARGN})
    add_executable(${name} ${CMAKE_CURRENT_LIST_DIR}/${name}.cpp)
    target_link_libraries(${name} PRIVATE testkit ${ARG_LINKS})
    target_precompile_headers(${name} REUSE_FROM testmain)
    # Nearly always empty, as tests include their own moc file. Loading the precompiled headers for it takes seconds.
    set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/mocs_compilation.cpp PROPERTIES
        SKIP_PRECOMPILE_HEADERS ON)
    set_target_properties(${name} PROPERTIES UNITY_BUILD OFF) # a single source, which would warn when included
    set(platform offscreen)
    set(display "")
    if(ARG_ON_DISPLAY)
        set(platform xcb)
        set(display xvfb-run -a)
    endif()
    add_test(NAME ${name} COMMAND ${display} $<TARGET_FILE:${name}>)
    # Keeps tests out of the developer's key ring. Qt 6.8 would leak its request to the desktop's portal.
    set(alone "DBUS_SESSION_BUS_ADDRESS=disabled:;QT_NO_XDG_DESKTOP_PORTAL=1")
    # Spaces or quotes in the path of the temporary folder would break the scripts and comparisons of some tests.
    list(APPEND alone TMPDIR=/tmp)
    set(leaks suppressions=${PROJECT_SOURCE_DIR}/tests/leaks.supp:print_suppressions=0)
    # The sanitizer of GCC 12 guesses the size of a plugin's thread-local data. When the data begins 16 bytes after a
    # page boundary, the guess is wrong and the leak check crashes. Leaks are found without the guess too.
    set(asan intercept_tls_get_addr=0)
    # Many tests at once would fill the memory if each kept 256 MiB of freed memory, as the sanitizer does by default.
    string(APPEND asan :quarantine_size_mb=32)
    set_tests_properties(${name} PROPERTIES
        TIMEOUT 120
        ENVIRONMENT "QT_QPA_PLATFORM=${platform};LC_ALL=C.UTF-8;${alone};ASAN_OPTIONS=${asan};LSAN_OPTIONS=${leaks}"
    )
endfunction()
