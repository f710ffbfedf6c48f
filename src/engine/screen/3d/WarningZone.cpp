#include "engine/screen/3d/WarningZone.h"

using namespace glm;

static constexpr float dashLength = 0.75f, lineWidth = 0.16f;
// Two zones of the same colour that are closer together than this get no outline between them,
// because there is no room for a player.
static constexpr float minGap = 0.6f;

static vec2 ToDirection(float yaw) { return {sin(yaw), cos(yaw)}; }

namespace {

// A warning zone on the floor. In the zone's own coordinates, y points forward.
class DrawnWarningZone {
public:
    explicit DrawnWarningZone(const ActiveWarningZone& activeZone)
        : kind(activeZone.zone.kind),
          radiusOrLength(activeZone.zone.radiusOrLength * activeZone.scale),
          widthOrAngle(kind == WarningZone::Sector
                           ? activeZone.zone.widthOrAngle
                           : activeZone.zone.widthOrAngle * activeZone.scale),
          yaw(activeZone.yaw + radians(activeZone.zone.yawDegrees)),
          zoneOrigin(
              vec2(activeZone.position.x, activeZone.position.z) +
              Rotate(vec2(activeZone.zone.offset.x, activeZone.zone.offset.z) * activeZone.scale,
                     activeZone.yaw)),
          colour(activeZone.zone.colour),
          progress(activeZone.progress),
          opacity(min(1.0f, progress * 6)) {}

    // Fills the whole zone with a light colour. A second layer in the zone's own colour grows over
    // it until the hit. In zones that hurt players, the light colour is a strong pink: a
    // transparent red would look brown on grass.
    void AddZoneFill(std::vector<Particle>& fills) const {
        const bool isDanger = colour == WarningZone::dangerColour;
        const float filledFraction = clamp(progress, 0.02f, 1.0f);
        const float pulse = progress > 1 ? 0.75f + 0.25f * cos((progress - 1) * 20) : 1;
        const float outerOpacity = isDanger ? 0.58f : 0.2f, innerOpacity = isDanger ? 0.62f : 0.36f;
        const vec3 pink(1, 0.3f, 0.41f);
        FillZoneWithColour(radiusOrLength, outerOpacity * opacity * pulse,
                           isDanger ? pink : mix(colour, vec3(1), 0.22f), fills);
        FillZoneWithColour(
            radiusOrLength * filledFraction,
            (innerOpacity + 0.2f * filledFraction * filledFraction) * opacity * pulse,
            colour * 0.94f, fills);
    }

    void AddZoneOutline(std::span<const DrawnWarningZone> allZones,
                        std::vector<Particle>& dashes) const {
        const auto addLine = [&](vec2 a, vec2 b) { AddDashedLine(a, b, allZones, dashes); };
        if (kind == WarningZone::Circle) AddDashedArc(360, progress * 0.8f, allZones, dashes);
        if (kind == WarningZone::Box) {
            const float halfWidth = widthOrAngle / 2;
            const vec2 corners[] = {{-halfWidth, 0},
                                    {-halfWidth, radiusOrLength},
                                    {halfWidth, radiusOrLength},
                                    {halfWidth, 0}};
            for (int k = 0; k < 4; ++k) addLine(corners[k], corners[(k + 1) % 4]);
        }
        if (kind == WarningZone::Sector) {
            AddDashedArc(widthOrAngle, 0, allZones, dashes);
            if (widthOrAngle > 350) return;
            addLine(vec2(0), radiusOrLength * ToDirection(radians(widthOrAngle * -0.5f)));
            addLine(radiusOrLength * ToDirection(radians(widthOrAngle * 0.5f)), vec2(0));
        }
    }

private:
    static vec2 Rotate(vec2 p, float yaw) {
        return {cos(yaw) * p.x + sin(yaw) * p.y, cos(yaw) * p.y - sin(yaw) * p.x};
    }

    // Returns how far a point of the floor is inside the zone, measured from the zone's edge. Below
    // 0: the point is outside.
    float GetDistanceInsideZone(vec2 point) const {
        const vec2 p = Rotate(point - zoneOrigin, -yaw);
        if (kind == WarningZone::Box)
            return min(widthOrAngle / 2 - abs(p.x), min(p.y, radiusOrLength - p.y));
        const float inside = radiusOrLength - length(p);
        if (kind == WarningZone::Circle || widthOrAngle > 350) return inside;
        const float angleInside = radians(widthOrAngle / 2) - abs(atan(p.x, p.y));
        return min(inside,
                   length(p) * sin(clamp(angleInside, -half_pi<float>(), half_pi<float>())));
    }

    // Returns whether another zone of the same colour covers the edge of this zone at `point`, or
    // the ground next to it. `outside` is a position `minGap` outside this zone. So two zones side
    // by side have no line between them; if the edges of zones lie over each other, only the first
    // zone draws them.
    bool IsCoveredByOtherZone(vec2 point, vec2 outside,
                              std::span<const DrawnWarningZone> allZones) const {
        for (const DrawnWarningZone& other : allZones) {
            if (&other == this || other.colour != colour) continue;
            if (other.GetDistanceInsideZone(point) > (&other < this ? -lineWidth : lineWidth) ||
                other.GetDistanceInsideZone(outside) > 0)
                return true;
        }
        return false;
    }

