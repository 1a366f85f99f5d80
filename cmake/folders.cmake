# Makes the targets from the folders. A new file in a folder is found by itself; a new folder gets a line
# in the top CMakeLists.txt.

set(VEXA_FOLDERS "" CACHE INTERNAL "")

# The standard library is compiled once and shared by every target.
file(WRITE ${CMAKE_BINARY_DIR}/precompiled.cpp "// Carries the precompiled header.\n")
add_library(vexa_precompiled OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
target_precompile_headers(vexa_precompiled PRIVATE ${PROJECT_SOURCE_DIR}/src/precompiled.h)

function(vexa_target_name folder out)
  string(REPLACE "/" "_" name "${folder}")
  set(${out} vexa_${name} PARENT_SCOPE)
endfunction()

# vexa_folder(path [USES outside libraries...]): one static library of all sources in src/path.
function(vexa_folder folder)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  vexa_target_name(${folder} target)
  add_library(${target} STATIC ${sources})
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(${target} PUBLIC ${ARG_USES})
  target_precompile_headers(${target} REUSE_FROM vexa_precompiled)
  set(VEXA_FOLDERS ${VEXA_FOLDERS} ${target} CACHE INTERNAL "")
endfunction()

# libvexa.so: every folder, complete, since exported functions are called by nobody inside.
function(vexa_library)
  add_library(vexa SHARED ${PROJECT_SOURCE_DIR}/src/startup.cpp)
  target_include_directories(vexa PRIVATE ${PROJECT_SOURCE_DIR}/src PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}/include>)
  foreach(folder ${VEXA_FOLDERS})
    target_link_libraries(vexa PRIVATE $<LINK_LIBRARY:WHOLE_ARCHIVE,${folder}>)
  endforeach()
  # Templates of the standard library would be seen as well; the list of names keeps them in.
  set(exports ${PROJECT_SOURCE_DIR}/cmake/exports.map)
  target_link_options(vexa PRIVATE -Wl,--version-script=${exports})
  set_target_properties(vexa PROPERTIES LINK_DEPENDS ${exports})
  if(NOT VEXA_SANITIZE)
    target_link_options(vexa PRIVATE -Wl,-z,defs)
  endif()
endfunction()

# The tests: one program for each folder of tests/, under the same name as its folder in src/.
function(vexa_tests)
  option(VEXA_TESTS "Build the tests" ON)
  if(NOT VEXA_TESTS)
    return()
  endif()

  find_package(GTest REQUIRED)
  include(GoogleTest)
  file(GLOB support CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/support/*.cpp)
  add_library(vexa_test_support STATIC ${support})
  target_include_directories(vexa_test_support PUBLIC ${PROJECT_SOURCE_DIR}/tests ${PROJECT_SOURCE_DIR}/src
                             ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(vexa_test_support PUBLIC GTest::gtest)
  target_precompile_headers(vexa_test_support REUSE_FROM vexa_precompiled)

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/tests ${PROJECT_SOURCE_DIR}/tests/*_test.cpp)
  set(folders "")
  foreach(test ${tests})
    get_filename_component(folder ${test} DIRECTORY)
    list(APPEND folders ${folder})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
    string(REPLACE "/" "_" name "${folder}")
    set(name test_${name})
    add_executable(${name} ${sources})
    target_precompile_headers(${name} REUSE_FROM vexa_precompiled)
    # The folders lean on each other inside a layer, so the linker may look at them as often as it needs. The
    # standard library comes first: else its templates would be taken from our folders, with all that these need.
    target_link_libraries(${name} PRIVATE vexa_test_support GTest::gtest_main stdc++
                          $<LINK_GROUP:RESCAN,${VEXA_FOLDERS}>)
    target_compile_definitions(${name} PRIVATE VEXA_TEST_DATA="${PROJECT_SOURCE_DIR}/tests/${folder}/data")
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST TEST_PREFIX "${folder}: " PROPERTIES TIMEOUT 120)
  endforeach()
endfunction()

# Small programs that use the library as a host does: only include/ and libvexa.so.
function(vexa_programs folder)
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.c ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  foreach(source ${sources})
    get_filename_component(name ${source} NAME_WE)
    add_executable(${folder}_${name} ${source})
    set_target_properties(${folder}_${name} PROPERTIES OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${folder})
    target_link_libraries(${folder}_${name} PRIVATE vexa)
  endforeach()
endfunction()
