#include "forge/models/Simplify.h"

#include <algorithm>

using namespace glm;

namespace {

class Simplifier {
public:
    Simplifier(Mesh& mesh, float maxMergeCost, const std::function<void(Vertex&)>& updateVertex)
        : vertices(mesh.vertices),
          indices(mesh.indices),
          maxMergeCost(maxMergeCost),
          updateVertex(updateVertex) {
        errorQuadrics.assign(vertices.size(), dmat4(0));
        for (std::size_t t = 0; t < indices.size(); t += 3) {
            const vec3 normal = normalize(GetTriangleNormal(t) + vec3(1e-12f));
            const dvec4 plane(normal, -dot(normal, vertices[indices[t]].position));
            for (int k = 0; k < 3; ++k) errorQuadrics[indices[t + k]] += outerProduct(plane, plane);
        }
    }

    void MergeVertices() {
        while (MergeCheapestEdge()) RemoveDegenerateTriangles();
        RemoveUnusedVertices();
    }

private:
    struct MergeableEdge {
        float mergeCost;  // how much the surface changes if the edge becomes one vertex
        std::uint32_t a, b;
    };

    // Returns the normal of a triangle. Its length is twice the triangle's area. `t` is the index
    // of the triangle's first corner in `indices`.
    vec3 GetTriangleNormal(std::size_t t) const {
        const vec3 a = vertices[indices[t]].position;
        return cross(vertices[indices[t + 1]].position - a, vertices[indices[t + 2]].position - a);
    }

    // Merges the two ends of many edges into single vertices, starting where the surface is
    // flattest. Edges next to a merged one are left for the next call. Returns whether any edge was
    // merged.
    bool MergeCheapestEdge() {
        trianglesByVertex.assign(vertices.size(), {});
        std::vector<MergeableEdge> edges = FindEdges();
        std::ranges::sort(edges, {}, &MergeableEdge::mergeCost);
        std::vector<bool> isChanged(vertices.size());
        bool hasChanged = false;
        for (const auto& [mergeCost, a, b] : edges) {
            if (isChanged[a] || isChanged[b]) continue;
            Vertex merged = vertices[a];
            merged.position = (vertices[a].position + vertices[b].position) * 0.5f;
            updateVertex(merged);
            if (!CanMergeEdge(a, b, merged.position)) continue;
            for (std::uint32_t end : {a, b})
                for (std::uint32_t t : trianglesByVertex[end])
                    for (int k = 0; k < 3; ++k) isChanged[indices[t + k]] = true;
            vertices[a] = merged;
            errorQuadrics[a] += errorQuadrics[b];
            for (std::uint32_t t : trianglesByVertex[b])
                for (int k = 0; k < 3; ++k)
                    if (indices[t + k] == b) indices[t + k] = a;
            hasChanged = true;
        }
        return hasChanged;
    }

    std::vector<MergeableEdge> FindEdges() {
        std::vector<MergeableEdge> edges;
        for (std::uint32_t t = 0; t < indices.size(); t += 3)
            for (int k = 0; k < 3; ++k) {
                const std::uint32_t a = indices[t + k], b = indices[t + (k + 1) % 3];
                trianglesByVertex[a].push_back(t);
                if (a > b) continue;
                const float mergeCost = GetMergeCost(a, b);
                if (mergeCost < maxMergeCost) edges.push_back({mergeCost, a, b});
            }
        return edges;
    }

    float GetMergeCost(std::uint32_t a, std::uint32_t b) const {
        const dvec4 middle((vertices[a].position + vertices[b].position) * 0.5f, 1);
        const double distanceError = dot(middle, (errorQuadrics[a] + errorQuadrics[b]) * middle);
        const float colourError = length(vertices[a].colour - vertices[b].colour) *
                                  distance(vertices[a].position, vertices[b].position);
        return float(std::sqrt(std::max(0.0, distanceError))) + colourError * 0.35f;
    }

    // Returns false if the edge between the two vertices does not belong to exactly two triangles,
    // if merging them would turn a triangle by more than 60 degrees, or if too few triangles would
    // be left for a closed surface.
    bool CanMergeEdge(std::uint32_t a, std::uint32_t b, vec3 merged) {
        int shared = 0;
        for (std::uint32_t end : {a, b})
            for (std::uint32_t t : trianglesByVertex[end]) {
                const std::uint32_t other = end == a ? b : a;
                const auto face = indices.begin() + t;
                if (std::find(face, face + 3, other) != face + 3) {
                    shared += end == a;
                    continue;
                }
                const vec3 old = vertices[end].position, before = GetTriangleNormal(t);
                vertices[end].position = merged;
                const vec3 after = GetTriangleNormal(t);
                vertices[end].position = old;
                if (dot(before, after) < 0.5f * length(before) * length(after)) return false;
            }
        return shared == 2 && trianglesByVertex[a].size() + trianglesByVertex[b].size() >= 8;
    }

    void RemoveDegenerateTriangles() {
        std::vector<std::uint32_t> kept;
        for (std::size_t t = 0; t < indices.size(); t += 3) {
            const std::uint32_t a = indices[t], b = indices[t + 1], c = indices[t + 2];
            if (a != b && b != c && a != c) kept.insert(kept.end(), {a, b, c});
        }
        indices = std::move(kept);
    }

    void RemoveUnusedVertices() {
        constexpr std::uint32_t unused = ~0u;
        std::vector<std::uint32_t> newIndex(vertices.size(), unused);
        std::vector<Vertex> used;
        for (std::uint32_t& corner : indices) {
            if (newIndex[corner] == unused) {
                newIndex[corner] = std::uint32_t(used.size());
                used.push_back(vertices[corner]);
            }
            corner = newIndex[corner];
        }
        vertices = std::move(used);
    }

    std::vector<Vertex>& vertices;
    std::vector<std::uint32_t>& indices;
    const float maxMergeCost;  // edges that would change the surface more than this are kept
    const std::function<void(Vertex&)>& updateVertex;
    // One matrix for each vertex. GetMergeCost uses it to compute how far a point is from the
    // planes of the original triangles around the vertex and around all vertices merged into it.
    std::vector<dmat4> errorQuadrics;
    std::vector<std::vector<std::uint32_t>> trianglesByVertex;
};

}  // namespace

void SimplifyMesh(Mesh& mesh, float maxMergeCost,
                  const std::function<void(Vertex&)>& updateVertex) {
    Simplifier(mesh, maxMergeCost, updateVertex).MergeVertices();
}
