# The names of all requests to the front end, of the options of its graphics, and of characters; what the kernel says.
set(request_names ${CMAKE_BINARY_DIR}/generated/QuorKernel/RequestNames.h)
add_custom_command(
    OUTPUT ${request_names}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources ${request_names}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-request-names ${CMAKE_SOURCE_DIR}/resources/characters.tsv
            ${CMAKE_SOURCE_DIR}/resources/commands/packets.tsv ${CMAKE_SOURCE_DIR}/resources/commands/options.tsv)
set(sentence_rows ${CMAKE_BINARY_DIR}/generated/QuorKernel/SentenceRows.h)
add_custom_command(
    OUTPUT ${sentence_rows}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-sentences ${CMAKE_SOURCE_DIR}/resources/kernel-sentences.tsv ${sentence_rows}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-sentences ${CMAKE_SOURCE_DIR}/resources/kernel-sentences.tsv)
target_sources(${floor} PRIVATE ${request_names} ${sentence_rows})

# The algebra's own files stand beside the program that loads them, and with them a program that has loaded them, so that
# the first question needs no wait. Where maxima can't save one, they are loaded as they stand.
file(GLOB algebra_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/Algebra/*.lisp)
set(algebra_stamp ${CMAKE_BINARY_DIR}/algebra.stamp)
set(algebra_folder ${CMAKE_BINARY_DIR}/bin/SystemFiles/Algebra)
add_custom_command(
    OUTPUT ${algebra_stamp}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${algebra_folder}
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${algebra_sources} ${algebra_folder}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/save-algebra ${algebra_folder}
    COMMAND ${CMAKE_COMMAND} -E touch ${algebra_stamp}
    DEPENDS ${algebra_sources} ${CMAKE_SOURCE_DIR}/tools/save-algebra)
target_sources(${floor} PRIVATE ${algebra_stamp})
