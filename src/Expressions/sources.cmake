# The built-in symbols and the operators, as constants.
set(expression_tables ${CMAKE_BINARY_DIR}/generated/Expressions)
add_custom_command(
    OUTPUT ${expression_tables}/BuiltinSymbolNames.h ${expression_tables}/BuiltinSymbolTable.cpp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-symbols ${CMAKE_SOURCE_DIR}/resources/symbols.tsv
            ${expression_tables}/BuiltinSymbolNames.h ${expression_tables}/BuiltinSymbolTable.cpp
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-symbols ${CMAKE_SOURCE_DIR}/resources/symbols.tsv
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py)
add_custom_command(
    OUTPUT ${expression_tables}/LexicalClassNames.h ${expression_tables}/LexicalClassTable.cpp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-operators ${CMAKE_SOURCE_DIR}/resources/operators.tsv
            ${expression_tables}/LexicalClassNames.h ${expression_tables}/LexicalClassTable.cpp
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-operators ${CMAKE_SOURCE_DIR}/resources/operators.tsv
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py)
target_sources(${floor} PRIVATE
    ${expression_tables}/BuiltinSymbolNames.h ${expression_tables}/BuiltinSymbolTable.cpp
    ${expression_tables}/LexicalClassNames.h ${expression_tables}/LexicalClassTable.cpp)
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)
