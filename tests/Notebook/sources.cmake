# Pictures of windows are compared.
find_package(Qt6 6.4 REQUIRED COMPONENTS Gui)
target_link_libraries(${folder}-tests PRIVATE Qt6::Gui)
target_compile_definitions(${folder}-tests PRIVATE QT_NO_KEYWORDS)
