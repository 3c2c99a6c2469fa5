# The tests drive the real windows the way the desktop does.
find_package(Qt6 6.4 REQUIRED COMPONENTS Test Widgets)
target_link_libraries(${folder}-tests PRIVATE Qt6::Test Qt6::Widgets)
