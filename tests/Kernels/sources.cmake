# Evaluations run in the program itself.
add_dependencies(Kernels-tests QuorKernel)

# What converts pictures for it, well or badly.
add_executable(PictureConverter ${CMAKE_CURRENT_SOURCE_DIR}/Converter/PictureConverter.cpp)
target_link_libraries(PictureConverter PRIVATE synaptor)
set_target_properties(PictureConverter PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(Kernels-tests PictureConverter)

# The kernel of docs/write-a-kernel.md, built as it says there.
add_executable(ExampleKernel ${CMAKE_SOURCE_DIR}/docs/awk-kernel.cpp)
target_link_libraries(ExampleKernel PRIVATE synaptor)
set_target_properties(ExampleKernel PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(Kernels-tests ExampleKernel)
