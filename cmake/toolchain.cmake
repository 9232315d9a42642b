# Compiler and linker settings shared by all targets.

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "Release or Debug" FORCE)
endif()
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")

# Other compilers warn of other things, and that must keep nobody from building.
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION MATCHES "^12\\.")
    set(warnings_are_errors -Werror)
endif()
# Records are filled with designated initialisers that leave the rest zero on purpose.
add_compile_options(-Wall -Wextra ${warnings_are_errors} -Wno-missing-field-initializers)
# Clang blames whoever sorts for what the standard library does inside.
add_compile_options($<$<CXX_COMPILER_ID:Clang>:-Wno-deprecated-declarations>)

# Qt wants position-independent code; one setting for all lets targets share a precompiled header.
add_compile_options(-fPIC -fno-semantic-interposition)

option(KTZ_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(KTZ_SANITIZE)
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_compile_definitions(_GLIBCXX_ASSERTIONS)
    add_link_options(-fsanitize=address,undefined)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    # Depend mode: else a changed precompiled header is looked up by its old compiled form, and a stale one comes back.
    # Inode cache: else the whole precompiled header is hashed again for every source file.
    # Paths below this folder count as relative: so every clone of the project shares what one has compiled.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_DEPEND=1 CCACHE_INODECACHE=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
    add_compile_options($<$<CXX_COMPILER_ID:GNU>:-fpch-preprocess> -ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
endif()

# Libraries only name their object files, instead of copying them at every change.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcsT <TARGET> <LINK_FLAGS> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_FINISH "")

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
add_link_options(-Wl,--as-needed)
