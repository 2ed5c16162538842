// What stands in the room: furniture, plants and people.
#include "camsim/painter/scene.h"
#include "camsim/people.h"

namespace {

using Shape = Part::Shape;

Part ball(Vec at, Vec size, Vec c) {
    return {.shape = Shape::Ellipsoid, .at = at, .size = size, .colour = c};
}
// `half` is the outer half size, rounding included. `round` mustn't exceed its smallest side;
// where they are equal, as in the cushions, that side is fully round.
Part box(Vec at, Vec half, float round, Vec c, float angle = 0) {
    return {.shape = Shape::Box, .at = at, .size = half, .radius = round, .colour = c, .angle = angle};
}
Part rod(Vec from, Vec to, float radius, Vec c, float thin = 0) {
    return {.shape = Shape::Rod, .at = from, .size = to, .radius = radius, .colour = c, .thin = thin};
}
// `at` is the middle of the height. `low` stands in the size twice so that reachOf() allows for
// the width in both directions.
Part cone(Vec at, float low, float high, float halfHeight, Vec c) {
    return {.shape = Shape::Cone, .at = at, .size = {low, halfHeight, low}, .colour = c, .thin = high};
}
Part ring(Vec at, float size, float thick, Vec c, float angle) {
    return {
        .shape = Shape::Ring, .at = at, .size = {size, 0, 0}, .radius = thick, .colour = c, .angle = angle};
}

enum class Hair { Short, Long, Bun, Curly };

// The colours are numbers for colour(). A Body keeps a reference to its Looks, so these have to
// outlive it.
struct Looks {
    unsigned skin;
    unsigned hair;
    unsigned shirt;
    unsigned trousers;
    Hair style;
    bool glasses = false;
    bool beard = false;
};

/// A person by the middle of the shoulders; `facing` 0 looks into the lens.
class Body {
public:
    // Keeps the list itself by reference, not its elements, so the list may grow while the body is
    // built. The colours that several methods need are worked out once.
    Body(std::vector<Thing>& things, Vec shoulders, float facing, const Looks& looks)
        : things_(things),
          base_(shoulders),
          facing_(facing),
          looks_(looks),
          skin_(colour(looks.skin)),
          shirt_(colour(looks.shirt)),
          hair_(colour(looks.hair)) {}

    // From the body's own measures to the room: x sideways, y up from the shoulders, z towards the
    // back, so the face is at negative z. Places go through here; parts with a direction of their
    // own need turned() as well.
    Vec at(float x, float y, float z) const { return base_ + turn({x, y, z}, facing_); }

