# The compiler, its warnings and its caches.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
# Objects of a floor need not wait for the libraries below it.
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)

option(SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)

# Objects that need an alignment of more than 8 bytes ask for it (Foundation/FEObject.h).
add_compile_options(-Wall -Wextra -Werror -fno-strict-aliasing -faligned-new=8)
# Under the sanitizers g++ 12 warns of overflows and unset values that cannot happen.
if(SANITIZE)
    set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
    set(CMAKE_C_FLAGS_DEBUG "-O1 -g1")
    add_compile_options(-fsanitize=address,undefined -fno-sanitize=vptr -fno-sanitize-recover=undefined
                        -fno-omit-frame-pointer -Wno-maybe-uninitialized -Wno-stringop-overflow
                        -Wno-stringop-overread -Wno-array-bounds -Wno-restrict)
    add_link_options(-fsanitize=address,undefined)
else()
    set(CMAKE_CXX_FLAGS_RELEASE "-O2 -DNDEBUG")
    # So it does when it inlines strings.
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
