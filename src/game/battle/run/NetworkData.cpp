#include "game/battle/run/NetworkData.h"

#include <cstdio>

static std::string NameOf(std::string_view field) {
    if (field.starts_with("hp")) return "HP" + std::string(field.substr(2));
    std::string name(field);
    name[0] = static_cast<char>(std::toupper(name[0]));
    return name;
}

std::string TextOf(const records::Type& record, const void* value) {
    std::string text;
    for (const records::Field& field : record.fields()) {
        const void* place = field.In(value);
        char number[24];
        if (field.type->kind == records::Kind::Float)
            std::snprintf(number, sizeof number, "%g", *static_cast<const float*>(place));
        else if (field.type->kind == records::Kind::Int16)
            std::snprintf(number, sizeof number, "%d", *static_cast<const std::int16_t*>(place));
        else
            std::snprintf(number, sizeof number, "%d", *static_cast<const std::int32_t*>(place));
        text += (text.empty() ? "" : ", ") + NameOf(field.name) + ": " + number;
    }
    return text;
}
