# The files that the program reads at run time, beside it.
file(GLOB_RECURSE resource_sources CONFIGURE_DEPENDS
    ${CMAKE_SOURCE_DIR}/resources/*.tsv ${CMAKE_SOURCE_DIR}/resources/*.tr ${CMAKE_SOURCE_DIR}/resources/*.nb
    ${CMAKE_SOURCE_DIR}/resources/*.box ${CMAKE_SOURCE_DIR}/resources/*.m
    ${CMAKE_SOURCE_DIR}/tools/resource_files/*.py)
add_custom_command(
    OUTPUT ${CMAKE_BINARY_DIR}/resources.stamp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-resources ${CMAKE_SOURCE_DIR}/resources ${CMAKE_BINARY_DIR}/bin
    COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/resources.stamp
    DEPENDS ${resource_sources} ${CMAKE_SOURCE_DIR}/tools/make-resources)
target_sources(${floor} PRIVATE ${CMAKE_BINARY_DIR}/resources.stamp)
