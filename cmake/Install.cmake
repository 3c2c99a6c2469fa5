# cmake --install BUILD --prefix PLACE puts the program with all that it reads into PLACE/lib/quorvelline, commands into
# PLACE/bin, and what the desktop must know into PLACE/share. Nothing there names the checkout.
set(home lib/quorvelline)
install(TARGETS quorvelline quorvelline-notebook QuorKernel RUNTIME DESTINATION ${home} COMPONENT program)
install(DIRECTORY ${CMAKE_BINARY_DIR}/bin/SystemFiles ${CMAKE_BINARY_DIR}/bin/Documentation DESTINATION ${home}
        COMPONENT program)
install(DIRECTORY ${CMAKE_SOURCE_DIR}/docs/ DESTINATION share/doc/quorvelline COMPONENT program)
# With which the examples in docs are built.
install(FILES ${CMAKE_SOURCE_DIR}/src/Synaptor/Synaptor.h ${CMAKE_SOURCE_DIR}/src/Synaptor/UTF8Text.h
        DESTINATION include/Synaptor COMPONENT program)
install(TARGETS synaptor ARCHIVE DESTINATION lib COMPONENT program)
install(CODE [[
    set(commands "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/bin")
    file(MAKE_DIRECTORY "${commands}")
    foreach(name quorvelline quorvelline-notebook)
        file(CREATE_LINK ../lib/quorvelline/${name} "${commands}/${name}" SYMBOLIC)
    endforeach()
]] COMPONENT program)
install(SCRIPT ${CMAKE_SOURCE_DIR}/cmake/DesktopEntry.cmake COMPONENT desktop)
