include(CMakePackageConfigHelpers)

set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/vtr)

set_target_properties(vtr_ks PROPERTIES EXPORT_NAME vtr)
set_target_properties(vtr_core PROPERTIES EXPORT_NAME core)
set_target_properties(vtr_ks vtr_core PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR})

# The library finds the core beside itself, in the build folder too. A run path of that folder's own would end
# in an empty entry, which the loader reads as the current directory.
set_target_properties(vtr_ks PROPERTIES INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON)

install(TARGETS vtr_ks vtr_core EXPORT vtr INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY include/vtr TYPE INCLUDE)
install(EXPORT vtr NAMESPACE vtr:: FILE vtr-config.cmake DESTINATION ${package_folder})

write_basic_package_version_file(vtr-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/vtr-config-version.cmake DESTINATION ${package_folder})

# The pkg-config file finds everything from its own place, so `cmake --install --prefix` works.
file(RELATIVE_PATH include_from_lib ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(cmake/vtr.pc.in vtr.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/vtr.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