    // Draws a dashed line; the zone must be on its right. The dashes have about the same length in
    // small and large zones.
    void AddDashedLine(vec2 start, vec2 end, std::span<const DrawnWarningZone> allZones,
                       std::vector<Particle>& dashes) const {
        const int dashCount = max(1, int(distance(start, end) / dashLength + 0.5f));
        const float step = distance(start, end) / float(dashCount);
        for (int k = 0; k < dashCount; ++k)
            AddDash(mix(start, end, (float(k) + 0.5f) / float(dashCount)), step * 0.42f,
                    atan(end.x - start.x, end.y - start.y), allZones, dashes);
    }

    void AddDashedArc(float degrees, float startAngle, std::span<const DrawnWarningZone> allZones,
                      std::vector<Particle>& dashes) const {
        const float arcAngle = radians(degrees);
        const int dashCount = max(3, int(radiusOrLength * arcAngle / dashLength + 0.5f));
        for (int k = 0; k < dashCount; ++k) {
            const float angle =
                (float(k) + 0.5f) / float(dashCount) * arcAngle - arcAngle / 2 + startAngle;
            AddDash(radiusOrLength * ToDirection(angle),
                    radiusOrLength * arcAngle / float(dashCount) * 0.42f, angle + half_pi<float>(),
                    allZones, dashes);
        }
    }

    // Draws a dash with a pale border, which keeps it visible on a floor of the same colour.
    void AddDash(vec2 position, float length, float angle,
                 std::span<const DrawnWarningZone> allZones, std::vector<Particle>& dashes) const {
        static const auto picture = float(FindParticlePicture("square"));
        const vec2 outside = position + minGap * ToDirection(angle - half_pi<float>());
        if (IsCoveredByOtherZone(zoneOrigin + Rotate(position, yaw),
                                 zoneOrigin + Rotate(outside, yaw), allZones))
            return;
        AddParticle(picture, position, length * 1.12f, lineWidth * 1.9f, angle, opacity * 0.55f,
                    vec3(1, 0.93f, 0.9f), dashes);
        AddParticle(picture, position, length, lineWidth, angle, opacity, colour, dashes);
    }

    // Fills the zone with one colour, from its origin up to `visibleLength`.
    void FillZoneWithColour(float visibleLength, float opacity, vec3 tint,
                            std::vector<Particle>& fills) const {
        static const auto disc = float(FindParticlePicture("disc")),
                          square = float(FindParticlePicture("square")),
                          fan = float(FindParticlePicture("fan"));
        if (kind == WarningZone::Circle)
            AddParticle(disc, vec2(0), visibleLength, 1, 0, opacity, tint, fills);
        if (kind == WarningZone::Box)
            AddParticle(square, vec2(0, visibleLength / 2), visibleLength / 2 / 0.72f,
                        widthOrAngle / visibleLength, 0, opacity, tint, fills);
        if (kind != WarningZone::Sector) return;
        // One picture shows a sector of up to 60 degrees, so a wider fan needs several pictures.
        const int partCount = int(ceil(widthOrAngle / 60));
        const float partDegrees = widthOrAngle / float(partCount);
        for (int k = 0; k < partCount; ++k) {
            const float angle = radians((float(k) + 0.5f) * partDegrees - widthOrAngle / 2);
            AddParticle(fan, visibleLength / 2 * ToDirection(angle), visibleLength / 2,
                        tan(radians(partDegrees / 2)) / 0.57735f, angle, opacity, tint, fills);
        }
    }

    void AddParticle(float picture, vec2 position, float length, float stretch, float rotation,
                     float opacity, vec3 tint, std::vector<Particle>& particles) const {
        const vec2 floorPosition = zoneOrigin + Rotate(position, yaw);
        particles.push_back({{floorPosition.x, 0, floorPosition.y},
                             length,
                             -yaw - rotation,
                             stretch,
                             vec4(tint, 1) * opacity,
                             picture,
                             1});
    }

    const WarningZone::Kind kind;
    const float radiusOrLength;
    const float widthOrAngle;
    const float yaw;        // radians
    const vec2 zoneOrigin;  // middle of a circle, tip of a fan, or middle of a box's near edge
    const vec3 colour;
    const float progress;
    const float opacity;
};

}  // namespace

void EmitZoneParticles(std::span<const ActiveWarningZone> zones, std::vector<Particle>& fills,
                       std::vector<Particle>& dashes) {
    const std::vector<DrawnWarningZone> fields(zones.begin(), zones.end());
    for (const DrawnWarningZone& field : fields) {
        field.AddZoneFill(fills);
        field.AddZoneOutline(fields, dashes);
    }
}
