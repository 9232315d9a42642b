# Compiles the files of resources/ into the library `embedded_resources`, as the table that
# platform/internal/embedded.h declares. The assembler reads them, so no generator is needed.

set(folder ${PROJECT_SOURCE_DIR}/resources)
file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${folder}
     ${folder}/*.rc ${folder}/*.txt ${folder}/*.svg ${folder}/*.png ${folder}/*.wav)

set(blobs "")
set(rows "")
set(number 0)
foreach(file IN LISTS files)
    string(APPEND blobs "EMBED(file${number}, \"${folder}/${file}\")\n")
    string(APPEND rows "    {\"${file}\", file${number}, file${number}End},\n")
    math(EXPR number "${number} + 1")
endforeach()

set(source ${PROJECT_BINARY_DIR}/embedded_resources.cpp)
configure_file(${CMAKE_CURRENT_LIST_DIR}/embedded_resources.cpp.in ${source} @ONLY)
list(TRANSFORM files PREPEND ${folder}/)
set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS "${files}")
add_library(embedded_resources STATIC ${source})
# A compiler cache cannot see the files that the assembler reads.
set_target_properties(embedded_resources PROPERTIES CXX_COMPILER_LAUNCHER "")
