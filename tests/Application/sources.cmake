# Sessions type and click the way the desktop does.
find_package(Qt6 6.4 REQUIRED COMPONENTS Widgets)
target_link_libraries(${folder}-tests PRIVATE Qt6::Widgets)
target_compile_definitions(${folder}-tests PRIVATE QT_NO_KEYWORDS)
add_dependencies(${folder}-tests QuorKernel quorvelline-notebook)
