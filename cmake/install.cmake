# The library for programs without a task: its header, with those of the host that it needs, and the stand-in host with its devices.
set_target_properties(kvovru PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR})
get_property(libraries GLOBAL PROPERTY kv_host_libraries)
set_target_properties(kernel PROPERTIES OUTPUT_NAME kvsimulated)
set_property(TARGET kvovru ${libraries} PROPERTY INSTALL_RPATH "$ORIGIN")
install(TARGETS kvovru ${libraries} LIBRARY DESTINATION lib NAMELINK_SKIP)

# Strings of the host need its base library: with this file -lkvovru names both.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/linkname.txt CONTENT "INPUT(libkvovru.so.${PROJECT_VERSION_MAJOR} AS_NEEDED(libkvgufu.so))\n")
install(FILES ${PROJECT_BINARY_DIR}/linkname.txt DESTINATION lib RENAME libkvovru.so)

install(FILES source/kvzebr/korrim/sbrxk/kvovru.h includes/kernel/kvsimulated.h DESTINATION include)
foreach(header tStatusRecord tJZGUID tString tVector allocation status types)
  install(FILES includes/kvgufu/${header}.h DESTINATION include/kvgufu)
endforeach()
