# What `cmake --install` brings: the library, its header, the guide, and how other builds find them, through
# find_package(qorin3dsharp) or pkg-config. All of it may be moved to another folder afterwards.
include(CMakePackageConfigHelpers)

if(PROJECT_IS_TOP_LEVEL) # as `cmake --install --strip` does: the debug information is 25 times the library
    install(CODE "set(CMAKE_INSTALL_DO_STRIP TRUE)")
endif()
install(TARGETS qorin3dsharp EXPORT qorin3dsharp)
install(FILES docs/statements.md docs/shelf.png docs/planogram.png DESTINATION ${CMAKE_INSTALL_DOCDIR})

set(PACKAGE_FOLDER ${CMAKE_INSTALL_LIBDIR}/cmake/qorin3dsharp)
install(EXPORT qorin3dsharp NAMESPACE qorin3dsharp:: FILE qorin3dsharpConfig.cmake DESTINATION ${PACKAGE_FOLDER})
write_basic_package_version_file(qorin3dsharpConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/qorin3dsharpConfigVersion.cmake DESTINATION ${PACKAGE_FOLDER})

set(PKGCONFIG_FOLDER ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig)
file(RELATIVE_PATH HEADERS_FROM_PKGCONFIG ${PKGCONFIG_FOLDER} ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(cmake/qorin3dsharp.pc.in qorin3dsharp.pc @ONLY)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/qorin3dsharp.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
