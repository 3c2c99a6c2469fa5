// Links whose data stand in a file: caches of expressions.
#pragma once

#include <cstdio>

class SYEnvironment;
class SYLink;

// The link closes the file when it is closed. After a null answer the file is open and the caller's.
SYLink* OpenFileLinkForReading(SYEnvironment* environment, std::FILE* file);
SYLink* OpenFileLinkForWriting(SYEnvironment* environment, std::FILE* file);
