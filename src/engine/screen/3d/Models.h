#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/WeakRef.h"

class AssetGroups;
class GpuModel;
struct Model;

// The 3D models of the asset groups that are open at the moment. `Get` puts a model on the graphics
// card, where it stays as long as something uses it. Models of effects are shown often but briefly,
// so they stay until asset groups are closed. `Get` and `Read` return nothing if there is no such
// model.
class Models : public WeakRefTarget {
public:
    // Kinds of 3D models. Look: models that all scenes can use.
    enum ModelCategory { Character, Look, Environment, Effect };

    explicit Models(const AssetGroups& assets);

    std::shared_ptr<const GpuModel> Get(ModelCategory group, const std::string& name);
    std::optional<Model> Read(ModelCategory group, const std::string& name) const;

private:
    const AssetGroups& assets;
    std::map<std::pair<ModelCategory, std::string>, std::weak_ptr<const GpuModel>> gpuModels;
    std::vector<std::shared_ptr<const GpuModel>> effectModels;
};