    void head(float tilt, bool eyesClosed = false) const {
        // Leans the head by shifting each place sideways in proportion to its height over 0.1,
        // where the neck is: with a tilt of 0.10, a place at 0.30 moves by 0.02. The neck's lower
        // end uses at() and stays on the shoulders.
        const auto on = [&](float x, float y, float z) { return at(x + tilt * (y - 0.1f), y, z); };
        const Vec middle = on(0, 0.235f, -0.015f);
        // Softness melts neck, jaw, ears and nose into one skin. The face below is a thing of its
        // own without softness, so that brows, eyes and lips keep their edges.
        Thing skin{.softness = 0.025f, .shine = 0.12f};
        skin.parts = {rod(at(0, 0.02f, 0.01f), on(0, 0.15f, 0), 0.048f, skin_),
                      turned(ball(middle, {0.086f, 0.112f, 0.096f}, skin_)),
                      turned(ball(on(0, 0.175f, -0.045f), {0.055f, 0.045f, 0.055f}, skin_)),
                      ball(on(-0.088f, 0.225f, 0), {0.016f, 0.027f, 0.018f}, skin_ * 0.92f),
                      ball(on(0.088f, 0.225f, 0), {0.016f, 0.027f, 0.018f}, skin_ * 0.92f),
                      turned(ball(on(0, 0.215f, -0.113f), {0.013f, 0.018f, 0.017f}, skin_ * 0.95f))};
        add(std::move(skin));

        Thing face{.shine = 0.5f};
        const Vec brow = mix(hair_, skin_, 0.15f);
        for (const float side : {-1.0f, 1.0f}) {
            face.parts.push_back(rod(on(0.019f * side, 0.2725f, -0.1040f),
                                     on(0.049f * side, 0.269f, -0.0935f), 0.0046f, brow));
            // Two strokes meeting 4 mm lower in the middle make a closed lid, and the open eye is
            // left out.
            if (eyesClosed) {
                const Vec lashes = on(0.034f * side, 0.236f, -0.1055f);
                face.parts.push_back(
                    rod(on(0.021f * side, 0.240f, -0.1045f), lashes, 0.0026f, colour(0x3A2318)));
                face.parts.push_back(
                    rod(lashes, on(0.047f * side, 0.240f, -0.1000f), 0.0026f, colour(0x3A2318)));
                continue;
            }
            // White, iris and glint lie one in front of the other, and each must stick out beyond
            // the last to be seen: their fronts are at z -0.1075, -0.1105 and -0.112.
            face.parts.push_back(turned(
                ball(on(0.034f * side, 0.242f, -0.1005f), {0.0135f, 0.0125f, 0.007f}, colour(0xFAF7F2))));
            face.parts.push_back(turned(
                ball(on(0.033f * side, 0.241f, -0.1045f), {0.0085f, 0.0095f, 0.006f}, colour(0x2B1D16))));
            face.parts.push_back(
                ball(on(0.030f * side, 0.245f, -0.1100f), {0.0025f, 0.0025f, 0.002f}, colour(0xFFFFFF)));
        }
        // A smile
        const Vec lips = mix(skin_, colour(0xB23A3A), 0.6f);
        // Four strokes along a parabola. At the corners x is 0.029, which lifts the lip by about
        // 13 mm and draws it back by about 10 mm, following the curve of the face.
        for (int i = -2; i < 2; ++i) {
            const auto point = [&](int k) {
                const float x = 0.0145f * static_cast<float>(k);
                return on(x, 0.160f + 16 * x * x, -0.1045f + 12 * x * x);
            };
            face.parts.push_back(rod(point(i), point(i + 1), 0.0036f, lips));
        }
        add(std::move(face));
        hair(on);
        if (looks_.glasses) {
            Thing glasses{.shine = 0.5f};
            const Vec frame = colour(0x2A2A30);
            for (const float side : {-1.0f, 1.0f}) {
                glasses.parts.push_back(
                    ring(on(0.036f * side, 0.24f, -0.123f), 0.026f, 0.0032f, frame, facing_));
                glasses.parts.push_back(
                    rod(on(0.062f * side, 0.243f, -0.120f), on(0.09f * side, 0.24f, -0.01f), 0.003f, frame));
            }
            glasses.parts.push_back(
                rod(on(-0.011f, 0.244f, -0.124f), on(0.011f, 0.244f, -0.124f), 0.003f, frame));
            add(std::move(glasses));
        }
    }

    /// Chest and shoulders; the hips are straight below.
    void trunk(float hips) const {
        // The hips are a height relative to the shoulders, so negative. The high softness joins
        // the four parts into one shirt without seams.
        Thing shirt{.softness = 0.07f};
        shirt.parts = {rod(at(-0.135f, -0.035f, 0.01f), at(0.135f, -0.035f, 0.01f), 0.062f, shirt_),
                       turned(ball(at(0, -0.16f, 0), {0.175f, 0.20f, 0.115f}, shirt_)),
                       turned(ball(at(0, hips + 0.08f, 0), {0.165f, 0.17f, 0.125f}, shirt_)),
                       rod(at(0, 0.0f, 0.01f), at(0, 0.035f, 0.008f), 0.058f, shirt_ * 0.9f)};
        add(std::move(shirt));
    }

