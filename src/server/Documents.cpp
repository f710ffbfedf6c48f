#include "server/Documents.h"

#include "engine/core/Files.h"
#include "engine/core/Share.h"

std::optional<std::string> FindDocument(std::string_view path) {
    for (const char* name : {"userAgreement", "privacyPolicy"})
        if (path == std::string("/") + name)
            return GetFileContent(ShareFolder() / "Documents" / (std::string(name) + ".txt"));
    return {};
}
