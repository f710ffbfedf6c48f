# Writes a number that follows from what the sources say, so that only equal builds play together.
# Comments and layout say nothing to a compiler.
string(REPLACE "|" ";" sources "${SOURCES}")
foreach(source ${sources})
    file(READ ${source} text)
    string(REGEX REPLACE "//[^\n]*" "" text "${text}")
    string(REGEX REPLACE "[ \t\n]+" "" text "${text}")
    string(SHA256 digest "${text}")
    string(APPEND digests ${digest})
endforeach()
string(SHA256 digest "${digests}")
string(SUBSTRING ${digest} 0 16 digest)
file(WRITE ${OUT}
    "#include <cstdint>\nextern const std::uint64_t rulesDigest;\nconst std::uint64_t rulesDigest = 0x${digest};\n")
