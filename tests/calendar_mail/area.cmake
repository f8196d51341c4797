set(USES qWebService)
set_source_files_properties(calendar_mail/codes_test.cpp PROPERTIES COMPILE_DEFINITIONS
  "RECORDS_FOLDER=\"${PROJECT_SOURCE_DIR}/include/calendar_mail/\"")
