# Evaluations run in the program itself.
add_dependencies(Kernels-tests QuorKernel)

# What converts pictures for it, well or badly.
add_executable(PictureConverter ${CMAKE_CURRENT_SOURCE_DIR}/Converter/PictureConverter.cpp)
target_link_libraries(PictureConverter PRIVATE synaptor)
set_target_properties(PictureConverter PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(Kernels-tests PictureConverter)

# The kernel of the documentation, as it stands there.
set(page ${CMAKE_SOURCE_DIR}/docs/write-a-kernel.md)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${page})
file(READ ${page} text)
string(REGEX MATCH "```cpp\n([^`]*`?[^`]*)```" found "${text}")
file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/DocumentedKernel.cpp CONTENT "${CMAKE_MATCH_1}" @ONLY)
add_executable(DocumentedKernel ${CMAKE_CURRENT_BINARY_DIR}/DocumentedKernel.cpp)
target_link_libraries(DocumentedKernel PRIVATE synaptor)
set_target_properties(DocumentedKernel PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(Kernels-tests DocumentedKernel)
