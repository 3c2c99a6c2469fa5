# The names of all requests to the front end, of the options of its graphics, and of characters.
set(request_names ${CMAKE_BINARY_DIR}/generated/QuorKernel/RequestNames.h)
add_custom_command(
    OUTPUT ${request_names}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources ${request_names}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources/characters.tsv
            ${CMAKE_SOURCE_DIR}/resources/commands/packets.tsv ${CMAKE_SOURCE_DIR}/resources/commands/options.tsv)
target_sources(${floor} PRIVATE ${request_names})

# The algebra's own files stand beside the program that loads them.
file(GLOB algebra_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/Algebra/*.lisp)
set(algebra_stamp ${CMAKE_BINARY_DIR}/algebra.stamp)
add_custom_command(
    OUTPUT ${algebra_stamp}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${CMAKE_BINARY_DIR}/bin/SystemFiles/Algebra
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${algebra_sources} ${CMAKE_BINARY_DIR}/bin/SystemFiles/Algebra
    COMMAND ${CMAKE_COMMAND} -E touch ${algebra_stamp}
    DEPENDS ${algebra_sources})
target_sources(${floor} PRIVATE ${algebra_stamp})
