# Evaluations run in the program itself.
add_dependencies(Kernels-tests QuorKernel)

# What converts pictures for it, well or badly.
add_executable(PictureConverter ${CMAKE_CURRENT_SOURCE_DIR}/Converter/PictureConverter.cpp)
target_link_libraries(PictureConverter PRIVATE synaptor)
set_target_properties(PictureConverter PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(Kernels-tests PictureConverter)
