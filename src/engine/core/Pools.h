#pragma once
#include <deque>
#include <functional>
#include <map>
#include <stdexcept>

#include "engine/core/App.h"

// Reuses objects that are often needed for a short time, such as damage numbers: after use, they
// return to the pool instead of being destroyed. `addPrefabComponents` is called once for each new
// object ("copy") and adds the components that all uses share. The code that calls Get must set
// everything else for each use. A listener or tween that is needed for one use only must not be
// owned by the copy: the copy still exists after the use, so the listener or tween would continue.
//
//     auto& labels = pools.CreatGameObjectPool<Pool>("Label");
//     labels.addPrefabComponents = [](Object& copy) { copy.Add<Label>(); };
//     Object& label = *labels.Get({}, 2);  // for two seconds
class Pool {
public:
    virtual ~Pool() = default;
    virtual void Init(std::string poolName, Object& parent);

    // Takes a copy from the pool, or creates one, and moves it to `position` if it has a Transform.
    // The copy returns to the pool after `lifetime` seconds; if that is 0, only when Remove is
    // called. If `lifetime` is negative, the function returns null.
    virtual Object* Get(glm::vec3 position, float lifetime);
    virtual void Remove(Object& copy);  // returns a copy to the pool
    virtual void Destroy();  // forgets the unused copies, which are deleted with their parent

    std::function<void(Object&)> addPrefabComponents;
    std::size_t maxCount = 10;  // if the pool has more unused copies, further ones are destroyed

private:
    std::deque<WeakRef<Object>> queue;  // unused copies
    std::string id;
    Object* goTransform = nullptr;  // parent object of all copies
};

// Added to each copy. Returns the copy to its pool when its time is over.
class GameObjectPoolInfo final : public Component {
public:
    using Component::Component;
    void ScheduleReturnToPool(std::string sourcePool, float seconds);
    void CancelReturnToPool() { app.loop.Stop(returnToPoolTimer); }

private:
    std::string poolName;
    Loop::TweenId returnToPoolTimer = 0;
};

// Owns the object pools of a scene. All pooled objects are descendants of the object that has this
// component. Create it with App::ProvideIn, because pooled objects find it as a service.
class GameObjectPoolManager final : public Component {
public:
    using Component::Component;

    // Creates a pool, or returns the existing one with this name.
    template <class T>
    T& CreatGameObjectPool(const std::string& poolName) {
        std::unique_ptr<Pool>& pool = pools[poolName];
        if (!pool) AddPool(pool = std::make_unique<T>(), poolName);
        if (T* existing = dynamic_cast<T*>(pool.get())) return *existing;
        throw std::logic_error("the pool " + poolName + " already exists and has another type");
    }
    Object* GetGameObject(const std::string& poolName, glm::vec3 position, float lifeTime);
    // Puts a copy that is no longer needed back into its pool.
    void RemoveGameObject(const std::string& poolName, Object& copy);
    void Destroy();  // deletes all pools and all objects that they have created

private:
    void AddPool(const std::unique_ptr<Pool>& pool, const std::string& poolName);

    std::map<std::string, std::unique_ptr<Pool>> pools;
    Object* parent = nullptr;  // contains the pooled objects; null until the first pool exists
};
