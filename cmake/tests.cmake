# One test program for each library of the host and each layer of the library, with its name as label.
find_package(GTest REQUIRED)

file(GLOB world_files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/world/*.cpp)
set(world_tests ${world_files})
list(FILTER world_tests INCLUDE REGEX "_test\\.cpp$")
list(FILTER world_files EXCLUDE REGEX "_test\\.cpp$")
add_library(world STATIC ${world_files})
target_include_directories(world PUBLIC ${PROJECT_SOURCE_DIR}/tests/world PRIVATE $<TARGET_PROPERTY:entry_points,INTERFACE_INCLUDE_DIRECTORIES>)
target_link_libraries(world PUBLIC kernel kvovru_open)

add_custom_target(threaded)  # the programs with the label "threads"

# kv_test(label NEEDS targets FILES sources)
function(kv_test label)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "NEEDS;FILES")
  add_executable(${label}_test ${arg_FILES})
  kv_share_headers(${label}_test kvgufu_test <gmock/gmock.h>)
  target_link_libraries(${label}_test PRIVATE ${arg_NEEDS} GTest::gmock_main GTest::gmock GTest::gtest)
  add_test(NAME ${label} COMMAND ${label}_test --gtest_brief=1)
  set_tests_properties(${label} PROPERTIES LABELS ${label} TIMEOUT 300)
  foreach(file ${arg_FILES})
    file(STRINGS ${file} threads REGEX "^#include <(thread|future)>" LIMIT_COUNT 1)
    if(threads)
      set_tests_properties(${label} PROPERTIES LABELS "${label};threads")
      add_dependencies(threaded ${label}_test)
    endif()
  endforeach()
endfunction()

get_property(libraries GLOBAL PROPERTY kv_host_libraries)
foreach(library ${libraries})
  file(GLOB files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/host/${library}/*_test.cpp)
  if(files)
    kv_test(${library} NEEDS ${library} FILES ${files})
  endif()
endforeach()

target_link_libraries(kvrvtfu_test PRIVATE kernel)  # tasks run down to the kernel side
kv_test(world NEEDS world FILES ${world_tests})
target_include_directories(world_test PRIVATE $<TARGET_PROPERTY:entry_points,INTERFACE_INCLUDE_DIRECTORIES>)

file(GLOB files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/*_test.cpp)
kv_test(library NEEDS kvovru_open kernel FILES ${files})  # as a whole
target_link_options(library_test PRIVATE LINKER:--no-as-needed)  # its classes are found by name, no symbol asks for it

get_property(tested GLOBAL PROPERTY kv_tested)
foreach(subsystem ${tested})
  get_property(files GLOBAL PROPERTY kv_tests_of_${subsystem})
  kv_test(${subsystem} NEEDS world FILES ${files})
  target_include_directories(${subsystem}_test PRIVATE $<TARGET_PROPERTY:${subsystem},INTERFACE_INCLUDE_DIRECTORIES>)
endforeach()

# Whole tasks of all kinds: a program for each subject, so that they run side by side.
file(GLOB files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/tasks/*.cpp)
list(FILTER files EXCLUDE REGEX "_test\\.cpp$")
add_library(task_kinds STATIC ${files})
target_include_directories(task_kinds PUBLIC $<TARGET_PROPERTY:entry_points,INTERFACE_INCLUDE_DIRECTORIES>)
target_link_libraries(task_kinds PUBLIC world GTest::gtest)
foreach(subject history faults concurrency storing attributes)
  kv_test(${subject} NEEDS task_kinds FILES tests/tasks/${subject}_test.cpp)
endforeach()

get_directory_property(flags LINK_OPTIONS)  # the sanitizers
add_test(NAME installed
  COMMAND bash ${PROJECT_SOURCE_DIR}/tests/installed/run.sh ${PROJECT_BINARY_DIR} ${CMAKE_CXX_COMPILER} ${CMAKE_C_COMPILER} ${flags})
set_tests_properties(installed PROPERTIES LABELS entry_points TIMEOUT 300)

# Each code that the library has a name for also has a text; the test prints those that lack one.
add_test(NAME codeTexts WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} COMMAND bash -c [=[
  codes() { grep -oE -- '-?[0-9]+$' | sort -u; }
  ! comm -23 <(grep -rhoE 'k\w+ = -[0-9]{5,6}\b|kWarning\w* = [0-9]+' source codegen | codes) <(grep -oE '\{-?[0-9]+' host/kvjoxtu/statusTexts.cpp | codes) | grep .
]=])
set_tests_properties(codeTexts PROPERTIES LABELS kvjoxtu)
