# cmake --install: the module, pdfhost, and what another program needs to load the module. examples/ shows one.

set(headers ${CMAKE_INSTALL_INCLUDEDIR}/page_orientation)

install(TARGETS page_orientation page_orientation_host EXPORT page_orientation
        LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR}
        INCLUDES DESTINATION ${headers})
install(TARGETS pdfhost pdfhost_qt_bridge
        RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR}
        LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
install(FILES src/orientation/job_manager.h DESTINATION ${headers}/orientation)
install(FILES src/host/host_hooks.h DESTINATION ${headers}/host)
install(FILES src/host/document/own_document.h DESTINATION ${headers}/host/document)
install(EXPORT page_orientation NAMESPACE page_orientation:: FILE page_orientation-config.cmake
        DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/page_orientation)

# All that is installed, and no tests.
add_custom_target(installed_files DEPENDS page_orientation page_orientation_host pdfhost pdfhost_qt_bridge)

# The engine itself, for programs that call it: all of src/ as one archive, with its headers and the names of the
# libraries that it needs. It is large, so it is built and installed only when asked for.
get_property(engine_objects GLOBAL PROPERTY engine_objects)
add_library(engine_files STATIC EXCLUDE_FROM_ALL ${engine_objects})
set_target_properties(engine_files PROPERTIES OUTPUT_NAME page_orientation_engine EXPORT_NAME engine
                                              LINKER_LANGUAGE CXX)
foreach(dependency crypto deflate fontconfig freetype harfbuzz icu jpeg lcms openjpeg png qt tiff zlib gumbo tinyxml v8)
  get_target_property(files Dep::${dependency} INTERFACE_LINK_LIBRARIES)
  target_link_libraries(engine_files INTERFACE ${files})
endforeach()
target_link_options(engine_files INTERFACE LINKER:--as-needed LINKER:--gc-sections)  # a program needs but a part
target_compile_features(engine_files INTERFACE cxx_std_20)

install(TARGETS engine_files EXPORT page_orientation_engine
        ARCHIVE DESTINATION ${CMAKE_INSTALL_LIBDIR} COMPONENT engine EXCLUDE_FROM_ALL
        INCLUDES DESTINATION ${headers})
install(DIRECTORY src/ DESTINATION ${headers} COMPONENT engine EXCLUDE_FROM_ALL FILES_MATCHING PATTERN *.h)
install(EXPORT page_orientation_engine NAMESPACE page_orientation:: FILE page_orientation_engine-config.cmake
        DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/page_orientation_engine COMPONENT engine EXCLUDE_FROM_ALL)
