# cmake --install: the library, its headers and what pkg-config needs to find them.
include(GNUInstallDirs)
install(TARGETS vexa LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(TARGETS qxhttpget64 LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(DIRECTORY include/vexa DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
# Found from the file itself, so that the prefix may be chosen when installing.
file(RELATIVE_PATH VEXA_PREFIX_FROM_HERE /prefix/${CMAKE_INSTALL_LIBDIR}/pkgconfig /prefix)
configure_file(cmake/vexa.pc.in vexa.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/vexa.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
