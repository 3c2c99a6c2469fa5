# The classes of all types of boxes. The table is made with those of the floor below.
target_sources(${floor} PRIVATE ${CMAKE_BINARY_DIR}/generated/Contents/BoxClasses.cpp)
