include(GNUInstallDirs)
get_property(libraries GLOBAL PROPERTY LIRKA_LIBRARIES)
get_property(programs GLOBAL PROPERTY LIRKA_PROGRAMS)
# Programs and libraries stay in one folder, as in the build, with the resources beside it.
install(TARGETS ${libraries} ${programs} RUNTIME DESTINATION bin LIBRARY DESTINATION bin)
install(DIRECTORY resources/ DESTINATION Lirka_Resources)
install(DIRECTORY auxiliaries units processing dynamics devices testingUtilities
  DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/lirka FILES_MATCHING PATTERN "*.h")
install(DIRECTORY DESTINATION Lirka_Plugins)
