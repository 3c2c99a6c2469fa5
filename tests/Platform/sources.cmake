# The tests drive the real windows the way the desktop does.
find_package(Qt6 6.4 REQUIRED COMPONENTS Test Widgets)
target_link_libraries(${folder}-tests PRIVATE Qt6::Test Qt6::Widgets PkgConfig::XCB)

# Controllers are described by the library that reads them; a haptic arm's own library is a small one of the tests.
target_link_libraries(${folder}-tests PRIVATE PkgConfig::EVDEV)
add_library(haptic-kit MODULE ${CMAKE_CURRENT_LIST_DIR}/Devices/HapticKit.c)
set_target_properties(haptic-kit PROPERTIES COMPILE_OPTIONS "" LINK_OPTIONS "")
add_dependencies(${folder}-tests haptic-kit)
target_compile_definitions(${folder}-tests PRIVATE HAPTIC_KIT="$<TARGET_FILE:haptic-kit>")

# So is the print system's, which is found by the name that it has in the desktop.
add_library(print-kit MODULE ${CMAKE_CURRENT_LIST_DIR}/Printing/PrintKit.c)
set_target_properties(print-kit PROPERTIES COMPILE_OPTIONS "" LINK_OPTIONS "-Wl,-soname,libcups.so.2")
add_dependencies(${folder}-tests print-kit)
target_compile_definitions(${folder}-tests PRIVATE PRINT_KIT="$<TARGET_FILE:print-kit>")
