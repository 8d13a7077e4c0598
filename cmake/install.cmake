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
