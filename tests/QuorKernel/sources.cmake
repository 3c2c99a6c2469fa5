# The tests drive the program itself.
add_dependencies(QuorKernel-tests QuorKernel)
