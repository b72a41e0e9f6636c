# `cmake --install` installs the launcher, and the files with which desktops list it and open its links.

set(entry ${PROJECT_BINARY_DIR}/${APPLICATION_FILES}.desktop)
configure_file(cmake/launcher.desktop.in ${entry} @ONLY)

install(TARGETS tarnwick-launcher)
install(FILES ${entry} DESTINATION share/applications)
install(FILES LICENSE DESTINATION share/doc/tarnwick-launcher)
install(DIRECTORY ${PROJECT_BINARY_DIR}/bundle/hicolor DESTINATION share/icons)
