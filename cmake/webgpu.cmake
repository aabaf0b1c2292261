# The graphics library, a prebuilt file that npm fetches from whatever registry this machine uses.
# Pinned: other versions number some things of src/platform/webgpu.h differently.

set(webgpu_package bun-webgpu-linux-x64)
set(webgpu_version 0.1.7)
set(webgpu_hash 8badfecdad4e726ac12be4f29771f4cbd7ce7683b4418316a547c5bda94fb798)
set(webgpu_archive ${CMAKE_BINARY_DIR}/${webgpu_package}-${webgpu_version}.tgz)

if(NOT EXISTS ${webgpu_archive})
    message(STATUS "Fetching ${webgpu_package}")
    # With a cache of its own, since not everybody has a home folder to write to.
    execute_process(
        COMMAND npm pack ${webgpu_package}@${webgpu_version} --loglevel=error
            --cache=${CMAKE_BINARY_DIR}/npm
        WORKING_DIRECTORY ${CMAKE_BINARY_DIR}
        OUTPUT_QUIET
        COMMAND_ERROR_IS_FATAL ANY)
    file(REMOVE_RECURSE ${CMAKE_BINARY_DIR}/npm)
endif()
file(SHA256 ${webgpu_archive} hash)
if(NOT hash STREQUAL webgpu_hash)
    file(REMOVE ${webgpu_archive})
    message(FATAL_ERROR "${webgpu_package} ${webgpu_version} is not the file it should be: ${hash}")
endif()

# Both lie beside the program, which opens the library when it starts to draw.
if(NOT EXISTS ${CMAKE_BINARY_DIR}/libwebgpu_wrapper.so)
    file(ARCHIVE_EXTRACT INPUT ${webgpu_archive} DESTINATION ${CMAKE_BINARY_DIR}
        PATTERNS package/libwebgpu_wrapper.so package/LICENSE)
    file(RENAME ${CMAKE_BINARY_DIR}/package/LICENSE ${CMAKE_BINARY_DIR}/LICENSE)
    file(RENAME ${CMAKE_BINARY_DIR}/package/libwebgpu_wrapper.so
        ${CMAKE_BINARY_DIR}/libwebgpu_wrapper.so)
endif()
