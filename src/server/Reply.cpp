#include "server/Reply.h"

#include "engine/records/Json.h"

SerializedReply::SerializedReply(const Refusal& refusal) : isRefusal(true) {
    json = records::ToJson(ResponseClass<NoData>{refusal.code, std::string(refusal.key), {}});
}

SerializedReply::SerializedReply(std::string_view message, const records::Type* type,
                                 const void* data) {
    json = R"({"code":200,"message":")" + std::string(message) + R"(","data":)";
    if (type)
        records::WriteJson(*type, data, json);
    else
        json += "null";
    json += '}';
}
