#include "engine/core/Pools.h"

#include <algorithm>

#include "engine/core/Transform.h"

void Pool::Init(std::string poolName, Object& parent) {
    id = std::move(poolName);
    goTransform = &parent;
}

Object* Pool::Get(glm::vec3 position, float lifetime) {
    if (lifetime < 0) return nullptr;
    Object* copy = nullptr;
    while (!copy && !queue.empty()) {
        copy = queue.front().Get();
        queue.pop_front();
    }
    if (!copy) {
        copy = &goTransform->AddChild(id);
        copy->Add<GameObjectPoolInfo>();
        if (addPrefabComponents) addPrefabComponents(*copy);
    }
    copy->Find<GameObjectPoolInfo>()->ScheduleReturnToPool(id, lifetime);
    if (auto* transform = copy->Find<Transform>()) transform->position = position;
    copy->SetActive(true);
    return copy;
}

void Pool::Remove(Object& copy) {
    if (std::ranges::find(queue, &copy, &WeakRef<Object>::Get) != queue.end()) return;
    copy.Find<GameObjectPoolInfo>()->CancelReturnToPool();
    if (queue.size() > maxCount) return copy.Destroy();
    queue.emplace_back(copy);
    copy.SetActive(false);
}

void Pool::Destroy() { queue.clear(); }

void GameObjectPoolInfo::ScheduleReturnToPool(std::string sourcePool, float seconds) {
    poolName = std::move(sourcePool);
    if (seconds == 0) return;
    returnToPoolTimer = app.loop.Delay(*this, seconds, [this] {
        app.Get<GameObjectPoolManager>().RemoveGameObject(poolName, object);
    });
}

void GameObjectPoolManager::AddPool(const std::unique_ptr<Pool>& pool,
                                    const std::string& poolName) {
    if (!parent) parent = &object.AddChild("GameObjectPoolManager");
    pool->Init(poolName, parent->AddChild(poolName));
}

Object* GameObjectPoolManager::GetGameObject(const std::string& poolName, glm::vec3 position,
                                             float lifeTime) {
    const auto pool = pools.find(poolName);
    return pool == pools.end() ? nullptr : pool->second->Get(position, lifeTime);
}

void GameObjectPoolManager::RemoveGameObject(const std::string& poolName, Object& copy) {
    if (const auto pool = pools.find(poolName); pool != pools.end()) pool->second->Remove(copy);
}

void GameObjectPoolManager::Destroy() {
    pools.clear();
    if (parent) std::exchange(parent, nullptr)->Destroy();
}
