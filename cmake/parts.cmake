# One part of the module is one folder below src/: a static library of all its sources.
#   module_part(crypto USES platform LINKS OpenSSL::Crypto)
# USES names other parts, LINKS outside libraries. The module links every part whole.
function(module_part name)
  cmake_parse_arguments(PART "" "" "USES;LINKS;EXCLUDE" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  foreach(pattern IN LISTS PART_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX ${pattern})
  endforeach()
  add_library(${name} STATIC ${sources})
  own_code(${name})
  target_link_libraries(${name} PUBLIC ${PART_USES} ${PART_LINKS})
  field_lists(${name} ${CMAKE_CURRENT_SOURCE_DIR})
  set_property(GLOBAL APPEND PROPERTY MODULE_PARTS ${name})
endfunction()

# Settings of all code written here, generated messages apart.
function(own_code target)
  # Designated initializers leave out what keeps its default.
  target_compile_options(${target} PRIVATE -Wall -Wextra -Wno-missing-field-initializers)
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include
                                              ${PROJECT_SOURCE_DIR}/src)
  set_target_properties(${target} PROPERTIES CXX_VISIBILITY_PRESET hidden
                                             VISIBILITY_INLINES_HIDDEN ON)
endfunction()
