#pragma once
#include <deque>
#include <functional>
#include <map>
#include <stdexcept>

#include "engine/core/App.h"

// Objects that are often needed for a moment are lent by a pool, and come back to it in place of
// their end. What is made once and stays on a copy is the pool's prefab; whoever borrows one sets
// the rest, and holds what is new each time itself.
//
//     auto& labels = pools.CreatGameObjectPool<Pool>("Label");
//     labels.prefab = [](Object& copy) { copy.Add<Label>(); };
//     Object& label = *labels.Get({}, 2);  // for two seconds
class Pool {
public:
    virtual ~Pool() = default;
    virtual void Init(std::string poolName, Object& parent);

    // A copy at that place, if it has one in the world. After `lifetime` seconds it goes back by
    // itself; with 0 it waits to be removed, and below there is none.
    virtual Object* Get(glm::vec3 position, float lifetime);
    virtual void Remove(Object& copy);
    virtual void Destroy();  // forgets the copies that wait

    std::function<void(Object&)> prefab;
    std::size_t maxCount = 10;  // one more than so many can wait; all others end

private:
    std::deque<Ref<Object>> queue;
    std::string id;
    Object* goTransform = nullptr;
};

// On each copy: when it goes back.
class GameObjectPoolInfo final : public Component {
public:
    using Component::Component;
    void Lend(std::string from, float seconds);
    void Keep() { app.loop.Stop(wait); }  // whoever had it has given it back

private:
    std::string poolName;
    Loop::TweenId wait = 0;
};

// The pools of a scene. All copies lie below the object that it is on.
class GameObjectPoolManager final : public Component {
public:
    using Component::Component;

    template <class T>
    T& CreatGameObjectPool(const std::string& poolName) {  // or the one that is there
        std::unique_ptr<Pool>& pool = pools[poolName];
        if (!pool) Add(pool = std::make_unique<T>(), poolName);
        if (T* known = dynamic_cast<T*>(pool.get())) return *known;
        throw std::logic_error("the pool " + poolName + " is of another kind");
    }
    Object* GetGameObject(const std::string& poolName, glm::vec3 position, float lifeTime);
    void RemoveGameObject(const std::string& poolName, Object& copy);
    void Destroy();  // all pools, with their copies

private:
    void Add(const std::unique_ptr<Pool>& pool, const std::string& poolName);

    std::map<std::string, std::unique_ptr<Pool>> pools;
    Object* parent = nullptr;  // once there is a pool
};
