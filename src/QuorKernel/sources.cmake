# The names of all requests to the front end, of the options of its graphics, and of characters.
set(request_names ${CMAKE_BINARY_DIR}/generated/QuorKernel/RequestNames.h)
add_custom_command(
    OUTPUT ${request_names}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources ${request_names}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources/characters.tsv
            ${CMAKE_SOURCE_DIR}/resources/commands/packets.tsv ${CMAKE_SOURCE_DIR}/resources/commands/options.tsv)
target_sources(${floor} PRIVATE ${request_names})
