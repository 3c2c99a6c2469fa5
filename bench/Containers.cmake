# Some of its loops take a nanosecond in all: where they happen to lie would decide.
target_compile_options(bench-Containers PRIVATE -falign-loops=32 -falign-functions=64)
