set(USES platform CURL::libcurl)
