set(USES qWebService log_host_file)
set(HAS_THREADS TRUE)

# The process that the tests kill.
add_executable(log_host monitor_log_processes/log_host_main.cpp)
own_code(log_host)
target_link_libraries(log_host PRIVATE qWebService test_support)
add_library(log_host_file INTERFACE)
target_compile_definitions(log_host_file INTERFACE LOG_HOST="$<TARGET_FILE:log_host>")
add_dependencies(log_host_file log_host)
