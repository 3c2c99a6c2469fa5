# Beside the toolkit's text documents.
find_package(Qt6 6.4 REQUIRED COMPONENTS Gui)
target_link_libraries(bench-Printing PRIVATE Qt6::Gui)
