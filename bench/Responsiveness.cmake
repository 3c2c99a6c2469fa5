# It tells when the program runs.
find_package(Qt6 6.4 REQUIRED COMPONENTS Widgets)
target_link_libraries(bench-${name} PRIVATE Qt6::Widgets)
add_dependencies(bench-${name} QuorKernel)
