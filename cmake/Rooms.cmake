# A room is a folder with a CMakeLists.txt. Its sources are all *.cpp files in it and its sub-folders, but for those of
# other rooms and its tests: the files that end in _test.cpp, and whatever else lies in a test/ folder. Headers are
# included by their path in the repository (#include "common/container/file.h"), and a target sees only the rooms that
# it links. The files of one folder are compiled as one, so the names that they keep to themselves must differ.
#
#   common_library(container system interfaces)    code that is compiled into several deliverables
#   component(mofa container pcode)                a component library; its code is also there as mofa_core
#   plug_in(colra)                                 a library loaded by name; it exports what exports.map lists
#   program(bevo tools NEEDS mofa)                 a program that begins in main.cpp; the rest is bevo_core
#   room_test(bevo_core NEEDS bevo bindo THREADS)  the room's tests, as build/tests/bevo_test
#   benchmark(basic bevo_core NEEDS mofa)          in bench/: basic.cpp, as build/bench/bench_basic
#   with_qt(look)                                  a library with widgets: links Qt, whose headers are precompiled
#
# NEEDS names the programs and components that are started or loaded at run time. Nothing waits for them to be built;
# the target NAME_ready is NAME with all that it needs. THREADS also runs the tests under the thread sanitizer. Tests with
# WIDGETS have Qt and Qt Test.

add_custom_target(components)
add_custom_target(all_tests)
add_custom_target(thread_tests)

set(usual_headers <algorithm> <chrono> <filesystem> <functional> <map> <mutex> <optional> <span> <thread>)
set(usual_qt_headers <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QDialog> <QDialogButtonBox> <QHeaderView>
  <QKeyEvent> <QLabel> <QLineEdit> <QMenu> <QPainter> <QPointer> <QPushButton> <QStyleOption> <QTimer> <QTreeWidget>)

# Only there to precompile the headers once for all that use with_qt.
file(CONFIGURE OUTPUT qt_headers.cpp CONTENT "")
add_library(qt_headers OBJECT ${CMAKE_BINARY_DIR}/qt_headers.cpp)
target_link_libraries(qt_headers PRIVATE Qt6::Widgets)
target_precompile_headers(qt_headers PRIVATE ${usual_headers} ${usual_qt_headers})

function(with_qt target)
  target_link_libraries(${target} PUBLIC Qt6::Widgets)
  target_precompile_headers(${target} REUSE_FROM qt_headers)
endfunction()

