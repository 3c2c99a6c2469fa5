# The compiler, its warnings and its caches.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
# Objects of a floor need not wait for the libraries below it.
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)

option(SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)

# In the build for tests alone: what another compiler warns of keeps nobody from using the program.
if(SANITIZE)
    set(warnings_are_errors -Werror)
endif()
# Objects that need an alignment of more than 8 bytes ask for it (Foundation/CountedObject.h).
add_compile_options(-Wall -Wextra ${warnings_are_errors} -fno-strict-aliasing -faligned-new=8)
if(SANITIZE)
    set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
    set(CMAKE_C_FLAGS_DEBUG "-O0 -g1")
    add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr,function -fno-sanitize-recover=undefined
                        -fno-omit-frame-pointer)
    add_link_options(-fsanitize=address,undefined)
    # The sources ask for this macro. clang++ tells of the sanitizer by other means.
    add_compile_definitions($<$<CXX_COMPILER_ID:Clang>:__SANITIZE_ADDRESS__>)
else()
    set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
    # It finds a header compiled once by its content, as the cache does. The library's own sorting is deprecated.
    add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-fsized-deallocation> "SHELL:-Xclang -fno-pch-timestamp"
                        -Wno-deprecated-declarations -Wno-overloaded-virtual -Wno-bitwise-instead-of-logical)
else()
    # g++ 12 warns of overflows that cannot happen when it inlines strings.
    add_compile_options(-Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    # Paths below the source folder count as relative, so that every checkout shares one cache.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
