# Each source in examples/ is a program that uses the library as a host does, and checks what it gets. README.md shows one of them.
set(readme ${PROJECT_SOURCE_DIR}/README.md)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${readme})
file(READ ${readme} text)
string(REGEX MATCH "```cpp\n([^`]+)```" text "${text}")
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/readme.cpp CONTENT "${CMAKE_MATCH_1}" @ONLY)

# example_test(name command...)
function(example_test name)
  add_test(NAME example_${name} COMMAND ${ARGN})
  set_tests_properties(example_${name} PROPERTIES LABELS examples TIMEOUT 300)
endfunction()

file(GLOB examples CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/*.cpp)
foreach(source ${examples})
  get_filename_component(name ${source} NAME_WLE)
  if(name MATCHES "[^A-Za-z0-9_.+-]")  # can't name a target, as a file manager's "continuous (copy)"; ./run says so
    continue()
  endif()
  add_executable(example_${name} ${source})
  target_compile_options(example_${name} PRIVATE -Wno-error)  # a user's first try may leave a variable unused
  if(name MATCHES "^(output|lines)$")  # these need the tests' products
    target_link_libraries(example_${name} PRIVATE world)
    target_include_directories(example_${name} PRIVATE $<TARGET_PROPERTY:defaults,INTERFACE_INCLUDE_DIRECTORIES>)
  else()
    target_link_libraries(example_${name} PRIVATE kvovru kernel)
    target_include_directories(example_${name} PRIVATE $<TARGET_PROPERTY:foundation,INTERFACE_INCLUDE_DIRECTORIES>)
  endif()
  example_test(${name} example_${name})
endforeach()

# README.md has the program and the output that it tells of.
example_test(readmeProgram ${CMAKE_COMMAND} -E compare_files ${PROJECT_BINARY_DIR}/readme.cpp ${PROJECT_SOURCE_DIR}/examples/gauges.cpp)
example_test(readmeOutput bash -ec [=[set -o pipefail && "$1" | diff - <(sed -n '/^A simulated OV-P4410/,/^```/p' "$2" | sed '$d')]=]
  - $<TARGET_FILE:example_measure> ${readme})
set_tests_properties(example_gauges PROPERTIES PASS_REGULAR_EXPRESSION "^1.000 mV, 2.000 mV, 3.000 mV, 4.000 mV, 1000 samples, status 0\n$")

# The tour's other ways: each product, a simulated device, and an option that it doesn't know
foreach(option simulated product=OV-P4420 product=OV-P4450 classes help)
  example_test(tour_${option} example_tour --${option})
endforeach()
example_test(tourWrongOption sh -c "\"$1\" --unknown\ntest $? = 2" - $<TARGET_FILE:example_tour>)
