# Compiler and linker settings that hold for every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# The same objects go into the module, which exports only what it names, and into programs.
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# Thresholds and the NaN that marks a null box rely on exact float arithmetic: no fused
# multiply-add behind our back, and never -ffast-math.
add_compile_options(-ffp-contract=off)
add_compile_options(-Wall -Wextra -ffunction-sections -fdata-sections -ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
# A folder's sources are included in one unit, and g++ takes them for headers, where a class that holds a type from
# an unnamed namespace would be a fault.
add_compile_options($<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage>)
# Ninja runs many links at once, so the linker's own threads would only get in each other's way.
add_link_options(-fuse-ld=lld LINKER:--gc-sections LINKER:--as-needed LINKER:--threads=1
                 LINKER:--compress-debug-sections=zlib)

set(ENGINE_SANITIZE "" CACHE STRING "Value for -fsanitize=, such as address,undefined")
if(ENGINE_SANITIZE)
  add_compile_options(-fsanitize=${ENGINE_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${ENGINE_SANITIZE})
endif()

option(ENGINE_FUZZERS "Build the *_fuzzer.cpp files as libFuzzer programs (needs clang)" OFF)
if(ENGINE_FUZZERS)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()

# Paths relative to the checkout let all checkouts share one cache.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
