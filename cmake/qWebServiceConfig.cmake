# Hosts link qWebService::qWebService, and ship the module beside that library.
include(CMakeFindDependencyMacro)
find_dependency(PkgConfig)
pkg_check_modules(qWebService_jsoncpp REQUIRED QUIET IMPORTED_TARGET jsoncpp)

if(NOT TARGET qWebService::qWebService)
  get_filename_component(qWebService_PREFIX ${CMAKE_CURRENT_LIST_DIR}/../../.. ABSOLUTE)
  add_library(qWebService::qWebService SHARED IMPORTED)
  set_target_properties(qWebService::qWebService PROPERTIES
    IMPORTED_LOCATION ${qWebService_PREFIX}/lib/libqWebServicePlatform.so
    INTERFACE_INCLUDE_DIRECTORIES ${qWebService_PREFIX}/include
    INTERFACE_COMPILE_FEATURES cxx_std_20
    INTERFACE_LINK_LIBRARIES PkgConfig::qWebService_jsoncpp)
endif()
