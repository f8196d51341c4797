set(USES httprequest freed_memory)
