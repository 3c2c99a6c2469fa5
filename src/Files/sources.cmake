# Saving counts the lines of all cells, many characters at a time.
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/Files/NotebookText.cpp
    PROPERTIES COMPILE_OPTIONS $<$<CONFIG:Release>:-O3>)
