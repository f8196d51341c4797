set(USES serialize)
set_source_files_properties(serialize/list_errors_test.cpp PROPERTIES COMPILE_DEFINITIONS
  "GENERATOR=\"'${Python3_EXECUTABLE}' -B '${PROJECT_SOURCE_DIR}/src/serialize/fields.py'\";SCHEMAS=\"'${MESSAGE_SCHEMAS}'\"")
