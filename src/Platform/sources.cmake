# The toolkit and the font libraries serve this floor alone: no other target sees their headers.
find_package(Qt6 6.4 REQUIRED COMPONENTS Core DBus Gui Network Widgets PrintSupport)
pkg_check_modules(FONTCONFIG REQUIRED IMPORTED_TARGET fontconfig)
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
pkg_check_modules(XCB REQUIRED IMPORTED_TARGET xcb)
target_link_libraries(${floor} PRIVATE
    Qt6::Widgets Qt6::PrintSupport PkgConfig::FONTCONFIG PkgConfig::HARFBUZZ PkgConfig::XCB)
target_compile_definitions(${floor} PRIVATE QT_NO_KEYWORDS QT_NO_CAST_FROM_ASCII)
# Two sources speak on the session's bus, one with the web; the others compile without a look at them.
target_link_libraries(${floor} PRIVATE $<TARGET_LINKER_FILE:Qt6::DBus> $<TARGET_LINKER_FILE:Qt6::Network>)
set_source_files_properties(
    ${CMAKE_SOURCE_DIR}/src/Platform/Exchange/ColorScheme.cpp
    ${CMAKE_SOURCE_DIR}/src/Platform/Exchange/SessionBus.cpp PROPERTIES
    INCLUDE_DIRECTORIES "$<TARGET_PROPERTY:Qt6::DBus,INTERFACE_INCLUDE_DIRECTORIES>")
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/Platform/Exchange/WebPages.cpp PROPERTIES
    INCLUDE_DIRECTORIES "$<TARGET_PROPERTY:Qt6::Network,INTERFACE_INCLUDE_DIRECTORIES>")

# Sound, speech and game controllers have a source each, too.
find_package(Qt6 6.4 REQUIRED COMPONENTS Multimedia)
pkg_check_modules(SPEECH REQUIRED speech-dispatcher)
pkg_check_modules(EVDEV REQUIRED IMPORTED_TARGET libevdev)
target_link_libraries(${floor} PRIVATE
    $<TARGET_LINKER_FILE:Qt6::Multimedia> ${SPEECH_LINK_LIBRARIES} PkgConfig::EVDEV)
# Multimedia also names the system's own folder, which must stay the last one.
set_source_files_properties(
    ${CMAKE_SOURCE_DIR}/src/Platform/Sound/ToolkitSoundDevice.cpp
    ${CMAKE_SOURCE_DIR}/src/Drawing/Pictures/MoviePicture.cpp PROPERTIES
    INCLUDE_DIRECTORIES "$<FILTER:$<TARGET_PROPERTY:Qt6::Multimedia,INTERFACE_INCLUDE_DIRECTORIES>,EXCLUDE,^/usr/include$>")
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/Platform/Sound/ToolkitSpeaker.cpp PROPERTIES
    INCLUDE_DIRECTORIES "${SPEECH_INCLUDE_DIRS}")

# The dialogs and the names of their items.
set(dialog_items ${CMAKE_BINARY_DIR}/generated/Platform/Dialogs/DialogItems.h)
set(dialog_rows ${CMAKE_BINARY_DIR}/generated/Platform/Dialogs/DialogRows.cpp)
add_custom_command(
    OUTPUT ${dialog_items} ${dialog_rows}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-dialogs ${CMAKE_SOURCE_DIR}/resources/dialogs.tsv
            ${dialog_items} ${dialog_rows}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-dialogs ${CMAKE_SOURCE_DIR}/resources/dialogs.tsv)
target_sources(${floor} PRIVATE ${dialog_items} ${dialog_rows})
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)
