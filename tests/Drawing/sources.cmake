# The toolkit's pictures, to look at the pixels of windows.
find_package(Qt6 6.4 REQUIRED COMPONENTS Gui)
target_link_libraries(${folder}-tests PRIVATE Qt6::Gui)
