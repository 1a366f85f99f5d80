# How everything is compiled: C++20, warnings as errors, hidden symbols, and the quick tools when present.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_C_STANDARD 11)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Release)
endif()

add_compile_options(-Wall -Wextra -Werror)
# This compiler's bounds warnings are wrong about joined strings.
add_compile_options(-Wno-restrict -Wno-stringop-overflow -Wno-array-bounds -Wno-stringop-overread)
# For programs too: one precompiled header serves them all.
add_compile_options(-fPIC)

set(VEXA_SANITIZE "" CACHE STRING "Sanitizers to build with, such as address,undefined or thread")
if(VEXA_SANITIZE)
  add_compile_options(-fsanitize=${VEXA_SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=all)
  add_link_options(-fsanitize=${VEXA_SANITIZE})
  # With the sanitizers on, the compiler's own flow analysis reports paths that cannot happen.
  add_compile_options(-Wno-maybe-uninitialized)
endif()

find_program(VEXA_CCACHE ccache)
if(VEXA_CCACHE)
  # A precompiled header carries its time; without these words ccache would never hit. All build folders share
  # what one of them has compiled.
  set(launcher ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
      CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${VEXA_CCACHE})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-fpch-preprocess>)
endif()

find_program(VEXA_MOLD mold)
find_program(VEXA_LLD ld.lld)
if(VEXA_MOLD)
  add_link_options(-fuse-ld=mold)
elseif(VEXA_LLD)
  add_link_options(-fuse-ld=lld)
endif()
