# What hosts get from `cmake --install`. Its headers stand in a folder of their own, and name it when
# they include one another, so that they can't be taken for those of a host.
get_property(records GLOBAL PROPERTY HOST_RECORDS)
set(services bus_message guid host json settings stores text time worker)
list(TRANSFORM services REPLACE "(.+)" "platform/\\1.h")

install(TARGETS webservice platform LIBRARY DESTINATION lib)
install(DIRECTORY include/ DESTINATION include/qWebService)
install(FILES ${services} DESTINATION include/qWebService/platform)
install(DIRECTORY ${PROJECT_BINARY_DIR}/src/telemetry/generated/telemetry/
        DESTINATION include/qWebService/telemetry PATTERN classes EXCLUDE)
install(FILES host/module_host.h DESTINATION include/qWebService)
install(FILES ${records} DESTINATION include/qWebService/records)
install(CODE [[
  file(GLOB_RECURSE headers "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/include/qWebService/*.h")
  foreach(header IN LISTS headers)
    file(READ "${header}" text)
    string(REGEX REPLACE "#include \"(qWebService/)?" "#include \"qWebService/" text "${text}")
    file(WRITE "${header}" "${text}")
  endforeach()]])
install(FILES host/deployment.json host/deployment.md DESTINATION share/qWebService)
install(FILES cmake/qWebServiceConfig.cmake DESTINATION lib/cmake/qWebService)
