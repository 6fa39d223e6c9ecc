# The library's layers: each sees only what stands below it.
add_library(host INTERFACE)
get_property(libraries GLOBAL PROPERTY kv_host_libraries)
list(REMOVE_ITEM libraries kernel)
target_link_libraries(host INTERFACE ${libraries})

set(managers source/kvzebr/cal/managers source/kvzebr/korrim/cal/managers)
set(storage_managers ${managers})
list(TRANSFORM storage_managers APPEND "/*EEPROM*.cpp")

kv_subsystem(foundation FOLDERS source/kvharlek source/kvharlek/qwa source/kvharlek/qwp codegen/kvovr NEEDS host)
kv_subsystem(products FOLDERS source/kvzebrlp source/kvzebrlp/korrim NEEDS foundation)
kv_subsystem(settings FOLDERS source/kvzebr/settings NEEDS products)
kv_subsystem(defaults FOLDERS codegen/kvovr/kvzebx/initializerFor NEEDS products)
kv_subsystem(framework FOLDERS source/kvzebx/framework NEEDS settings defaults)
kv_subsystem(runtime FOLDERS source/kvzebr/runtime NEEDS settings defaults)
kv_subsystem(calibration_storage
  FOLDERS source/kvzebp/tavORA source/kvzebr/tavORA source/kvzebr/tavORA/cal source/kvzebr/tavORA/cal/managers source/kvzebx/tavORA
  FILES ${storage_managers} source/kvzebr/korrim/cal/tBRXCartridgeCalKOJLoader.cpp
  NEEDS framework runtime)
kv_subsystem(calibration
  FOLDERS source/kvzebr/cal source/kvzebr/korrim/cal source/kvzebr/aoRefactor source/kvwezpr ${managers}
  WITHOUT "EEPROM|tBRXCartridgeCalKOJLoader"
  NEEDS calibration_storage)
kv_subsystem(drivers FOLDERS source/kvzebr/korrim source/kvzebr/korrim/quellin source/kvzebr/korrim/teds source/kvzebr/orvel NEEDS calibration)
kv_subsystem(entry_points FOLDERS source/kvzebr/korrim/sbrxk source/kvzebr/korrim/ai source/kvzebr/eeprom NEEDS drivers)
kv_subsystem(fft FOLDERS fft NEEDS foundation)
target_compile_options(fft PRIVATE -ffp-contract=off)  # results hold to the last bit
target_compile_options(fft PRIVATE --param=max-completely-peel-times=100 --param=max-completely-peeled-insns=100000)  # loops over a radix
set_source_files_properties(fft/quadPasses.cpp PROPERTIES COMPILE_OPTIONS -mavx2)  # only used where the processor has it

# kvovru exports its functions only; kvovru_open, for tests, shows everything.
get_property(subsystems GLOBAL PROPERTY kv_subsystems)
set(objects ${subsystems})
list(TRANSFORM objects REPLACE "(.+)" "$<TARGET_OBJECTS:\\1>")
foreach(library kvovru kvovru_open)
  add_library(${library} SHARED ${objects})
  target_link_libraries(${library} PUBLIC host)
endforeach()
target_link_options(kvovru PRIVATE -Wl,--version-script=${PROJECT_SOURCE_DIR}/cmake/exports.map)
set_property(TARGET kvovru APPEND PROPERTY LINK_DEPENDS ${PROJECT_SOURCE_DIR}/cmake/exports.map)
