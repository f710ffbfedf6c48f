#include <doctest/doctest.h>

#include <sstream>

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "game/data/SensitiveWords.h"
#include "game/data/Tables.h"
#include "tests/SourceFolder.h"

namespace fs = std::filesystem;

static const SensitiveWords& ShippedWords() {
    static const SensitiveWords words(Tables(ResourceFolder()).GetSensitiveWords());
    return words;
}

TEST_CASE("the word filter finds forbidden texts, also with common tricks to avoid it") {
    for (const std::string text :
         {"加微信领皮肤", "外掛",   "習近平",     "加薇芯",   "+VX888",       "加 微 信",
          "加.微.信",     "扣扣群", "专业代练吗", "卖号的来", "官方客服小美", "发验证码给我",
          "六合彩",       "外·挂",  "加　微　信", "吸毒品",   "看黄色视频",   "裸-聊",
          "约炮吗",       "傻*逼",  "草泥马",     "CNM",      "死全家",       "一起自杀",
          "法轮功",       "习近平"}) {
        CAPTURE(text);
        CHECK(ShippedWords().StringCheck(text));
    }
}

TEST_CASE("the word filter accepts ordinary names") {
    std::istringstream names(GetFileContent(SourceFolder() / "tests/data/OrdinaryNames.txt"));
    int count = 0;
    for (std::string name; names >> name; ++count) {
        CAPTURE(name);
        CHECK(!ShippedWords().StringCheck(name));
    }
    CHECK(count > 300);
}

// Checks all lines with Chinese characters: in source files, most of them are texts for players.
// The user agreement is not checked, because it must name what it forbids.
TEST_CASE("the word filter accepts all texts of the game") {
    for (const char* folder : {"src/game", "content/tables", "content/dialogues"})
        for (const auto& file : fs::recursive_directory_iterator(SourceFolder() / folder)) {
            if (!file.is_regular_file() || file.path().filename() == "Sensi.txt") continue;
            std::istringstream text(GetFileContent(file.path()));
            for (std::string line; std::getline(text, line);) {
                const bool isChinese =
                    std::ranges::any_of(line, [](char byte) { return std::uint8_t(byte) >= 0xe3; });
                if (isChinese) CHECK_MESSAGE(!ShippedWords().StringCheck(line), line);
            }
        }
}
