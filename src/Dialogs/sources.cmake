# The tree in which the option inspector files options.
set(option_categories ${CMAKE_BINARY_DIR}/generated/Dialogs/Options/OptionCategories.cpp)
add_custom_command(
    OUTPUT ${option_categories}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-option-categories ${CMAKE_SOURCE_DIR}/resources/messages.tsv
            ${option_categories}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-option-categories ${CMAKE_SOURCE_DIR}/resources/messages.tsv)
target_sources(${floor} PRIVATE ${option_categories})
