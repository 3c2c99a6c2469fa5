# The platform's own text calls are the reference.
find_package(Qt6 6.4 REQUIRED COMPONENTS Gui)
target_link_libraries(bench-Fonts PRIVATE Qt6::Gui)
