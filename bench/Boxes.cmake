target_include_directories(bench-Boxes PRIVATE ${CMAKE_SOURCE_DIR}/tests)
