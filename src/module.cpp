// The loadable module has no code of its own besides its parts; a library needs one source.
