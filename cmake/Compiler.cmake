# Language level, warnings, sanitizers, ccache and mold. Optimisation, debug information and hardening are set in
# CMakePresets.json.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)

add_compile_options(-Wall -Wextra)
add_compile_definitions(QT_NO_CAST_TO_ASCII QT_NO_URL_CAST_FROM_STRING QT_NO_FOREACH QT_DISABLE_DEPRECATED_BEFORE=0x060400)
# Adds file and line to log messages in release builds too.
add_compile_definitions(QT_MESSAGELOGCONTEXT)

option(TARNWICK_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(TARNWICK_SANITIZE)
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
    add_link_options(-fsanitize=address,undefined)
    # A third of each test is data of the sanitizers, and relocating that at every start would take seconds.
    add_link_options($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()

# No function of the launcher is replaced at run time, so GCC may inline them in position-independent code too.
string(APPEND CMAKE_CXX_FLAGS_RELEASE " -fno-semantic-interposition")

find_program(CCACHE_PROGRAM ccache)
if(CCACHE_PROGRAM AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Paths are cached relative to the checkout, so that a second checkout builds from the same cache.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env
        CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}
        CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        ${CCACHE_PROGRAM}
    )
    add_compile_options(-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=) # __FILE__ is in each log message
    if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
        add_compile_options(-fpch-preprocess)
    endif()
endif()

# The sanitizers add millions of relocations to shared libraries. Packing these makes a library a quarter smaller. The
# system's loader rejects relocations packed by mold, so shared libraries use the default linker.
set(is_shared $<STREQUAL:$<TARGET_PROPERTY:TYPE>,SHARED_LIBRARY>)
find_program(MOLD_PROGRAM mold)
if(MOLD_PROGRAM)
    add_link_options($<$<NOT:${is_shared}>:-fuse-ld=mold>)
endif()
add_link_options($<${is_shared}:-Wl,-Bsymbolic-functions,-z,pack-relative-relocs>)