    // `side` is -1 or 1, and elbow and hand are in the body's own measures. The hand mustn't
    // coincide with the elbow, as the direction between them is normalized. `spread` opens the
    // fingers towards their tips.
    void arm(float side, Vec elbow, Vec hand, float spread = 0.003f) const {
        Thing sleeve{.softness = 0.03f};
        const Vec e = at(elbow.x, elbow.y, elbow.z);
        const Vec h = at(hand.x, hand.y, hand.z);
        // The sleeve runs to 0.72 of the forearm and the skin starts at 0.68, so the overlap hides
        // the joint.
        sleeve.parts = {rod(at(0.165f * side, -0.045f, 0.01f), e, 0.052f, shirt_, 0.042f),
                        rod(e, mix(e, h, 0.72f), 0.042f, shirt_, 0.036f)};
        add(std::move(sleeve));
        Thing skin{.softness = 0.006f, .shine = 0.1f};
        skin.parts = {rod(mix(e, h, 0.68f), h, 0.029f, skin_, 0.026f),
                      ball(h, {0.036f, 0.036f, 0.036f}, skin_)};
        const Vec towards = normalize(h - e);
        // Across the hand, at right angles to the forearm as seen from the front. The small
        // addition keeps the length from being 0 when the forearm points straight along z.
        const Vec across = normalize(turn({towards.y, -towards.x, 0}, 0) + Vec{0.001f, 0, 0});
        for (int finger = 0; finger < 4; ++finger) {
            // off runs from -1.5 to 1.5. The outer fingers come out about 59 mm long and the inner
            // ones about 69; with a spread of 0.014 the outer tips move another 21 mm outwards.
            const float off = static_cast<float>(finger) - 1.5f;
            const Vec root = h + across * (0.017f * off) + towards * 0.02f;
            skin.parts.push_back(rod(root,
                                     root + towards * (0.070f - 0.005f * off * off) + across * (spread * off),
                                     0.0092f, skin_));
        }
        // The thumb. With the hand raised it points to the middle of the body, hence the minus.
        skin.parts.push_back(rod(h, h + across * (-0.052f * side) + towards * 0.028f, 0.0105f, skin_));
        add(std::move(skin));
    }

    // hips and floor are heights relative to the shoulders. Sitting puts the knees 0.42 in front
    // at about hip height; standing puts them halfway between hips and floor.
    void legs(float hips, bool sitting, float floor) const {
        Thing trousers{.softness = 0.04f};
        Thing shoes{.softness = 0.01f, .shine = 0.2f};
        const Vec cloth = colour(looks_.trousers);
        for (const float side : {-1.0f, 1.0f}) {
            const Vec hip = at(0.085f * side, hips, 0);
            const Vec knee = sitting ? at(0.12f * side, hips - 0.01f, -0.42f)
                                     : at(0.09f * side, (hips + floor) / 2, -0.02f);
            const Vec foot =
                sitting ? at(0.13f * side, floor + 0.09f, -0.40f) : at(0.10f * side, floor + 0.09f, 0);
            trousers.parts.push_back(rod(hip, knee, 0.082f, cloth, 0.062f));
            trousers.parts.push_back(rod(knee, foot, 0.062f, cloth, 0.048f));
            // foot is already a place in the room, so the heel's height needs base_.y added to the
            // relative floor.
            const Vec heel = {foot.x, base_.y + floor + 0.04f, foot.z};
            shoes.parts.push_back(
                rod(heel, heel + turn({0, -0.005f, -0.13f}, facing_), 0.042f, colour(0xF2EEE8)));
        }
        add(std::move(trousers));
        add(std::move(shoes));
    }

private:
    // Turns a part's own axes with the body; at() moves only its centre. Rods and balls with three
    // equal sides don't need it.
    Part turned(Part part) const {
        part.angle = facing_;
        return part;
    }

