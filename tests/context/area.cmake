set(USES qWebService)
