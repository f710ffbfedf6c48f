#include "game/data/UserData.h"

#include "game/data/Data.h"
#include "game/data/HeldRecords.h"
#include "game/data/Loadouts.h"
#include "game/data/Looks.h"
#include "game/data/StructMe.h"

static StructProfileAfter ProfileOf(const StructProfile& from) {
    return {
        .images = {from.image1, from.image2, from.image3, from.image4, from.image5, from.image6},
        .name = from.name,
        .gender = from.gender == 1 ? "男" : "女",
        .city = from.city,
        .constellation = from.constellation,
        .me = from.me,
        .daily = from.daily,
        .dream = from.dream,
        .banned = from.banned};
}

static StructAvatar AvatarOf(const StructProfile& from) {
    StructAvatar avatar;  // has default values for what the player has not chosen
    if (from.hair) avatar.hair = from.hair;
    if (from.hairColor) avatar.hairColor = from.hairColor;
    if (from.eye) avatar.eye = from.eye;
    if (from.eyeColor) avatar.eyeColor = from.eyeColor;
    if (from.skinColor) avatar.skinColor = from.skinColor;
    return avatar;
}

AchievementItem ToAchievementItem(const AchievementMeta& row) {
    return {.id = row.id,
            .name = row.name,
            .image = row.image,
            .priority = row.priority,
            .description = row.description,
            .type = row.type,
            .notifyType = row.notifyType};
}

// Achievements that the tables do not contain come from a newer version of the game and are
// skipped.
static std::vector<AchievementItem> AchievementsOf(const Tables& tables,
                                                   const StructUserRaw& user) {
    std::vector<AchievementItem> items;
    const auto add = [&](int id, std::int64_t time) -> AchievementItem* {
        const AchievementMeta* row = tables.GetAchievementById(id);
        if (!row) return nullptr;
        items.push_back(ToAchievementItem(*row));
        items.back().createTime = time;
        return &items.back();
    };
    const StructExclusiveAchievement& own = user.exclusiveAchievement;
    if (!own.exclusiveName.empty())
        if (AchievementItem* item = add(exclusiveAchievement, own.exclusiveCreateTime)) {
            item->name = own.exclusiveName;
            item->description = own.exclusiveDescription;
            item->priority = 0;
        }
    for (const StructAchievement& earned : user.achievements)
        add(earned.achievementId, earned.createTime);
    return items;
}

static std::vector<TreasureMeta> TreasuresOf(const Tables& tables, const StructUserRaw& user) {
    std::vector<TreasureMeta> rows;
    for (const TreasureItem& treasure : user.pvpEnhanceTreasures)
        if (const TreasureMeta* row = tables.FindTreasure(treasure.ID)) rows.push_back(*row);
    return rows;
}

static void Fill(StructUser& user, const Tables& tables, const StructUserRaw& from, int scheme) {
    user.userId = from.profile.user;
    user.star = from.profile.star;
    user.moon = from.profile.moon;
    user.medalLast = from.profile.medalLast;
    user.score = from.profile.score;
    user.welcome = from.profile.welcome;
    user.profile = ProfileOf(from.profile);
    user.avatar = AvatarOf(from.profile);

    user.relationship = from.relationship;
    user.starred = from.starred;
    user.seasonCard = from.card;
    user.honor = from.honor;

    NormalizedItems items = ItemNormalize(tables, from.item, scheme);
    user.itemLook.Set(std::move(items.itemLook));
    for (int slot = 0; slot < slots; ++slot)
        if (items.equipLook[slot] != user.equipLook[slot])
            user.equipLook.Set(slot, std::move(items.equipLook[slot]));

    user.medal.Set(from.profile.medal);
    user.guild.Set(from.guild);
    user.achievementItems.Set(AchievementsOf(tables, from));
    user.wearingAchievementId.Set(from.exclusiveAchievement.wearId);
    user.pvpEnhanceTreasures.Set(TreasuresOf(tables, from));
}

std::shared_ptr<StructUser> UserDataNormalize(const Tables& tables, const StructUserRaw& from,
                                              int scheme) {
    auto user = std::make_shared<StructUser>();
    Fill(*user, tables, from, scheme);
    return user;
}

void UpdateSignedInUser(const Tables& tables, const StructMe& account, Data& data) {
    data.me->timeCreate = account.timeCreate;
    data.me->onlineVisible = account.onlineVisible;
    Fill(*data.me, tables,
         {.profile = account.profile,
          .item = account.item,
          .exclusiveAchievement = account.exclusiveAchievement,
          .achievements = account.achievements,
          .pvpEnhanceTreasures = account.pvpEnhanceTreasures,
          .relationship = RelationshipType::SELF,
          .card = account.dream.card,
          .guild = account.guild,
          .honor = account.honor},
         account.itemScheme.scheme);
}

static std::string CityText(const Tables& tables, int city, bool withCity) {
    for (const auto& [code, province] : tables.GetCityDex()) {
        if (code != city / 100) continue;
        for (const auto& [cityCode, data] : province.c)
            if (cityCode == city)
                return !withCity || data.n == province.n ? province.n : province.n + " " + data.n;
    }
    return undecided;
}

std::string InfoDataCity(const Tables& tables, int city) { return CityText(tables, city, true); }
std::string InfoDataCity1(const Tables& tables, int city) { return CityText(tables, city, false); }

LookItem Convert2LookItem(const Tables& tables, const ItemRaw& given) {
    return WithQuality(tables, {.id = given.itemId,
                                .count = given.count,
                                .typeItem = given.type,
                                .star = given.star,
                                .moon = given.moon});
}
