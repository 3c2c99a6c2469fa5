add_dependencies(bench-Algebra QuorKernel)
