# The lists of the areas with the most records, which the generator must keep up with. Each moves to
# its area's folder when that is built.
set(USES serialize)
