# Programs and libraries stay in one folder, as in the build, with the resources beside it.
get_property(libraries GLOBAL PROPERTY LIRKA_LIBRARIES)
get_property(programs GLOBAL PROPERTY LIRKA_PROGRAMS)
install(TARGETS ${programs} DESTINATION bin)
install(TARGETS lirkadependencies ${libraries} EXPORT LirkaTargets DESTINATION bin)
install(DIRECTORY resources/ DESTINATION Lirka_Resources)
install(DIRECTORY DESTINATION Lirka_Plugins)
install(FILES tools/plot_recording.py DESTINATION tools)

# A plug-in finds all it needs by find_package(Lirka) and links Lirka::lirkaproc.
install(DIRECTORY auxiliaries units processing dynamics devices testingUtilities
  DESTINATION include/lirka OPTIONAL FILES_MATCHING PATTERN "*.h")
install(EXPORT LirkaTargets NAMESPACE Lirka:: DESTINATION lib/cmake/Lirka)
install(FILES cmake/LirkaConfig.cmake cmake/Packages.cmake DESTINATION lib/cmake/Lirka)
