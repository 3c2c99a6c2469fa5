# The numbers and constant tables of commands, options, packets and keywords.
set(command_tables ${CMAKE_SOURCE_DIR}/resources/commands)
set(value_types ${CMAKE_BINARY_DIR}/generated/Options/ValueTypes.h)
set(command_numbers ${CMAKE_BINARY_DIR}/generated/Options/CommandNumbers.h)
set(command_rows ${CMAKE_BINARY_DIR}/generated/Options/CommandRows.cpp)
add_custom_command(
    OUTPUT ${value_types} ${command_numbers} ${command_rows}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-command-tables ${command_tables} ${value_types} ${command_numbers}
            ${command_rows}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-command-tables
            ${command_tables}/commands.tsv ${command_tables}/keywords.tsv ${command_tables}/options.tsv
            ${command_tables}/packets.tsv ${command_tables}/value-types.tsv ${command_tables}/../characters.tsv)
target_sources(${floor} PRIVATE ${value_types} ${command_numbers} ${command_rows})
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)
