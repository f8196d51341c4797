set(USES qWebService serialize)
