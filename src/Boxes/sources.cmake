# The table of box types, and how many options each has.
target_sources(${floor} PRIVATE ${CMAKE_BINARY_DIR}/generated/Boxes/BoxOptionCounts.h
                                ${CMAKE_BINARY_DIR}/generated/Boxes/BoxOptionPlaces.h
                                ${CMAKE_BINARY_DIR}/generated/Boxes/BoxTypeTable.cpp)
