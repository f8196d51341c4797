# Compiled like a host: with the records alone, and not with the messages behind them.
set(USES records)
file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/src/*.fields)
list(TRANSFORM lists REPLACE ".*/(.*)\\.fields" "#include \"records/\\1.h\"")
list(JOIN lists "\n" includes)
file(CONFIGURE OUTPUT ${RECORDS}/host/records/all.h CONTENT "${includes}\n")
