#include "engine/core/AssetGroups.h"

const AssetGroups::Group AssetGroups::firstTextures[] = {{"texture_all"}, {"font"}};
const AssetGroups::Group AssetGroups::first[] = {{"shader"},      {"material"}, {"other_all", true},
                                                 {"model", true}, {"sfx"},      {"look", true},
                                                 {"ui_all"},      {"scene"}};
const AssetGroups::Group AssetGroups::main[] = {{"texture_main"}, {"ui_main"}};
const AssetGroups::Group AssetGroups::battle[] = {
    {"shader_battle"}, {"model_battle", true}, {"other_battle", true}, {"sfx_battle"},
    {"ui_battle"},     {"vfx", true},          {"environment", true},  {"character", true}};

AssetGroups::AssetGroups(std::filesystem::path folder, bool isServer, const Logger& log)
    : folder(std::move(folder)), isServer(isServer), log(log) {}

void AssetGroups::InitDependenceTextureAndFont() { Open(firstTextures); }
void AssetGroups::InitDependence() { Open(first); }
void AssetGroups::LoadABFromMainScene() { Open(main); }
void AssetGroups::UnloadABFromMainScene() { Close(main); }

void AssetGroups::LoadABFromBattleScene(int map) {
    Open(battle);
    if (isServer || map == 0) return;
    musicOfMap = "music" + std::to_string(map == 6 ? 3 : map);
    LoadAB(musicOfMap);
}

void AssetGroups::UnloadABFromBattleScene() {
    Close(battle);
    UnloadAB(musicOfMap);
    musicOfMap.clear();
}

void AssetGroups::Open(std::span<const Group> groups) {
    for (const Group& group : groups)
        if (group.isForServers || !isServer) LoadAB(group.name);
}

void AssetGroups::Close(std::span<const Group> groups) {
    for (const Group& group : groups) UnloadAB(group.name);
    closed.Emit();
}

void AssetGroups::LoadAB(std::string_view name) {
    if (loadedABs.contains(name)) return;
    loadedABs.try_emplace(std::string(name), folder / name);
    opened.Emit();
}

void AssetGroups::UnloadAB(std::string_view name) {
    if (auto found = loadedABs.find(name); found != loadedABs.end()) loadedABs.erase(found);
}

void AssetGroups::ReloadDamaged() {
    while (!damagedABs.empty()) {
        const std::string name = *damagedABs.begin();
        // Throws an exception if the file is still damaged. The old archive then stays open.
        Archive(folder / name);
        if (auto old = loadedABs.extract(name)) renewed.push_back(std::move(old));
        damagedABs.erase(name);
        LoadAB(name);
    }
}

AssetGroups::AssetBytes AssetGroups::Read(std::string_view group, const std::string& asset) const {
    const auto open = loadedABs.find(group);
    if (open == loadedABs.end()) return std::nullopt;
    try {
        return open->second.Find(asset);
    } catch (const ContentError& fault) {
        log.LogError(fault.what());
        const bool isFirst = damagedABs.empty();
        damagedABs.emplace(group);
        if (isFirst) damaged.Emit(fault.what());
        return std::nullopt;
    }
}

AssetGroups::AssetBytes AssetGroups::Load(std::string_view group, std::string_view kind,
                                          std::string_view name) const {
    if (!loadedABs.contains(group)) return std::nullopt;
    AssetBytes found = Read(group, std::string(kind) + "/" + std::string(name));
    if (!found) log.LogError("未获取到：" + std::string(name));
    return found;
}

static constexpr std::string_view pictureGroups[] = {"texture_all", "texture_main", "vfx"};

AssetGroups::AssetBytes AssetGroups::FindSprite(std::string_view name) const {
    for (std::string_view group : pictureGroups)
        if (AssetBytes found = Read(group, "picture/" + std::string(name))) return found;
    return std::nullopt;
}

AssetGroups::AssetBytes AssetGroups::LoadSFXPrefab(std::string_view name, UIType type) const {
    return Load(type == UIType::BATTLE ? "sfx_battle" : "sfx", "sound", name);
}

AssetGroups::AssetBytes AssetGroups::LoadMusicPrefab(std::string_view name, UIType type) const {
    if (name == "boss1") return Load("sfx_battle", "music", name);
    return Load(type == UIType::BATTLE ? std::string_view(musicOfMap) : "sfx", "music", name);
}

AssetGroups::AssetBytes AssetGroups::LoadFontPrefab(std::string_view name) const {
    return Load("font", "font", name);
}

AssetGroups::AssetBytes AssetGroups::LoadVFXPrefab(std::string_view name) const {
    return Load("vfx", "model", name);
}

AssetGroups::AssetBytes AssetGroups::LoadEnvironmentPrefab(std::string_view name) const {
    return Load("environment", "model", name);
}

AssetGroups::AssetBytes AssetGroups::LoadLookPrefab(std::string_view name) const {
    return Load("look", "model", name);
}

AssetGroups::AssetBytes AssetGroups::LoadCharacterPrefab(std::string_view name) const {
    return Load("character", "model", name);
}
