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
kv_subsystem(synchronization FOLDERS source/kvzebx/korrim/sync source/kvzebr/korrim/brxk NEEDS framework runtime)
kv_subsystem(calibration_storage
  FOLDERS source/kvzebp/tavORA source/kvzebr/tavORA source/kvzebr/tavORA/cal source/kvzebr/tavORA/cal/managers
          source/kvzebx/tavORA source/kvzebx/tavORA/ao
  FILES ${storage_managers} source/kvzebr/korrim/cal/tBRXCartridgeCalKOJLoader.cpp
  NEEDS framework runtime)
kv_subsystem(triggering FOLDERS source/kvzebx/korrim/trigger NEEDS synchronization calibration_storage)
kv_subsystem(calibration
  FOLDERS source/kvzebr/cal source/kvzebr/korrim/cal source/kvzebr/aoRefactor ${managers} source/kvwezpr
          source/kvwezpr/calibrationManagers source/kvwezpr/dataCollectors source/kvwezpr/storageStrategies source/kvwezpr/taskFacades
  WITHOUT "EEPROM|tBRXCartridgeCalKOJLoader"
  NEEDS calibration_storage)
kv_subsystem(watchdog FOLDERS source/kvzebx/korrim/watchdog source/kvzebr/korrim/watchdog NEEDS calibration_storage)
kv_subsystem(transfer FOLDERS source/kvzebx/korrim/input NEEDS triggering watchdog)
kv_subsystem(channel_options FOLDERS source/kvzebx/ai source/kvzebx/Accessories source/kvzebx/korrim NEEDS transfer)
kv_subsystem(module_analog_input FOLDERS source/kvzebx/korrim/ai/module NEEDS channel_options)
kv_subsystem(chassis_analog_input FOLDERS source/kvzebx/korrim/ai NEEDS module_analog_input)
kv_subsystem(analog_output FOLDERS source/kvzebx/korrim/ao NEEDS module_analog_input)
kv_subsystem(counters FOLDERS source/kvzebx/korrim/ctr source/kvzebx/qrt5/ctr source/kvzebx/qrt5/leq NEEDS module_analog_input)
kv_subsystem(digital FOLDERS source/kvzebx/dio source/kvzebx/cdio source/kvzebx/qrt5/cdio source/kvzebx/korrim/dio NEEDS module_analog_input)
kv_subsystem(drivers FOLDERS source/kvzebr/korrim source/kvzebr/korrim/quellin source/kvzebr/korrim/teds source/kvzebr/orvel NEEDS calibration)
kv_subsystem(entry_points FOLDERS source/kvzebr/korrim/sbrxk source/kvzebr/korrim/ai source/kvzebr/eeprom NEEDS drivers)
kv_subsystem(fft FOLDERS fft NEEDS foundation)
target_compile_options(fft PRIVATE -ffp-contract=off)  # results hold to the last bit
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  target_compile_options(fft PRIVATE --param=max-completely-peel-times=100 --param=max-completely-peeled-insns=100000)  # loops over a radix
endif()
if(CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64)
  set_source_files_properties(fft/quadPasses.cpp PROPERTIES COMPILE_OPTIONS -mavx2)  # only used where the processor has it
endif()
set_property(TARGET fft PROPERTY DISABLE_PRECOMPILE_HEADERS ON)  # Clang shares them only where all options are the same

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
