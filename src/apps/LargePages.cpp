// The memory allocator reads this variable when the program starts. Hundreds of battles need so
// much memory that large pages make access to it faster.
extern "C" const char* malloc_conf;
const char* malloc_conf = "thp:always,metadata_thp:always";