    // Takes head()'s `on`, so that hair and beard lean with the head.
    template <class Place>
    void hair(const Place& on) const {
        Thing hair{.softness = 0.02f, .shine = 0.25f};
        // A shell somewhat larger than the skull, with the part in front and below the plane cut
        // off. The cut is in the part's own axes, so it turns with the angle.
        Part cap = turned(ball(on(0, 0.255f, 0.008f), {0.099f, 0.113f, 0.107f}, hair_));
        cap.shape = Shape::Cap;
        cap.cut = normalize({0, -0.55f, -0.85f});  // Leaves the face free.
        cap.cutAt = 0.030f;
        hair.parts = {cap};
        switch (looks_.style) {
            case Hair::Short:
                hair.parts.push_back(
                    turned(ball(on(0.02f, 0.342f, -0.045f), {0.065f, 0.026f, 0.05f}, hair_)));
                break;
            case Hair::Long:
                for (const float side : {-1.0f, 1.0f}) {
                    hair.parts.push_back(rod(on(0.082f * side, 0.27f, 0.015f), on(0.095f * side, 0.04f, 0.0f),
                                             0.030f, hair_, 0.022f));
                    hair.parts.push_back(rod(on(0.05f * side, 0.28f, 0.07f), on(0.06f * side, 0.02f, 0.06f),
                                             0.045f, hair_, 0.035f));
                    hair.parts.push_back(rod(on(0.010f * side, 0.348f, -0.060f),
                                             on(0.080f * side, 0.285f, -0.045f), 0.020f, hair_));
                }
                break;
            case Hair::Bun:
                hair.parts.push_back(ball(on(0, 0.385f, 0.045f), {0.05f, 0.045f, 0.05f}, hair_));
                hair.parts.push_back(turned(ball(on(0, 0.335f, -0.060f), {0.065f, 0.022f, 0.035f}, hair_)));
                break;
            case Hair::Curly:
                for (int i = 0; i < 26; ++i) {
                    // Steps of 2.4 radians, close to the golden angle, spread the curls without
                    // visible rows. random() mustn't exceed 1 here, or the root below is taken of
                    // a negative number.
                    const float angle = static_cast<float>(i) * 2.4f;
                    const float up = 0.25f + 0.75f * random(i, 2);
                    const float r = std::sqrt(1 - up * up);
                    const float z = std::sin(angle) * r;
                    // Curls this far forward would hang over the face.
                    if (z < -0.75f) continue;
                    hair.parts.push_back(
                        ball(on(std::cos(angle) * r * 0.098f, 0.255f + up * 0.105f, 0.012f + z * 0.1f),
                             {0.034f, 0.034f, 0.034f}, hair_ * (0.85f + 0.3f * random(i, 9))));
                }
                break;
        }
        if (looks_.beard) {
            Part beard = turned(ball(on(0, 0.180f, -0.040f), {0.075f, 0.062f, 0.071f}, hair_));
            beard.shape = Shape::Cap;
            // Keeps only what is at least 0.022 below the centre, so the beard ends at 0.158,
            // about the height of the lips' middle at 0.160.
            beard.cut = {0, 1, 0};
            beard.cutAt = -0.022f;
            hair.parts.push_back(beard);
        }
        add(std::move(hair));
    }

    void add(Thing thing) const { things_.push_back(std::move(thing)); }

