# Lets every source of the targets that includes a generated message header start from the shared
# precompiled copy. Reading the headers anew takes seconds for each file; the files that do not need
# them would only be slowed down, so they are left out.
function(share_message_headers)
  foreach(target IN LISTS ARGN)
    get_target_property(sources ${target} SOURCES)
    get_target_property(folder ${target} SOURCE_DIR)
    set(users "")
    set(others "")
    foreach(source IN LISTS sources)
      get_filename_component(source ${source} ABSOLUTE BASE_DIR ${folder})
      # Conversions of records are not there yet when the first build is prepared.
      string(REGEX MATCH "_proto\\.cpp$" includes ${source})
      if(NOT includes AND EXISTS ${source})
        file(STRINGS ${source} includes REGEX "^#include .*\\.pb\\.h")
      endif()
      if(includes)
        list(APPEND users ${source})
      else()
        list(APPEND others ${source})
      endif()
    endforeach()
    if(users)
      target_precompile_headers(${target} REUSE_FROM message_headers)
      # -fPIC as the precompiled copy, programs too; the other lets ccache keep what comes of it.
      target_compile_options(${target} PRIVATE -fPIC -fpch-preprocess)
      set_source_files_properties(${others} TARGET_DIRECTORY ${target}
                                  PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
    endif()
  endforeach()
endfunction()
