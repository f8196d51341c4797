set(USES httprequest)