    std::vector<Thing>& things_;
    Vec base_;
    float facing_;
    const Looks& looks_;
    Vec skin_;
    Vec shirt_;
    Vec hair_;
};

void people(std::vector<Thing>& things, bool eyesClosed) {
    {  // In front of the camera, waving
        // `high` less 0.37 gives the shoulders: the hair's crown is about 0.37 above them, so it
        // ends up near `high`. The other people use amounts closer to their own hair.
        const Figure& f = kPeople[0];
        const Looks looks{0xE8A27C, 0x4A2C1D, 0xE07A4F, 0x2F3E55, Hair::Long, true};
        const Body body(things, {f.x, f.high - 0.37f, f.z}, -0.13f, looks);
        body.head(0.10f, eyesClosed);
        body.trunk(-0.45f);
        body.arm(-1, {-0.27f, -0.28f, -0.05f}, {-0.12f, -0.40f, -0.24f});
        body.arm(1, {0.30f, -0.20f, -0.06f}, {0.335f, 0.07f, -0.14f}, 0.014f);
        body.legs(-0.50f, true, -1.05f);
    }
    {  // On the sofa with a mug
        const Figure& f = kPeople[1];
        const Looks looks{0x8A5234, 0x1E1512, 0xF0C65A, 0x45566E, Hair::Curly, false, true};
        const Body body(things, {f.x, f.high - 0.38f, f.z}, 0.22f, looks);
        body.head(-0.06f);
        body.trunk(-0.46f);
        body.arm(-1, {-0.27f, -0.27f, -0.04f}, {-0.09f, -0.24f, -0.25f});
        body.arm(1, {0.28f, -0.26f, -0.02f}, {0.16f, -0.42f, -0.25f});
        // legs() wants the floor as seen from the shoulders: with shoulders at -0.30 and the floor
        // at -1.25 that is -0.95.
        body.legs(-0.50f, true, kLow.y - (f.high - 0.38f));
        // Placed by body.at() next to the hand, so the mug moves along if the person is moved or
        // turned.
        things.push_back(
            {.parts = {cone(body.at(-0.07f, -0.20f, -0.30f), 0.036f, 0.04f, 0.05f, colour(0xFFFFFF))},
             .shine = 0.4f});
    }
    {  // At the whiteboard
        const Figure& f = kPeople[2];
        const Looks looks{0xEFB08C, 0xC98B3A, 0x6A8FC5, 0x3A3A44, Hair::Bun};
        const Body body(things, {f.x, f.high - 0.44f, f.z}, -0.35f, looks);
        body.head(0.05f);
        body.trunk(-0.47f);
        body.arm(-1, {-0.25f, -0.30f, 0.02f}, {-0.17f, -0.50f, -0.12f});
        body.arm(1, {0.31f, -0.10f, 0.10f}, {0.44f, 0.13f, 0.18f});
        body.legs(-0.52f, false, kLow.y - (f.high - 0.44f));
    }
    {  // Reading behind the camera
        const Figure& f = kPeople[3];
        const Looks looks{0xD9A07A, 0x8C8C8C, 0x5B8C5A, 0x5C4A3E, Hair::Short, true, true};
        // Half a turn and a bit, so this one looks towards the lens from behind it. The book and
        // the armchair in furnish() carry the same 3.65 and have to change with it.
        const Body body(things, {f.x, f.high - 0.38f, f.z}, 3.65f, looks);
        body.head(0);
        body.trunk(-0.46f);
        body.arm(-1, {-0.26f, -0.28f, -0.06f}, {-0.08f, -0.24f, -0.27f});
        body.arm(1, {0.26f, -0.28f, -0.06f}, {0.08f, -0.24f, -0.27f});
        body.legs(-0.50f, true, kLow.y - (f.high - 0.38f));
        things.push_back({.parts = {box(body.at(0, -0.19f, -0.375f), {0.12f, 0.085f, 0.012f}, 0.004f,
                                        colour(0xB5443C), 3.65f)}});
    }
}

// `at` is on the floor, and `width` is half the distance between the middles of the arms. The
// boxes need the angle besides on(), which turns only their places.
void sofa(std::vector<Thing>& things, Vec at, float angle, float width, Vec c) {
    const auto on = [&](float x, float y, float z) { return at + turn({x, y, z}, angle); };
    Thing sofa{.softness = 0.01f};
    sofa.parts = {box(on(0, 0.23f, 0), {width, 0.13f, 0.40f}, 0.04f, c * 0.9f, angle),
                  box(on(0, 0.58f, 0.34f), {width, 0.33f, 0.11f}, 0.08f, c, angle),
                  box(on(-width, 0.37f, 0), {0.10f, 0.27f, 0.42f}, 0.08f, c, angle),
                  box(on(width, 0.37f, 0), {0.10f, 0.27f, 0.42f}, 0.08f, c, angle)};
    // A width of 0.90 gives two seats at -0.41 and 0.41, each 0.404 to either side, with 12 mm
    // between them; 0.42 gives a single one in the middle. They go slightly into the arms, so no
    // gap shows there.
    const int seats = width > 0.6f ? 2 : 1;
    for (int i = 0; i < seats; ++i) {
        const float w = (width - 0.08f) / static_cast<float>(seats);
        const float x = seats == 1 ? 0 : (i == 0 ? -w : w);
        sofa.parts.push_back(box(on(x, 0.42f, -0.05f), {w - 0.006f, 0.075f, 0.36f}, 0.05f, c * 1.08f, angle));
    }
    things.push_back(std::move(sofa));
    Thing feet;
    for (const float x : {-1.0f, 1.0f}) {
        for (const float z : {-0.32f, 0.32f})
            feet.parts.push_back(rod(on(x * (width - 0.03f), 0, z), on(x * (width - 0.05f), 0.12f, z), 0.018f,
                                     colour(0x8A5A36)));
    }
    things.push_back(std::move(feet));
}

void plant(std::vector<Thing>& things, Vec at, float height, int leaves, unsigned pot) {
    things.push_back({.parts = {cone(at + Vec{0, 0.15f, 0}, 0.11f, 0.15f, 0.15f, colour(pot)),
                                cone(at + Vec{0, 0.30f, 0}, 0.13f, 0.13f, 0.006f, colour(0x4A3526))},
                      .shine = 0.2f});
    Thing stems;
    Thing green{.shine = 0.25f};
    for (int i = 0; i < leaves; ++i) {
        const float angle = static_cast<float>(i) * 2.4f;
        // With random() from 0 to 1, a height of 0.85 puts the tips between 0.68 and 1.15 over the
        // floor, 0.3 of which is the pot.
        const float up = height * (0.45f + 0.55f * random(i, 77));
        const float out = 0.10f + 0.24f * random(i, 31);
        const Vec tip = at + Vec{std::cos(angle) * out, 0.3f + up, std::sin(angle) * out};
        stems.parts.push_back(rod(at + Vec{0, 0.28f, 0}, tip, 0.007f, colour(0x5E7F45)));
        Part leaf = ball(tip + Vec{std::cos(angle) * 0.06f, 0.01f, std::sin(angle) * 0.06f},
                         {0.115f, 0.05f, 0.065f}, mix(colour(0x2F7247), colour(0x72AE58), random(i, 5)));
        // Negated, because the stem's angle runs from x towards z and turn() goes the other way;
        // so the leaf's long side points away from the pot.
        leaf.angle = -angle;
        green.parts.push_back(leaf);
    }
    things.push_back(std::move(stems));
    things.push_back(std::move(green));
}

void lamp(std::vector<Thing>& things, Vec at) {
    things.push_back({.parts = {rod({at.x, kHigh.y, at.z}, at, 0.006f, colour(0x333333)),
                                cone(at, 0.21f, 0.07f, 0.11f, colour(0xE9B44C))},
                      .shine = 0.3f});
    // A thing glows as a whole, so the bulb is separate from its shade. It casts no light: that
    // comes from kLamps in light.cpp, where the lamp over the table is 0.20 below `at`, so moving
    // one means moving the other.
    things.push_back(
        {.parts = {ball(at - Vec{0, 0.10f, 0}, {0.06f, 0.06f, 0.06f}, colour(0xFFF1CF))}, .glow = 1});
}

// `along` must have length 1, as the folds are placed by multiplying it with metres. The folds'
// radius is 0.62 of their spacing, more than half, so neighbours overlap and no gap opens; every
// other one is darker.
void curtain(std::vector<Thing>& things, Vec top, Vec along, float width, float height, unsigned rgb) {
    Thing cloth{.softness = 0.035f};
    constexpr int kFolds = 6;
    for (int i = 0; i < kFolds; ++i) {
        const float at = width * (static_cast<float>(i) + 0.5f) / kFolds;
        const Vec head = top + along * at;
        cloth.parts.push_back(
            rod(head, head - Vec{0, height, 0}, width / kFolds * 0.62f, colour(rgb) * (i % 2 ? 1.0f : 0.9f)));
    }
    things.push_back(std::move(cloth));
}

/// The desk on which the camera's monitor stands, as the desk view shows it.
void desk(std::vector<Thing>& things) {
    // The desk's top is at -0.51, and what lies on it takes its height from there.
    const Vec wood = colour(0xC9A27A);
    things.push_back(
        {.parts = {box({0, -0.53f, 0.28f}, {0.85f, 0.02f, 0.36f}, 0.008f, wood)}, .shine = 0.15f});
    Thing keys{.shine = 0.1f};
    keys.parts.push_back(box({0, -0.503f, 0.30f}, {0.21f, 0.008f, 0.065f}, 0.006f, colour(0xE8E8EA)));
    // Keys are 31 mm apart and 26.4 wide. The 13 columns run from -0.186 to 0.186, even on both
    // sides, and the keys are sunk 3 mm into the case so that they don't float.
    for (int row = 0; row < 4; ++row) {
        for (int key = 0; key < 13; ++key) {
            keys.parts.push_back(box({-0.186f + 0.031f * static_cast<float>(key), -0.494f,
                                      0.343f - 0.029f * static_cast<float>(row)},
                                     {0.0132f, 0.004f, 0.0125f}, 0.003f,
                                     colour(key == 12 ? 0xE07A4F : 0xFFFFFF)));
        }
    }
    things.push_back(std::move(keys));
    things.push_back({.parts = {ball({0.30f, -0.497f, 0.31f}, {0.033f, 0.018f, 0.055f}, colour(0x44484F))},
                      .shine = 0.3f});
    // The lines of writing stand 1.5 mm out of the sheet, so a ray from above meets them first and
    // takes their colour.
    Thing paper;
    paper.parts = {box({-0.42f, -0.505f, 0.36f}, {0.105f, 0.006f, 0.148f}, 0.002f, colour(0xFDFBF5), 0.2f),
                   box({-0.42f, -0.5005f, 0.44f}, {0.075f, 0.003f, 0.006f}, 0.001f, colour(0x2B7FB8), 0.2f),
                   box({-0.425f, -0.5005f, 0.40f}, {0.075f, 0.003f, 0.003f}, 0.001f, colour(0x6B7686), 0.2f),
                   box({-0.43f, -0.5005f, 0.37f}, {0.075f, 0.003f, 0.003f}, 0.001f, colour(0x6B7686), 0.2f),
                   box({-0.435f, -0.5005f, 0.34f}, {0.075f, 0.003f, 0.003f}, 0.001f, colour(0x6B7686), 0.2f),
                   rod({-0.27f, -0.498f, 0.30f}, {-0.24f, -0.498f, 0.44f}, 0.006f, colour(0xD2493A))};
    things.push_back(std::move(paper));
    things.push_back({.parts = {cone({0.50f, -0.46f, 0.42f}, 0.036f, 0.042f, 0.05f, colour(0x2F6C73)),
                                cone({0.50f, -0.413f, 0.42f}, 0.037f, 0.037f, 0.003f, colour(0x3B2417))},
                      .shine = 0.4f});
}

}  // namespace

