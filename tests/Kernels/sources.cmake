# Evaluations run in the program itself.
add_dependencies(Kernels-tests QuorKernel)
