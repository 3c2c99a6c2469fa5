# The names of the numbered texts.
set(text_names ${CMAKE_BINARY_DIR}/generated/Foundation/TextResourceNames)
add_custom_command(
    OUTPUT ${text_names}.h ${text_names}.cpp
    COMMAND ${CMAKE_SOURCE_DIR}/tools/make-text-names ${CMAKE_SOURCE_DIR}/resources/messages.tsv
            ${text_names}.h ${text_names}.cpp
    DEPENDS ${CMAKE_SOURCE_DIR}/tools/make-text-names ${CMAKE_SOURCE_DIR}/resources/messages.tsv
            ${CMAKE_SOURCE_DIR}/tools/resource_files/sections.py)
target_sources(${floor} PRIVATE ${text_names}.h ${text_names}.cpp)
target_include_directories(${floor} PUBLIC ${CMAKE_BINARY_DIR}/generated)

# The build's own number stamps the caches. People are shown the day on which it was set up.
target_link_options(${floor} INTERFACE -Wl,--build-id)
string(TIMESTAMP build_date "%Y-%m-%d" UTC)
set_source_files_properties(${CMAKE_SOURCE_DIR}/src/Foundation/VersionInformation.cpp
    TARGET_DIRECTORY ${floor} PROPERTIES COMPILE_DEFINITIONS BUILD_DATE="${build_date}")