std::vector<Thing> furnish(bool eyesClosed) {
    std::vector<Thing> things;
    // Only the person in front gets eyesClosed; everything else is the same in both rooms.
    people(things, eyesClosed);
    const float floor = kLow.y;
    // The chair of the person in front
    things.push_back(
        {.parts = {box({kPeople[0].x + 0.02f, -0.36f, kPeople[0].z + 0.22f}, {0.24f, 0.30f, 0.035f}, 0.035f,
                       colour(0x3C4654), 0.12f),
                   box({kPeople[0].x, floor + 0.43f, kPeople[0].z + 0.02f}, {0.25f, 0.05f, 0.24f}, 0.04f,
                       colour(0x3C4654), 0.12f),
                   rod({kPeople[0].x, floor + 0.08f, kPeople[0].z + 0.02f},
                       {kPeople[0].x, floor + 0.4f, kPeople[0].z + 0.02f}, 0.03f, colour(0x888C92))}});
    sofa(things, {1.07f, floor, 3.50f}, 0, 0.90f, colour(0x6D8F9C));
    sofa(things, {-1.09f, floor, -1.22f}, 3.65f, 0.42f, colour(0xC97B5A));
    Thing cushions;
    cushions.parts = {
        box({0.42f, floor + 0.66f, 3.62f}, {0.19f, 0.17f, 0.07f}, 0.07f, colour(0xE9B44C), 0.25f),
        box({1.74f, floor + 0.64f, 3.60f}, {0.17f, 0.16f, 0.07f}, 0.07f, colour(0xD9694A), -0.2f)};
    things.push_back(std::move(cushions));
    // A low table with books and a bowl
    things.push_back(
        {.parts = {cone({0.78f, floor + 0.36f, 2.55f}, 0.36f, 0.36f, 0.014f, colour(0xB98552)),
                   rod({0.58f, floor, 2.42f}, {0.66f, floor + 0.35f, 2.47f}, 0.014f, colour(0x7A5235)),
                   rod({0.98f, floor, 2.42f}, {0.90f, floor + 0.35f, 2.47f}, 0.014f, colour(0x7A5235)),
                   rod({0.78f, floor, 2.80f}, {0.78f, floor + 0.35f, 2.70f}, 0.014f, colour(0x7A5235))},
         .shine = 0.2f});
    things.push_back(
        {.parts = {
             box({0.68f, floor + 0.39f, 2.52f}, {0.12f, 0.014f, 0.09f}, 0.003f, colour(0x2E5E73), 0.3f),
             box({0.69f, floor + 0.418f, 2.52f}, {0.105f, 0.012f, 0.08f}, 0.003f, colour(0xEDE3D0), 0.1f),
             ball({0.95f, floor + 0.42f, 2.62f}, {0.045f, 0.045f, 0.045f}, colour(0xD9522F)),
             ball({1.02f, floor + 0.42f, 2.56f}, {0.045f, 0.045f, 0.045f}, colour(0xE8A33D)),
             ball({0.97f, floor + 0.415f, 2.52f}, {0.042f, 0.042f, 0.042f}, colour(0x8DB255))}});
    plant(things, {2.22f, floor, 3.62f}, 0.85f, 22, 0xF0EBE1);
    plant(things, {-2.28f, floor, 3.70f}, 0.65f, 18, 0xC8704F);
    plant(things, {2.20f, floor, -0.10f}, 0.75f, 20, 0x3F6B73);
    plant(things, {-2.25f, floor, -1.85f}, 0.9f, 22, 0xE9B44C);
    lamp(things, {0.95f, 0.82f, 2.55f});
    lamp(things, {-1.30f, 0.80f, -1.00f});
    curtain(things, {0.20f, 1.12f, 4.02f}, {1, 0, 0}, 0.24f, 1.45f, 0xF3E3CC);
    curtain(things, {1.70f, 1.12f, 4.02f}, {1, 0, 0}, 0.24f, 1.45f, 0xF3E3CC);
    curtain(things, {2.52f, 1.16f, 0.25f}, {0, 0, 1}, 0.32f, 2.3f, 0xF3E3CC);
    curtain(things, {2.52f, 1.16f, 2.75f}, {0, 0, 1}, 0.32f, 2.3f, 0xF3E3CC);
    things.push_back(
        {.parts = {rod({0.10f, 1.14f, 4.00f}, {2.04f, 1.14f, 4.00f}, 0.013f, colour(0x7A5235)),
                   rod({2.50f, 1.18f, 0.15f}, {2.50f, 1.18f, 3.15f}, 0.013f, colour(0x7A5235))}});
    // A sideboard with a record player behind the camera
    things.push_back(
        {.parts = {box({1.10f, floor + 0.42f, -1.95f}, {0.75f, 0.28f, 0.22f}, 0.015f, colour(0xB98552)),
                   box({0.73f, floor + 0.42f, -1.735f}, {0.34f, 0.24f, 0.01f}, 0.004f, colour(0xE9DCC6)),
                   box({1.47f, floor + 0.42f, -1.735f}, {0.34f, 0.24f, 0.01f}, 0.004f, colour(0xE9DCC6)),
                   rod({0.45f, floor, -1.85f}, {0.50f, floor + 0.15f, -1.85f}, 0.016f, colour(0x7A5235)),
                   rod({1.75f, floor, -1.85f}, {1.70f, floor + 0.15f, -1.85f}, 0.016f, colour(0x7A5235))}});
    // The sideboard's top is at floor + 0.70. The tall cone, 0.12 to either side of 0.82, stands
    // right on it, and the record and its label lie one upon the other, each a few millimetres
    // higher so that it shows.
    things.push_back(
        {.parts = {box({0.85f, floor + 0.74f, -1.93f}, {0.20f, 0.035f, 0.16f}, 0.01f, colour(0x3A3A40)),
                   cone({0.82f, floor + 0.782f, -1.93f}, 0.135f, 0.135f, 0.005f, colour(0x15151A)),
                   cone({0.82f, floor + 0.789f, -1.93f}, 0.045f, 0.045f, 0.004f, colour(0xD9694A)),
                   cone({1.45f, floor + 0.82f, -1.93f}, 0.05f, 0.07f, 0.12f, colour(0x4E7F82)),
                   ball({1.43f, floor + 1.05f, -1.93f}, {0.08f, 0.09f, 0.08f}, colour(0xE58F9B)),
                   ball({1.52f, floor + 1.10f, -1.90f}, {0.06f, 0.07f, 0.06f}, colour(0xF0C1C6))},
         .shine = 0.25f});
    desk(things);
    // Has to come last: centre and reach are computed from the parts, and until then the reach is
    // 0 and rays would pass the things by.
    for (Thing& thing : things)
        thing.finish();
    return things;
}