function(add_rooms)
  file(GLOB rooms CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} */CMakeLists.txt */*/CMakeLists.txt */*/*/CMakeLists.txt)
  list(FILTER rooms EXCLUDE REGEX "^(build|\\.)")
  list(TRANSFORM rooms REPLACE "/CMakeLists.txt$" "")
  list(REMOVE_ITEM rooms testing)
  foreach(room testing ${rooms}) # which has the precompiled header of all tests
    add_subdirectory(${room})
  endforeach()
endfunction()

# Lets whoever links `target` include the headers of the current room.
function(expose_headers target scope)
  set(view ${CMAKE_BINARY_DIR}/include/${target})
  get_filename_component(parent ${view}/${room} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_CURRENT_SOURCE_DIR} ${view}/${room} SYMBOLIC)
  target_include_directories(${target} ${scope} ${view})
  # Else a failing test would name the file of whichever clone has filled the cache.
  target_compile_options(${target} ${scope} -ffile-prefix-map=${view}/=)
endfunction()

# Replaces the files of each folder in the list by one file that includes them. Most of the compiler's time goes into
# headers and their templates, which it then works through once for a folder instead of once for a file. CMake's own
# unity builds write full paths, so that no two clones would share the compiler's cache. Under the address sanitizer the
# order is the reverse: a file that needs an include of its neighbour's fails in one of the two builds.
function(join_by_folder list)
  if(NOT JOIN_SOURCES)
    return()
  endif()
  list(TRANSFORM ${list} REPLACE "[^/]+$" "all.cpp" OUTPUT_VARIABLE units)
  list(REMOVE_DUPLICATES units)
  foreach(unit ${units})
    string(REPLACE all.cpp "" folder ${unit})
    set(lines ${${list}})
    list(FILTER lines INCLUDE REGEX "^${folder}[^/]+$")
    if(SANITIZE STREQUAL address)
      list(REVERSE lines)
    endif()
    list(TRANSFORM lines REPLACE ".+" "#include \"${room}/\\0\"\n")
    list(JOIN lines "" text)
    file(CONFIGURE OUTPUT ${list}/${unit} CONTENT "${text}")
  endforeach()
  list(TRANSFORM units PREPEND ${CMAKE_CURRENT_BINARY_DIR}/${list}/ OUTPUT_VARIABLE ${list})
  return(PROPAGATE ${list})
endfunction()

# Sets `sources` and `tests`. Emacs marks what it edits by a link to nowhere, ".#files.cpp".
function(find_room_files)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} [^.]*.cpp)
  foreach(other ${rooms})
    if(other MATCHES "^${room}/(.*)")
      list(FILTER sources EXCLUDE REGEX "^${CMAKE_MATCH_1}/")
    endif()
  endforeach()
  set(tests ${sources})
  set(is_test "(^|/)test/|_test\\.cpp$")
  list(FILTER sources EXCLUDE REGEX ${is_test})
  list(FILTER tests INCLUDE REGEX ${is_test})
  return(PROPAGATE sources tests)
endfunction()

function(ready_with name)
  list(TRANSFORM ARGN APPEND _ready OUTPUT_VARIABLE needs)
  add_custom_target(${name}_ready)
  add_dependencies(${name}_ready ${name} ${needs})
endfunction()

function(common_library name)
  find_room_files()
  list(REMOVE_ITEM sources main.cpp)
  if(sources)
    join_by_folder(sources)
    add_library(${name} STATIC ${sources})
    expose_headers(${name} PUBLIC)
    target_link_libraries(${name} PUBLIC ${ARGN})
  else()
    add_library(${name} INTERFACE)
    expose_headers(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${ARGN})
  endif()
endfunction()

# The library is entered in the class catalogue once it is built.
function(component name)
  cmake_parse_arguments(PARSE_ARGV 1 "" "" "" NEEDS)
  common_library(${name}_core system interfaces ${_UNPARSED_ARGUMENTS})
  set(exports ${CMAKE_SOURCE_DIR}/system/component/exports)
  add_library(${name} MODULE ${exports}.cpp)
  target_link_libraries(${name} PRIVATE -Wl,--whole-archive ${name}_core -Wl,--no-whole-archive)
  target_link_options(${name} PRIVATE "LINKER:--version-script=${exports}.map" LINKER:--no-undefined)
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${exports}.map)
  add_custom_command(TARGET ${name} POST_BUILD COMMAND register_component $<TARGET_FILE:${name}> VERBATIM)
  add_dependencies(${name} register_component)
  add_dependencies(components ${name})
  ready_with(${name} ${_NEEDS})
endfunction()

function(plug_in name)
  common_library(${name}_core system interfaces ${ARGN})
  set(exports ${CMAKE_CURRENT_SOURCE_DIR}/exports)
  add_library(${name} MODULE $<TARGET_OBJECTS:${name}_core>)
  target_link_libraries(${name} PRIVATE ${name}_core)
  target_link_options(${name} PRIVATE "LINKER:--version-script=${exports}.map" LINKER:--no-undefined)
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${exports}.map)
  ready_with(${name})
endfunction()

function(program name)
  cmake_parse_arguments(PARSE_ARGV 1 "" "" "" NEEDS)
  common_library(${name}_core system interfaces ${_UNPARSED_ARGUMENTS})
  add_executable(${name} main.cpp)
  target_link_libraries(${name} PRIVATE ${name}_core)
  ready_with(${name} ${_NEEDS})
endfunction()

# Tests are compiled without the optimiser, on one precompiled header.
function(room_test)
  cmake_parse_arguments(PARSE_ARGV 0 "" "THREADS;WIDGETS" "" NEEDS)
  set(framework test_framework)
  if(_WIDGETS)
    set(framework widget_test_framework)
  endif()
  string(REPLACE "/" "_" name ${room}_test)
  find_room_files()
  join_by_folder(tests)
  add_executable(${name} ${tests})
  expose_headers(${name} PRIVATE)
  target_link_libraries(${name} PRIVATE ${_UNPARSED_ARGUMENTS} testing ${framework})
  target_precompile_headers(${name} REUSE_FROM ${framework})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  ready_with(${name} ${_NEEDS})
  add_dependencies(all_tests ${name}_ready)
  add_test(NAME ${name} COMMAND ${name} --gtest_brief=1)
  # Whoever has a display runs the same tests as whoever has none. Libraries that no sanitizer watches stumble over what
  # they have freed when it is overwritten, and some keep a little for ever.
  set(environment QT_QPA_PLATFORM=offscreen DISPLAY= WAYLAND_DISPLAY= ASAN_OPTIONS=max_free_fill_size=4096
    TSAN_OPTIONS=atexit_sleep_ms=0 "LSAN_OPTIONS=suppressions='${CMAKE_SOURCE_DIR}/testing/leaks'")
  set_tests_properties(${name} PROPERTIES TIMEOUT 1200 ENVIRONMENT "${environment}")
  if(_WIDGETS) # the longest, which should start first
    set_tests_properties(${name} PROPERTIES COST 1000)
  endif()
  if(_THREADS)
    add_dependencies(thread_tests ${name}_ready)
    set_tests_properties(${name} PROPERTIES LABELS threads)
  endif()
endfunction()

function(benchmark name)
  cmake_parse_arguments(PARSE_ARGV 1 "" "" "" NEEDS)
  add_executable(bench_${name} ${name}.cpp)
  expose_headers(bench_${name} PRIVATE)
  target_link_libraries(bench_${name} PRIVATE ${_UNPARSED_ARGUMENTS} testing benchmark::benchmark_main)
  set_target_properties(bench_${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bench)
  ready_with(bench_${name} ${_NEEDS})
endfunction()
