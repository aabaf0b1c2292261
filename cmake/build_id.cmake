# cmake -D SOURCE_DIR=... -D OUT=... -P build_id.cmake: writes the source of build_id().
set(folders ${SOURCE_DIR}/src ${SOURCE_DIR}/tools/forge ${SOURCE_DIR}/assets)
list(TRANSFORM folders APPEND /*)
file(GLOB_RECURSE files RELATIVE ${SOURCE_DIR} ${folders})
list(SORT files)
set(sums "")
foreach(file IN LISTS files)
    file(SHA256 ${SOURCE_DIR}/${file} sum)
    string(APPEND sums "${file} ${sum}\n")
endforeach()
string(SHA256 id "${sums}")
string(SUBSTRING ${id} 0 8 id)
file(CONFIGURE OUTPUT ${OUT} CONTENT [[
#include "base/build_id.h"

std::string_view build_id() { return "@id@"; }
]] @ONLY)
