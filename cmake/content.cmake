# Content that the build makes and links into the program.
#
# Each folder of tools/forge is a program of its own: `forge_rigs OUT` writes OUT/rigs/* and
# OUT/rigs.S, which carries these files into the library `content`. So a changed recipe makes only
# its own family again, and the families are made side by side.

set(CONTENT_DIR ${CMAKE_BINARY_DIR}/content)
file(MAKE_DIRECTORY ${CONTENT_DIR})

# What several families use. As a library it leaves a program as it was if that uses nothing of a
# changed file.
file(GLOB forge_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tools/forge/*.cpp)
add_library(forge STATIC ${forge_sources})
target_include_directories(forge PUBLIC ${CMAKE_SOURCE_DIR}/tools/forge)
target_link_libraries(forge PUBLIC base)

# Further arguments: files below assets/ that the family is made from.
function(content_family family)
    file(GLOB sources CONFIGURE_DEPENDS
        ${CMAKE_SOURCE_DIR}/tools/forge/${family}/*.cpp
        ${CMAKE_SOURCE_DIR}/tools/forge/${family}/*/*.cpp)
    add_executable(forge_${family} ${sources})
    target_link_libraries(forge_${family} PRIVATE forge)
    add_custom_command(
        OUTPUT ${CONTENT_DIR}/${family}.S
        COMMAND forge_${family} ${CONTENT_DIR} ${CMAKE_SOURCE_DIR}/assets
        DEPENDS forge_${family} ${ARGN}
        COMMENT "Making the ${family}"
        VERBATIM)
    target_sources(content PRIVATE ${CONTENT_DIR}/${family}.S)
endfunction()

add_library(content STATIC ${CMAKE_SOURCE_DIR}/src/base/embedded.cpp)
target_include_directories(content PUBLIC ${CMAKE_SOURCE_DIR}/src)
target_link_libraries(content PUBLIC base)

file(GLOB level_plans CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/levels/*)
content_family(rigs)
if(PRECOMPILE)
    target_precompile_headers(forge_rigs PRIVATE ${CMAKE_SOURCE_DIR}/tools/forge/rigs/kit.h)
endif()
# The program's own readers check the levels and bake the models.
content_family(levels ${level_plans} ${CONTENT_DIR}/rigs.S)
content_family(models ${CONTENT_DIR}/rigs.S)
file(GLOB level_readers CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/levels/*.cpp)
target_sources(forge_levels PRIVATE ${level_readers})
foreach(file rig rig_read rig_pose anim snake)
    target_sources(forge_levels PRIVATE ${CMAKE_SOURCE_DIR}/src/rigs/${file}.cpp)
    target_sources(forge_models PRIVATE ${CMAKE_SOURCE_DIR}/src/rigs/${file}.cpp)
endforeach()
file(GLOB texture_recipes CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/textures/*)
content_family(textures ${texture_recipes})
file(GLOB shader CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/*.wgsl)
content_family(shader ${shader})

file(GLOB_RECURSE everything CONFIGURE_DEPENDS
    ${CMAKE_SOURCE_DIR}/src/* ${CMAKE_SOURCE_DIR}/tools/forge/* ${CMAKE_SOURCE_DIR}/assets/*)
add_custom_command(
    OUTPUT ${CONTENT_DIR}/build_id.cpp
    COMMAND ${CMAKE_COMMAND} -D SOURCE_DIR=${CMAKE_SOURCE_DIR} -D OUT=${CONTENT_DIR}/build_id.cpp
        -P ${CMAKE_SOURCE_DIR}/cmake/build_id.cmake
    DEPENDS ${everything} ${CMAKE_SOURCE_DIR}/cmake/build_id.cmake
    COMMENT "Naming the build"
    VERBATIM)
target_sources(content PRIVATE ${CONTENT_DIR}/build_id.cpp)

# Names and numbers of all sounds, as a header.
file(GLOB sound_listings CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/sounds/*.txt)
set(SOUND_TABLE ${CONTENT_DIR}/include/audio/sound_table.h)
file(MAKE_DIRECTORY ${CONTENT_DIR}/include/audio)
add_executable(forge_sound_table ${CMAKE_SOURCE_DIR}/tools/forge/sound_table/main.cpp)
target_link_libraries(forge_sound_table PRIVATE forge)
add_custom_command(
    OUTPUT ${SOUND_TABLE}
    COMMAND forge_sound_table ${SOUND_TABLE} ${CMAKE_SOURCE_DIR}/assets
    DEPENDS forge_sound_table ${sound_listings}
    COMMENT "Listing the sounds"
    VERBATIM)
add_custom_target(sound_table DEPENDS ${SOUND_TABLE})

# The recordings take longest of all content, so their program is built for speed. It keeps them in
# ${CONTENT_DIR}/recordings and makes those again whose recipe has changed, or all if it has itself.
content_family(sounds ${sound_listings})
target_sources(forge_sounds PRIVATE
    ${CMAKE_SOURCE_DIR}/src/audio/blocks.cpp ${CMAKE_SOURCE_DIR}/src/audio/loudness.cpp)
target_compile_options(forge_sounds PRIVATE -O3 -ffast-math -fno-sanitize=all)
target_link_options(forge_sounds PRIVATE -ffast-math -s)  # a moved line is no change
