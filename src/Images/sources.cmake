# The rows of images are short loops over many pixels, which pay for being unrolled.
set_source_files_properties(
    ${CMAKE_SOURCE_DIR}/src/Images/RowEncoders.cpp ${CMAKE_SOURCE_DIR}/src/Images/RowDecoders.cpp
    PROPERTIES COMPILE_OPTIONS $<$<CONFIG:Release>:-O3>)
