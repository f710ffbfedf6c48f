#include "engine/screen/3d/Models.h"

Models::Models(const AssetGroups& assets) : assets(assets) {
    assets.closed.Listen(*this, [this] { ofEffects.clear(); });
}

std::shared_ptr<const GpuModel> Models::Get(Group group, const std::string& name) {
    std::weak_ptr<const GpuModel>& known = shapes[{group, name}];
    if (auto shape = known.lock()) return shape;
    std::optional<Model> model = Read(group, name);
    if (!model) return nullptr;
    auto shape = std::make_shared<const GpuModel>(std::move(*model));
    known = shape;
    if (group == Effect) ofEffects.push_back(shape);
    return shape;
}

std::optional<Model> Models::Read(Group group, const std::string& name) const {
    static constexpr AssetGroups::AssetBytes (AssetGroups::*load[])(std::string_view)
        const = {&AssetGroups::LoadCharacterPrefab, &AssetGroups::LoadLookPrefab,
                 &AssetGroups::LoadEnvironmentPrefab, &AssetGroups::LoadVFXPrefab};
    const AssetGroups::AssetBytes file = (assets.*load[group])(name);
    if (!file) return std::nullopt;
    try {
        return ReadModel(*file);
    } catch (const ContentError& fault) {
        throw ContentError(name + ": " + fault.what());
    }
}
