target_include_directories(bench-Editing PRIVATE ${CMAKE_SOURCE_DIR}/tests)
