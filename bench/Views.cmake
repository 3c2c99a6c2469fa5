# The toolkit's painter, to compare with.
find_package(Qt6 6.4 REQUIRED COMPONENTS Widgets)
target_link_libraries(bench-${name} PRIVATE Qt6::Widgets)
