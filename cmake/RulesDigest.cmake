# Writes a C++ file with a checksum of the given source files. Clients and servers can only play
# together if their checksums are equal. Comments and spaces do not change it.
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
