# The names of all requests to the front end.
set(request_names ${CMAKE_BINARY_DIR}/generated/QuorKernel/RequestNames.h)
add_custom_command(
    OUTPUT ${request_names}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources/commands/packets.tsv
            ${request_names}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources/commands/packets.tsv)
target_sources(${floor} PRIVATE ${request_names})
