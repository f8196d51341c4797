set(USES module_host qWebService)
