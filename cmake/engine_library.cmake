# engine_library(NAME [NEEDS library...] [ALONE source...])
#
# Makes the calling folder the static library NAME. A file's name says where it goes:
#   *_test.cpp       together into the test program NAME_test
#   *_benchmark.cpp  together into the program NAME_benchmark, built when asked for by name
#   X_fuzzer.cpp     the libFuzzer program X_fuzzer (preset "fuzz")
#   main.cpp         nowhere: the folder makes its program itself
#   other *.cpp      the library
#
# Most of the time that a small source takes to compile goes into its headers. So the library's sources are
# compiled as one unit, its tests as another: names in unnamed namespaces differ within a folder. Sources named
# after ALONE, which need options of their own or a long time, are compiled by themselves.
function(engine_library name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "NEEDS;ALONE")
  file(GLOB files CONFIGURE_DEPENDS *.cpp)
  set(sources ${files})
  list(FILTER sources EXCLUDE REGEX "(_test|_benchmark|_fuzzer|/main)\\.cpp$")
  foreach(kind test benchmark fuzzer)
    set(${kind}_sources ${files})
    list(FILTER ${kind}_sources INCLUDE REGEX "_${kind}\\.cpp$")
  endforeach()

  engine_unit(${name} sources)
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE ${arg_NEEDS})
  if(CMAKE_CURRENT_SOURCE_DIR MATCHES "^${CMAKE_SOURCE_DIR}/src/")
    set_property(GLOBAL APPEND PROPERTY engine_objects $<TARGET_OBJECTS:${name}>)
  endif()

  if(test_sources)
    engine_unit(${name}_test test_sources)
    add_executable(${name}_test ${test_sources})
    target_link_libraries(${name}_test PRIVATE ${name} ${arg_NEEDS} test_main test_support GTest::gmock)
    add_test(NAME ${name} COMMAND ${name}_test --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name} PROPERTIES TIMEOUT 300)
  endif()

  if(benchmark_sources)
    add_executable(${name}_benchmark EXCLUDE_FROM_ALL ${benchmark_sources})
    target_link_libraries(${name}_benchmark PRIVATE ${name} ${arg_NEEDS} test_support benchmark::benchmark_main)
  endif()

  if(ENGINE_FUZZERS)
    foreach(source IN LISTS fuzzer_sources)
      cmake_path(GET source STEM fuzzer)
      add_executable(${fuzzer} ${source})
      target_link_libraries(${fuzzer} PRIVATE ${name} ${arg_NEEDS} test_support -fsanitize=fuzzer)
    endforeach()
  endif()
endfunction()

# Replaces the sources in the list by one that includes them, and by those named after ALONE.
function(engine_unit name list)
  set(alone)
  set(unit)
  foreach(source IN LISTS ${list})
    cmake_path(GET source FILENAME file)
    if(file IN_LIST arg_ALONE)
      list(APPEND alone ${source})
    else()
      # A path without the checkout's: all checkouts then find the same unit in the compiler cache.
      cmake_path(RELATIVE_PATH source BASE_DIRECTORY ${CMAKE_SOURCE_DIR}/src)
      string(APPEND unit "#include \"${source}\"\n")
    endif()
  endforeach()
  file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp CONTENT "${unit}" @ONLY)
  set(${list} ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp ${alone} PARENT_SCOPE)
endfunction()
