# The numbers and the tables of box types. The table of their classes belongs to the floor above.
set(box_tables ${CMAKE_BINARY_DIR}/generated/Boxes)
set(box_table_files ${box_tables}/BoxTypeNumbers.h ${box_tables}/BoxTypeTable.cpp)
set(box_class_table ${CMAKE_BINARY_DIR}/generated/Contents/BoxClasses.cpp)
add_custom_command(
    OUTPUT ${box_table_files} ${box_class_table}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR}/resources/boxes.tsv
            ${CMAKE_SOURCE_DIR}/resources/commands/options.tsv ${box_table_files} ${box_class_table}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR}/resources/boxes.tsv
            ${CMAKE_SOURCE_DIR}/resources/commands/options.tsv ${CMAKE_SOURCE_DIR}/tools/resource_files/options.py
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py)
target_sources(${floor} PRIVATE ${box_table_files})
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)
