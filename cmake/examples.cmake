# Each source in examples/ is a program that uses the library as a host does. README.md shows one of them.
set(readme ${PROJECT_SOURCE_DIR}/README.md)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${readme})
file(READ ${readme} text)
string(REGEX MATCH "```cpp\n([^`]+)```" text "${text}")
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/readme.cpp CONTENT "${CMAKE_MATCH_1}" @ONLY)

file(GLOB examples CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/examples/*.cpp)
foreach(source ${examples})
  get_filename_component(name ${source} NAME_WE)
  add_executable(${name} ${source})
  target_link_libraries(${name} PRIVATE kvovru kernel)
  target_include_directories(${name} PRIVATE $<TARGET_PROPERTY:foundation,INTERFACE_INCLUDE_DIRECTORIES>)
  add_test(NAME ${name} COMMAND ${name})
  set_tests_properties(${name} PROPERTIES LABELS examples TIMEOUT 300)
endforeach()

add_test(NAME readme COMMAND ${CMAKE_COMMAND} -E compare_files ${PROJECT_BINARY_DIR}/readme.cpp ${PROJECT_SOURCE_DIR}/examples/gauges.cpp)
set_tests_properties(readme PROPERTIES LABELS examples)
set_tests_properties(gauges PROPERTIES PASS_REGULAR_EXPRESSION "^1.000 mV, 2.000 mV, 3.000 mV, 4.000 mV, status 0\n$")

# The tour's other ways: each product, a simulated device, and an option that it doesn't know
add_test(NAME tour_options COMMAND sh -ec "for option in --simulated --product=OV-P4420 --product=OV-P4450 --classes --help; do $<TARGET_FILE:tour> $option; done")
add_test(NAME tour_wrongOption COMMAND sh -c "$<TARGET_FILE:tour> --unknown; test $? = 2")
set_tests_properties(tour_options tour_wrongOption PROPERTIES LABELS examples TIMEOUT 300)
