# Writes a number that follows from the text of the sources, so that only equal builds play together.
string(REPLACE "|" ";" sources "${SOURCES}")
foreach(source ${sources})
    file(SHA256 ${source} digest)
    string(APPEND digests ${digest})
endforeach()
string(SHA256 digest "${digests}")
string(SUBSTRING ${digest} 0 16 digest)
file(WRITE ${OUT}
    "#include <cstdint>\nextern const std::uint64_t rulesDigest;\nconst std::uint64_t rulesDigest = 0x${digest};\n")
