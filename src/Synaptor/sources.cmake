# Powers of five, which numbers are read with.
set(powers_of_five ${CMAKE_BINARY_DIR}/generated/Synaptor/PowersOfFive.h)
add_custom_command(
    OUTPUT ${powers_of_five}
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-powers-of-five ${powers_of_five}
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-powers-of-five)
target_sources(${floor} PRIVATE ${powers_of_five})
target_include_directories(${floor} PRIVATE ${CMAKE_BINARY_DIR}/generated)
