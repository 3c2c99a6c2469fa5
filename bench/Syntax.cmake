target_include_directories(bench-Syntax PRIVATE ${CMAKE_SOURCE_DIR}/tests)
