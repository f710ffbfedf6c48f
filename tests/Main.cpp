#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include "tests/SourceFolder.h"

std::filesystem::path SourceFolder() { return SOURCES; }
