# A folder is a room: its sources are all *.cpp files in it, its tests all *.cpp files in its test/ folder.
# Headers are included by their path in the repository (#include "common/container/records.h"), and a target
# sees only the rooms that it links.

# Lets whoever links `target` include the headers of the current folder.
function(expose_headers target scope)
  file(RELATIVE_PATH room ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  set(view ${CMAKE_BINARY_DIR}/include/${target})
  get_filename_component(parent ${view}/${room} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${view}/${room} SYMBOLIC)
  target_include_directories(${target} ${scope} ${view})
endfunction()

function(room_sources result)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# common_library(container platform ...): code that is compiled into several components.
function(common_library name)
  room_sources(sources)
  if(sources)
    add_library(${name} STATIC ${sources})
    expose_headers(${name} PUBLIC)
    target_link_libraries(${name} PUBLIC ${ARGN})
  else()
    add_library(${name} INTERFACE)
    expose_headers(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${ARGN})
  endif()
endfunction()

# component(mofa container ...): a component library, entered in the class catalogue once it is built. Its code is also
# there as mofa_core, so that its own tests can call it without the COM face.
function(component name)
  room_sources(sources)
  add_library(${name}_core STATIC ${sources})
  expose_headers(${name}_core PUBLIC)
  target_link_libraries(${name}_core PUBLIC platform interfaces ${ARGN})
  add_library(${name} MODULE ${CMAKE_SOURCE_DIR}/platform/component/exports.cpp)
  target_link_libraries(${name} PRIVATE -Wl,--whole-archive ${name}_core -Wl,--no-whole-archive
    -Wl,--version-script=${CMAKE_SOURCE_DIR}/platform/component/exports.map)
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${CMAKE_SOURCE_DIR}/platform/component/exports.map)
  add_custom_command(TARGET ${name} POST_BUILD COMMAND register_component $<TARGET_FILE:${name}> VERBATIM)
  add_dependencies(${name} register_component)
  add_dependencies(components ${name})
endfunction()
add_custom_target(components)

# program(bevo tools ...): a program; main.cpp is its entry, the rest is also there for its tests as bevo_core.
function(program name)
  room_sources(sources)
  list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/main.cpp)
  add_library(${name}_core STATIC ${sources})
  expose_headers(${name}_core PUBLIC)
  target_link_libraries(${name}_core PUBLIC platform interfaces ${ARGN})
  add_executable(${name} main.cpp)
  target_link_libraries(${name} PRIVATE ${name}_core)
endfunction()

# room_test(mofa_core ...): the current room's test/ folder as one test program. The programs and components of
# build/bin are there when it runs; KAVOR_BIN names their folder, KAVOR_SOURCE the repository.
function(room_test)
  file(RELATIVE_PATH room ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" name ${room}_test)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/test/*.cpp)
  add_executable(${name} ${sources})
  target_link_libraries(${name} PRIVATE ${ARGN} GTest::gtest GTest::gmock GTest::gtest_main)
  target_compile_definitions(${name} PRIVATE
    KAVOR_BIN="${CMAKE_BINARY_DIR}/bin" KAVOR_SOURCE="${CMAKE_SOURCE_DIR}")
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  add_test(NAME ${name} COMMAND ${name} --gtest_brief=1)
  set_tests_properties(${name} PROPERTIES TIMEOUT 300 ENVIRONMENT "QT_QPA_PLATFORM=offscreen")
endfunction()

# room_benchmark(linking mofa_core ...): bench/linking.cpp as a benchmark program.
function(room_benchmark name)
  add_executable(bench_${name} ${name}.cpp)
  target_link_libraries(bench_${name} PRIVATE ${ARGN} benchmark::benchmark_main)
  target_compile_definitions(bench_${name} PRIVATE
    KAVOR_BIN="${CMAKE_BINARY_DIR}/bin" KAVOR_SOURCE="${CMAKE_SOURCE_DIR}")
  set_target_properties(bench_${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
endfunction()
