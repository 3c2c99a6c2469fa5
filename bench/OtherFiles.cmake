# The toolkit's reader of XML is the reference for rich text.
find_package(Qt6 6.4 REQUIRED COMPONENTS Core)
target_link_libraries(bench-OtherFiles PRIVATE Qt6::Core)
