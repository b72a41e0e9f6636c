# Programs that run in the player's Java, which may be as old as Java 8.

# launcher_jar(<name> SOURCES <files>... [MAIN <class that `java -jar` runs>] [USES <jars of the same folder>...])
function(launcher_jar name)
    cmake_parse_arguments(ARG "" "MAIN" "SOURCES;USES" ${ARGN})
    set(classes ${CMAKE_CURRENT_BINARY_DIR}/${name})
    set(jar ${CMAKE_CURRENT_BINARY_DIR}/${name}.jar)
    list(TRANSFORM ARG_SOURCES PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    list(TRANSFORM ARG_USES REPLACE "(.+)" "${CMAKE_CURRENT_BINARY_DIR}/\\1.jar")
    list(JOIN ARG_USES ":" class_path)
    set(manifest "Manifest-Version: 1.0\n")
    if(ARG_MAIN)
        string(APPEND manifest "Main-Class: ${ARG_MAIN}\n")
    endif()
    file(CONFIGURE OUTPUT ${classes}.manifest CONTENT "${manifest}")
    # CMake packs the jar, as not every `jar` tool can fix the timestamps.
    add_custom_command(OUTPUT ${jar}
        COMMAND ${CMAKE_COMMAND} -E rm -rf ${classes}
        COMMAND ${Java_JAVAC_EXECUTABLE} --release 8 -Xlint:all,-options -encoding UTF-8 -cp "${class_path}" -d ${classes}
            ${ARG_SOURCES}
        COMMAND ${CMAKE_COMMAND} -E copy ${classes}.manifest ${classes}/META-INF/MANIFEST.MF
        COMMAND ${CMAKE_COMMAND} -E chdir ${classes}
            ${CMAKE_COMMAND} -E tar cf ${jar} --format=zip --mtime=2000-01-01 .
        DEPENDS ${ARG_SOURCES} ${ARG_USES} ${classes}.manifest
        VERBATIM
    )
    add_custom_target(${name} DEPENDS ${jar})
endfunction()
