# cmake --install: the library, its headers and what pkg-config needs to find them.
include(GNUInstallDirs)
install(TARGETS vexa LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY include/vexa DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
configure_file(cmake/vexa.pc.in vexa.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/vexa.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
