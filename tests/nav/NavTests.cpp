#include <doctest/doctest.h>

#include <glm/gtc/matrix_transform.hpp>
#include <random>
#include <set>

#include "engine/core/App.h"
#include "engine/nav/NavAgent.h"
#include "engine/nav/NavMesh.h"

namespace {

void AddBox(NavMesh& mesh, NavArea area, glm::vec3 baseCentre, glm::vec3 size) {
    static const glm::vec3 corners[] = {{-.5, 0, -.5}, {.5, 0, -.5}, {.5, 0, .5}, {-.5, 0, .5},
                                        {-.5, 1, -.5}, {.5, 1, -.5}, {.5, 1, .5}, {-.5, 1, .5}};
    static const std::uint32_t faces[] = {0, 1, 2, 0, 2, 3, 4, 7, 6, 4, 6, 5, 0, 4, 5, 0, 5, 1,
                                          1, 5, 6, 1, 6, 2, 2, 6, 7, 2, 7, 3, 3, 7, 4, 3, 4, 0};
    const glm::mat4 world = glm::scale(glm::translate(glm::mat4(1), baseCentre), size);
    mesh.Add(area, corners, std::span(faces).first(size.y == 0 ? 6 : 36), world);
}

// Builds a floor of square cells with a side length of 3. A # is a cell with an obstacle. The first
// cell is at the origin. The next columns have a higher x, the next rows a lower z.
std::unique_ptr<NavMesh> MakeRoom(const std::vector<std::string>& rows) {
    const float width = 3.0f * rows[0].size(), depth = 3.0f * rows.size();
    const glm::vec3 centre(width / 2 - 1.5f, 0, 1.5f - depth / 2);
    auto mesh =
        std::make_unique<NavMesh>(NavBox{{-1.5f, -10, 1.5f - depth}, {width - 1.5f, 20, 1.5f}});
    AddBox(*mesh, NavArea::Walkable, centre, {width, 0, depth});
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (std::size_t column = 0; column < rows[row].size(); ++column)
            if (rows[row][column] == '#')
                AddBox(*mesh, NavArea::Blocked, {3.0f * column, 0, -3.0f * row}, {3, 3, 3});
    return mesh;
}

// A room with a wall that has a gap of one cell.
const std::vector<std::string> roomWithGate = {".........", ".........", ".........", ".........",
                                               "####.####", ".........", ".........", "........."};

// Simulates twenty enemies that chase two players through the gap for twenty seconds.
struct ChaseSimulation {
    ChaseSimulation() {
        for (int i = 0; i < 22; ++i) {
            const int enemy = i - 2;
            const glm::vec3 startPosition =
                enemy < 0 ? glm::vec3(11.25f + 1.5f * i, 0, -21)
                          : glm::vec3(3 + enemy % 5 * 4.5f, 0, -1.5f - enemy / 5 * 2.0f);
            Object& body = app.root.AddChild("body");
            body.Add<Transform>(startPosition);
            NavAgent& agent = body.Add<NavAgent>();
            agent.isPushable = enemy >= 0;
            agent.radius = enemy % 4 == 3 ? 1 : 0.5f;
            agents.push_back(&agent);
        }
        for (int step = 0; step < 20 * 60; ++step) SimulateStep();
    }

    void SimulateStep() {
        for (std::size_t i = 2; i < agents.size(); ++i) {
            const glm::vec3 targetPosition = agents[i % 2]->transform.position;
            const float attackRange = 2 + agents[i]->radius;
            const bool isNear =
                glm::distance(agents[i]->transform.position, targetPosition) < attackRange;
            if (isNear) arrivedAgents.insert(i);
            agents[i]->destination = targetPosition;
            agents[i]->isStopped = isNear;
        }
        MoveNavAgents(*mesh, agents, 1 / 60.0f);
    }

    App app;
    std::unique_ptr<NavMesh> mesh = MakeRoom(roomWithGate);
    std::vector<NavAgent*> agents;  // the two players come first, then the enemies
    std::set<std::size_t> arrivedAgents;
};

}  // namespace

TEST_CASE(
    "twenty characters get through a narrow gap, and a repeated simulation gives the same result") {
    const ChaseSimulation chase, repeatedChase;
    CHECK(chase.arrivedAgents.size() == 20);
    for (std::size_t i = 0; i < chase.agents.size(); ++i)
        CHECK(chase.agents[i]->transform.position == repeatedChase.agents[i]->transform.position);
}

TEST_CASE("a new obstacle blocks paths at once") {
    const auto mesh = MakeRoom(roomWithGate);
    const glm::vec3 start(12, 0, -21), goal(12, 0, -3), gapCentre(12, 0, -12);
    CHECK(!mesh->Raycast(start, goal));
    CHECK(mesh->FindPath(start, goal).back() == goal);
    AddBox(*mesh, NavArea::Blocked, gapCentre, {3, 3, 3});
    REQUIRE(mesh->Raycast(start, goal));
    CHECK(glm::distance(*mesh->Raycast(start, goal), {12, 0, -14}) < 0.01f);
    CHECK(mesh->FindPath(start, goal).back().z < -13);
}

TEST_CASE("a player who walks into walls stays on the ground and does not get stuck") {
    std::mt19937 random(1);
    for (int room = 0; room < 30; ++room) {
        std::vector<std::string> rows(4 + random() % 8, std::string(4 + random() % 8, '.'));
        for (std::string& row : rows)
            for (char& cell : row)
                if (random() % 4 == 0) cell = '#';
        rows[0][0] = '.';
        const auto mesh = MakeRoom(rows);
        glm::vec3 position = *mesh->FindNearestNavPoint({});
        int stepsOffGround = 0, stuckCount = 0;
        for (int step = 0; step < 48 * 90; ++step) {
            const float angle = static_cast<float>(step / 90) * 2.4f;
            const glm::vec3 target =
                position + glm::vec3(std::cos(angle), 0, std::sin(angle)) * 0.09f;
            const glm::vec3 next = mesh->Walk(position, target);
            const auto ground = mesh->FindNearestNavPoint(next);
            stepsOffGround += !ground || glm::distance(*ground, next) > 1e-4f;
            stuckCount += glm::distance(position, next) < 1e-3f && !mesh->Raycast(position, target);
            position = next;
        }
        CHECK(stepsOffGround == 0);
        CHECK(stuckCount == 0);
    }
}

TEST_CASE("a fighter can dash away from a wall after dashing into it") {
    std::mt19937 random(1);
    int stuckCount = 0;
    for (int room = 0; room < 30; ++room) {
        std::vector<std::string> rows(4 + random() % 5, std::string(4 + random() % 5, '.'));
        for (std::string& row : rows)
            for (char& cell : row)
                if (random() % 4 == 0) cell = '#';
        rows[0][0] = '.';
        const auto mesh = MakeRoom(rows);
        glm::vec3 position = *mesh->FindNearestNavPoint({});
        for (int dash = 0; dash < 200; ++dash) {
            const float angle = static_cast<float>(random() % 628) / 100;
            const glm::vec3 direction(std::cos(angle), 0, std::sin(angle));
            const glm::vec3 goal = position + 7.0f * direction,
                            reached = mesh->Raycast(position, goal).value_or(goal);
            const auto isFree = [&](float distance) {
                const glm::vec3 next = position + distance * direction;
                return glm::distance(mesh->Walk(position, next), next) < 1e-4f;
            };
            const bool isPathFree = isFree(0.05f) && isFree(0.1f) && isFree(0.2f);
            stuckCount += isPathFree && glm::distance(position, reached) < 0.1f;
            position = reached;
        }
    }
    CHECK(stuckCount == 0);
}
