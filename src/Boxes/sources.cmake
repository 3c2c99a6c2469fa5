# The numbers and the table of box types.
set(box_tables ${CMAKE_BINARY_DIR}/generated/Boxes)
add_custom_command(
    OUTPUT ${box_tables}/BoxTypeNumbers.h ${box_tables}/BoxTypeTable.cpp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR}/resources/boxes.tsv
            ${box_tables}/BoxTypeNumbers.h ${box_tables}/BoxTypeTable.cpp
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR}/resources/boxes.tsv)
target_sources(${floor} PRIVATE ${box_tables}/BoxTypeNumbers.h ${box_tables}/BoxTypeTable.cpp)
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)
