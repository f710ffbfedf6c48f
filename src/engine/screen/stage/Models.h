#pragma once
#include <map>
#include <memory>

#include "engine/core/AssetGroups.h"
#include "engine/screen/stage/Shape.h"

// The models of the open asset groups. Each lies on the graphics card once, while somebody shows
// it; those of effects, which come and go, until the battle's assets are closed. What is missing
// comes back as nothing.
class Models : public WeakRefTarget {
public:
    enum Group { Character, Look, Environment, Effect };

    explicit Models(const AssetGroups& assets);

    std::shared_ptr<const GpuModel> Get(Group group, const std::string& name);
    std::optional<Model> Read(Group group, const std::string& name) const;

private:
    const AssetGroups& assets;
    std::map<std::pair<Group, std::string>, std::weak_ptr<const GpuModel>> shapes;
    std::vector<std::shared_ptr<const GpuModel>> ofEffects;
};
