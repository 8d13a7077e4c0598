# engine_library(NAME [NEEDS library...])
#
# Makes the calling folder the static library NAME. A file's name says where it goes:
#   *_test.cpp       together into the test program NAME_test
#   *_benchmark.cpp  together into the program NAME_benchmark, built when asked for by name
#   X_fuzzer.cpp     the libFuzzer program X_fuzzer (preset "fuzz")
#   main.cpp         nowhere: the folder makes its program itself
#   other *.cpp      the library
function(engine_library name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" NEEDS)
  file(GLOB files CONFIGURE_DEPENDS *.cpp)
  set(sources ${files})
  list(FILTER sources EXCLUDE REGEX "(_test|_benchmark|_fuzzer|/main)\\.cpp$")
  foreach(kind test benchmark fuzzer)
    set(${kind}_sources ${files})
    list(FILTER ${kind}_sources INCLUDE REGEX "_${kind}\\.cpp$")
  endforeach()

  if(NOT sources)  # a folder of headers
    set(sources ${CMAKE_CURRENT_BINARY_DIR}/empty.cpp)
    file(CONFIGURE OUTPUT ${sources} CONTENT "")
  endif()
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE ${arg_NEEDS})

  if(test_sources)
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
