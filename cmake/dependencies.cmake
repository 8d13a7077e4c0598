# The libraries that we take from Debian. A folder names them after NEEDS as Dep::NAME.

find_package(PkgConfig REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)

function(engine_dependency name)
  pkg_check_modules(${name} REQUIRED QUIET IMPORTED_TARGET GLOBAL ${ARGN})
  add_library(Dep::${name} ALIAS PkgConfig::${name})
endfunction()

# A small library that few runs need is linked in: it then costs a program nothing at its start.
function(engine_archive name)
  engine_dependency(${name} ${name})
  find_library(${name}_archive lib${name}.a REQUIRED)
  set_target_properties(PkgConfig::${name} PROPERTIES INTERFACE_LINK_LIBRARIES ${${name}_archive})
endfunction()

engine_dependency(crypto libcrypto)
engine_dependency(deflate libdeflate)
engine_dependency(fontconfig fontconfig)
engine_dependency(freetype freetype2)
engine_dependency(harfbuzz harfbuzz harfbuzz-subset)
engine_dependency(icu icu-uc)
engine_dependency(jpeg libjpeg)
engine_dependency(json nlohmann_json)
engine_dependency(lcms lcms2)
engine_dependency(openjpeg libopenjp2)
engine_dependency(png libpng)
engine_dependency(qt Qt5Core)
engine_dependency(tiff libtiff-4)
engine_dependency(zlib zlib)
engine_archive(gumbo)
engine_archive(tinyxml)
target_compile_definitions(PkgConfig::zlib INTERFACE ZLIB_CONST)  # zlib then promises not to write into its input

# V8 comes with Debian's Node.js: see script/setup.
find_path(V8_INCLUDE_DIR v8.h PATHS /opt/libnode-dev/usr/include/node REQUIRED NO_CACHE NO_DEFAULT_PATH)
find_library(V8_LIBRARY libnode.so.108 PATHS /opt/libnode-dev/usr/lib/${CMAKE_LIBRARY_ARCHITECTURE}
             REQUIRED NO_CACHE NO_DEFAULT_PATH)
add_library(Dep::v8 INTERFACE IMPORTED GLOBAL)
target_include_directories(Dep::v8 INTERFACE ${V8_INCLUDE_DIR})
target_link_libraries(Dep::v8 INTERFACE ${V8_LIBRARY})
