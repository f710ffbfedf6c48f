// The allocator reads this as the program starts. Hundreds of battles lie in more memory than a
// processor finds quickly by small pages.
extern "C" const char* malloc_conf;
const char* malloc_conf = "thp:always,metadata_thp:always";
