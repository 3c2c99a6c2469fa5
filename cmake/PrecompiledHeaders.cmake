# add_precompiled_headers(NAME header…): compiles headers from outside the house once, for targets that say
# target_precompile_headers(TARGET REUSE_FROM NAME). They are there for speed alone: a source includes what it uses.
function(add_precompiled_headers name)
    set(empty ${CMAKE_BINARY_DIR}/generated/${name}.cpp)
    file(CONFIGURE OUTPUT ${empty} CONTENT "")
    add_library(${name} OBJECT ${empty})
    target_precompile_headers(${name} PRIVATE ${ARGN})

    # The compiler never writes the same file twice; what ccache compares in its place stands beside it.
    get_directory_property(options COMPILE_OPTIONS)
    string(REPLACE "${CMAKE_SOURCE_DIR}" "" options "${options}")
    string(SHA256 sum "${ARGN} ${options} ${CMAKE_BUILD_TYPE} ${CMAKE_CXX_COMPILER_VERSION}")
    foreach(ending gch pch)
        file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.${ending}.sum CONTENT "${sum}")
    endforeach()
endfunction()

# Without the header's own name beside it, which the cache would take for another command in each checkout.
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
    set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)
endif()

set(standard_headers
    <algorithm> <array> <chrono> <cmath> <cstdint> <cstdlib> <cstring> <deque> <functional> <iterator> <limits> <map> <memory>
    <optional> <set> <span> <sstream> <string> <string_view> <type_traits> <unordered_map> <unordered_set> <utility> <vector>)
add_precompiled_headers(standard-headers ${standard_headers})
