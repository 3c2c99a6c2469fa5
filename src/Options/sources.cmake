# The numbers and constant tables of commands, options, packets and keywords.
set(command_tables ${CMAKE_SOURCE_DIR}/resources/commands)
set(command_output ${CMAKE_BINARY_DIR}/generated/Options)
set(command_sources)
foreach(name ValueTypes.h StyleOptionNumbers.h CommandNumbers.h KeywordTypes.h PacketNumbers.h CommandRows.cpp)
    list(APPEND command_sources ${command_output}/${name})
endforeach()
add_custom_command(
    OUTPUT ${command_sources}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-command-tables ${command_tables} ${command_output}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-command-tables ${CMAKE_SOURCE_DIR}/tools/resource_files/options.py
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py
            ${command_tables}/commands.tsv ${command_tables}/keywords.tsv ${command_tables}/options.tsv
            ${command_tables}/packets.tsv ${command_tables}/value-types.tsv ${command_tables}/../characters.tsv
            ${command_tables}/../messages.tsv)
# The numbers of box types, and the tables that the floors above have of them.
set(generated ${CMAKE_BINARY_DIR}/generated)
add_custom_command(
    OUTPUT ${generated}/Options/BoxTypeNumbers.h ${generated}/Boxes/BoxOptionCounts.h ${generated}/Boxes/BoxOptionPlaces.h
           ${generated}/Boxes/BoxTypeTable.cpp ${generated}/Contents/BoxClasses.cpp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR} ${generated}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-box-types ${CMAKE_SOURCE_DIR}/tools/resource_files/options.py
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py ${CMAKE_SOURCE_DIR}/resources/boxes.tsv
            ${command_tables}/options.tsv ${CMAKE_SOURCE_DIR}/src/Controls/ControlBox.h
            ${CMAKE_SOURCE_DIR}/src/Graphics/GraphicRoot.h)
target_sources(${floor} PRIVATE ${command_sources} ${generated}/Options/BoxTypeNumbers.h)
target_include_directories(${floor} PUBLIC ${generated})
