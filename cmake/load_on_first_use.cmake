# load_on_first_use(PROGRAM dependency...)
#
# Loading a shared library costs about as much as drawing a page of text, and most runs of a program need
# few of them. This links stand-ins for the dependencies' functions, which load the library when one is
# first called; nothing then names the library itself, and --as-needed drops it. No source has to know, but
# the program brings a BindImport (src/base/import_binding.h).
function(load_on_first_use program)
  if(NOT CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64 OR ENGINE_SANITIZE)
    return()
  endif()
  foreach(dependency IN LISTS ARGN)
    get_target_property(files Dep::${dependency} INTERFACE_LINK_LIBRARIES)
    list(APPEND libraries ${files})
  endforeach()
  list(REMOVE_DUPLICATES libraries)
  set(script ${CMAKE_SOURCE_DIR}/cmake/write_import_stubs)
  add_custom_command(OUTPUT import_stubs.s COMMAND ${script} ${libraries} > import_stubs.s
                     DEPENDS ${script} ${libraries})
  add_custom_command(OUTPUT import_stubs.o COMMAND ${CMAKE_C_COMPILER} -c import_stubs.s DEPENDS import_stubs.s)
  target_sources(${program} PRIVATE import_stubs.o)
endfunction()
