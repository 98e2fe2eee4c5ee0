# One static library per listed folder of src/, one test program per folder of tests/, and the product itself.
# Names of targets have _ for /: editor/core is quillane_editor_core, its tests are test_editor_core.

# For file(GLOB): a bracket in the name of the project's folder stands for itself.
string(REPLACE "[" "[[]" pattern ${CMAKE_SOURCE_DIR})

# Debian's libraries that a folder needs; whoever uses the folder gets them as well.
set(librariesOf_platform xcb-randr xcb-shm xcb-xkb xcb xkbcommon-x11 xkbcommon)
set(librariesOf_nks gig)
set(librariesOf_editor_graphics aggfontfreetype_pic agg_pic freetype png)
set(headersOf_editor_graphics /usr/include/agg2 /usr/include/freetype2)

# Reading headers costs more than compiling what uses them, so two sets are read once for all folders. Sanitizer builds
# go without: they find an include that is missing.
set(standardHeaders <algorithm> <array> <atomic> <cmath> <cstring> <functional> <map> <memory> <mutex> <optional> <span>
  <string> <string_view> <vector>)
# In angles their paths stay relative, or the compiler cache would hand out those of another clone.
set(editorHeaders <editor/core/ViewControl.h> <editor/core/ViewMan.h> <bridge/ViewInterface.h>
  <editor/graphics/Context.h> <editor/graphics/Graphic.h>)
function(precompile_headers target folder)
  if(QUILLANE_SANITIZE)
    return()
  elseif(folder STREQUAL "platform")
    target_precompile_headers(${target} PRIVATE ${standardHeaders})
  elseif(folder STREQUAL "editor/core")
    target_precompile_headers(${target} PRIVATE ${standardHeaders} ${editorHeaders})
  elseif(folder MATCHES "^editor" AND NOT folder STREQUAL "editor/graphics")
    target_precompile_headers(${target} REUSE_FROM quillane_editor_core)
  else()
    target_precompile_headers(${target} REUSE_FROM quillane_platform)
  endif()
endfunction()
# This one reads all of Boost.Test, takes longest, and the product waits for it: it starts at once.
set_source_files_properties(src/selftest/Runner.cpp PROPERTIES SKIP_PRECOMPILE_HEADERS ON)

