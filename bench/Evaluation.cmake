add_dependencies(bench-Evaluation QuorKernel)
