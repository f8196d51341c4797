# A `*.fields` list in the folder of a part becomes records; src/serialize/fields.py tells its words.
#   "records/NAME.h"        plain structs and interfaces, for host and module
#   "records/NAME_proto.h"  their conversions from and to messages, for the module
find_package(Python3 3.11 REQUIRED COMPONENTS Interpreter)
set(RECORDS ${PROJECT_BINARY_DIR}/records)
set(MESSAGE_SCHEMAS ${PROJECT_BINARY_DIR}/messages.desc)

# Linked by everybody who compiles the plain headers; it brings no protobuf along.
add_library(records INTERFACE)
target_include_directories(records INTERFACE ${RECORDS}/host ${PROJECT_SOURCE_DIR}
                                             ${PROJECT_SOURCE_DIR}/include)

function(field_lists target folder)
  file(GLOB lists CONFIGURE_DEPENDS ${folder}/*.fields)
  if(NOT lists)
    return()
  endif()
  set(generator ${PROJECT_SOURCE_DIR}/src/serialize)
  file(GLOB scripts CONFIGURE_DEPENDS ${generator}/fields.py ${generator}/generator/*.py)
  foreach(list IN LISTS lists)
    get_filename_component(name ${list} NAME_WE)
    set(outputs ${RECORDS}/records/${name}_proto.cpp ${RECORDS}/records/${name}_proto.h
                ${RECORDS}/host/records/${name}.h)
    add_custom_command(
      OUTPUT ${outputs}
      COMMAND Python3::Interpreter -B ${generator}/fields.py ${list} ${MESSAGE_SCHEMAS} ${RECORDS}
      DEPENDS ${list} ${scripts} ${MESSAGE_SCHEMAS} DEPFILE ${RECORDS}/${name}.d
      VERBATIM)
    list(APPEND all ${outputs})
    set_property(GLOBAL APPEND PROPERTY HOST_RECORDS ${RECORDS}/host/records/${name}.h)
  endforeach()
  target_sources(${target} PRIVATE ${all})
  target_include_directories(${target} PUBLIC ${RECORDS})
  target_link_libraries(${target} PUBLIC records)

  add_custom_target(${target}_records DEPENDS ${all})
  add_dependencies(records ${target}_records)
endfunction()