set(folderTargets "")
set(usableTargets "")
set(libraries "")
foreach(folder IN LISTS QUILLANE_FOLDERS)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${pattern}/src/${folder}/*.cpp)
  # A folder that is listed itself doesn't belong to the one around it.
  foreach(inner IN LISTS QUILLANE_FOLDERS)
    if(inner MATCHES "^${folder}/")
      list(FILTER sources EXCLUDE REGEX "/src/${inner}/")
    endif()
  endforeach()
  if(NOT sources)
    continue()
  endif()
  string(REPLACE / _ name ${folder})
  set(target quillane_${name})
  add_library(${target} STATIC ${sources})
  target_include_directories(${target} PUBLIC ${CMAKE_SOURCE_DIR}/src)
  target_include_directories(${target} SYSTEM PUBLIC ${headersOf_${name}})
  target_link_libraries(${target} PUBLIC ${usableTargets} ${librariesOf_${name}} Threads::Threads ${CMAKE_DL_LIBS})
  list(PREPEND libraries ${librariesOf_${name}})
  precompile_headers(${target} ${folder})
  # The nearest folder first: that is the order in which the linker resolves static libraries.
  list(PREPEND usableTargets ${target})
  list(APPEND folderTargets ${target})
endforeach()

# The product: every folder whole, and only its exports visible. No AAX host runs on Linux, so of that wrapper only the
# entry points ship; the rest is linked to its tests.
list(REMOVE_ITEM folderTargets quillane_plugin_aax)
add_library(Quillane SHARED ${CMAKE_SOURCE_DIR}/src/plugin/aax/exports.cpp)
set_target_properties(Quillane PROPERTIES PREFIX "" OUTPUT_NAME Quillane)
set(wholeFolders "")
foreach(target IN LISTS folderTargets)
  list(APPEND wholeFolders $<TARGET_FILE:${target}>)
  add_dependencies(Quillane ${target})
endforeach()
target_link_libraries(Quillane PRIVATE
  -Wl,--whole-archive ${wholeFolders} -Wl,--no-whole-archive ${libraries} Threads::Threads ${CMAKE_DL_LIBS})
# Some hosts offer the functions of each library to all: two versions in one host must not call each other's.
target_link_options(Quillane PRIVATE
  -Wl,-Bsymbolic-functions -Wl,--version-script=${CMAKE_SOURCE_DIR}/cmake/exports.map)
set_property(TARGET Quillane PROPERTY LINK_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/exports.map)
if(NOT QUILLANE_SANITIZE)
  target_link_options(Quillane PRIVATE -Wl,--no-undefined)
endif()

# The same library for VST 3 hosts. The data folder beside the bundle serves both.
set(bundle ${CMAKE_BINARY_DIR}/Quillane.vst3)
set(bundledLibrary ${bundle}/Contents/x86_64-linux/Quillane.so)
add_custom_command(OUTPUT ${bundledLibrary} DEPENDS Quillane
  COMMAND ${CMAKE_COMMAND} -E make_directory ${bundle}/Contents/x86_64-linux
  COMMAND ${CMAKE_COMMAND} -E copy $<TARGET_FILE:Quillane> ${bundledLibrary} VERBATIM)
add_custom_target(bundle ALL DEPENDS ${bundledLibrary})

add_executable(copy-data tools/copy-data.cpp)
target_link_libraries(copy-data PRIVATE quillane_storage)
add_custom_target(data ALL
  COMMAND copy-data ${CMAKE_SOURCE_DIR}/data/Quillane.data ${CMAKE_BINARY_DIR}/Quillane.data VERBATIM)

# The host program, and a launcher for the library's built-in tests.
file(GLOB hostSources CONFIGURE_DEPENDS ${pattern}/host/*.cpp)
list(REMOVE_ITEM hostSources ${CMAKE_SOURCE_DIR}/host/main.cpp ${CMAKE_SOURCE_DIR}/host/drawing.cpp)
add_library(plugin_host STATIC ${hostSources})
target_include_directories(plugin_host PUBLIC ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/src)
target_link_libraries(plugin_host PUBLIC ${CMAKE_DL_LIBS} Threads::Threads xcb png)
add_executable(quillane-host host/main.cpp)
target_link_libraries(quillane-host PRIVATE plugin_host)
add_executable(drawing-speed host/drawing.cpp)
target_compile_definitions(drawing-speed PRIVATE FONT_FOLDER="${CMAKE_SOURCE_DIR}/data/Quillane.data/Data/Fonts/")
target_link_libraries(drawing-speed PRIVATE quillane_editor_graphics)
add_executable(selftest tests/support/selftest.cpp)
target_link_libraries(selftest PRIVATE ${CMAKE_DL_LIBS})
add_dependencies(selftest Quillane)

# The project's other tests.
add_library(test_main OBJECT tests/support/main.cpp)
foreach(folder IN LISTS QUILLANE_FOLDERS ITEMS host)
  file(GLOB sources CONFIGURE_DEPENDS ${pattern}/tests/${folder}/*.cpp)
  if(NOT sources)
    continue()
  endif()
  string(REPLACE / _ name ${folder})
  add_executable(test_${name} ${sources} $<TARGET_OBJECTS:test_main>)
  target_include_directories(test_${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests ${CMAKE_SOURCE_DIR}/src)
  target_compile_definitions(test_${name} PRIVATE TEST_DATA="${CMAKE_SOURCE_DIR}/tests/${folder}")
  if(folder STREQUAL "plugin")
    # Loads the built library as a host does, so it links none of it.
    target_link_libraries(test_${name} PRIVATE plugin_host)
    target_compile_definitions(test_${name} PRIVATE 
      QUILLANE_LIBRARY="$<TARGET_FILE:Quillane>" QUILLANE_BUNDLE="${bundle}")
    add_dependencies(test_${name} Quillane bundle)
  elseif(folder STREQUAL "host")
    # An instrument of a few lines, loaded like any other.
    add_library(test_sine MODULE tests/support/SinePlugin.cpp)
    target_link_libraries(test_sine PRIVATE quillane_platform)
    target_link_libraries(test_host PRIVATE plugin_host)
    target_compile_definitions(test_host PRIVATE
      HOST_PROGRAM="$<TARGET_FILE:quillane-host>" SINE_LIBRARY="$<TARGET_FILE:test_sine>")
    add_dependencies(test_host quillane-host test_sine)
  elseif(folder MATCHES "^editor/" AND NOT folder STREQUAL "editor/graphics" AND TARGET quillane_editor)
    # Controls are tested in a complete editor.
    target_link_libraries(test_${name} PRIVATE quillane_editor plugin_host)
  else()
    target_link_libraries(test_${name} PRIVATE quillane_${name} plugin_host)
  endif()
  target_link_libraries(test_${name} PRIVATE libboost_unit_test_framework.a
    xcb-xtest xcb) # for those with a display of their own
endforeach()

# Texts from strangers, thrown at their readers: build/fuzz_Script tests/fuzz/script_corpus
if(QUILLANE_SANITIZE STREQUAL "fuzzer")
  file(GLOB fuzzSources CONFIGURE_DEPENDS ${pattern}/tests/fuzz/*_fuzz.cpp)
  foreach(source IN LISTS fuzzSources)
    get_filename_component(name ${source} NAME_WE)
    string(REPLACE "_fuzz" "" name ${name})
    add_executable(fuzz_${name} ${source})
    target_include_directories(fuzz_${name} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(fuzz_${name} PRIVATE ${usableTargets} plugin_host z atomic)
    target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  endforeach()
endif()
