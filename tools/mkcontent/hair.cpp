#include "tools/mkcontent/hair.h"

#include "tools/mkcontent/dice.h"
#include "tools/mkcontent/png_file.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr size_t kStations = 5, kNumbers = 4;  // of a guide; of a station: x, y, z, height above the skull

// Places in the hair: `across` counts the guides, from the left temple round the back to the right one; `along` runs
// from 0 at the parting to 1 at the ends.
class Combing {
    using Row = std::vector<BodyMesh::Corner>;

  public:
    Combing(const BodyTable& table, const BodyField& head, bool fine = false) : body(table), field(head), isFine(fine) {
        const std::vector<double>& guides = body.List("guides");
        for (size_t i = 0; i < curves.size(); ++i) {
            std::vector<double> numbers, values;
            for (size_t at = i; at < guides.size(); at += curves.size()) {
                numbers.push_back(double(numbers.size()));
                values.push_back(guides[at]);
            }
            curves[i] = Curve(numbers, values);
        }
        last = curves[0].Last();
    }

    BodyMesh Run() {
        AddSheet(false);
        if (hangs) AddSheet(true);
        const int locks = isFine ? body.Int("locks") * 3 / 5 : body.Int("locks");
        for (int i = 0; i < locks; ++i) AddLock(last * (i + dice(0, 1)) / locks);
        return std::move(mesh);
    }

    BodyMesh Lining() {
        if (!hangs) AddSheet(true);
        return std::move(mesh);
    }

  private:
    Vec PlaceAt(double across, double along, double above) const {
        constexpr Vec kMiddle = {0, 174, 0.5};  // where the skull is widest
        std::array<double, kNumbers> n;
        for (size_t i = 0; i < kNumbers; ++i) {
            std::vector<double> values;
            for (size_t station = 0; station < kStations; ++station)
                values.push_back(curves[station * kNumbers + i](std::clamp(across, 0.0, last)));
            n[i] = Curve({0, 0.25, 0.5, 0.75, 1}, values)(along);
        }
        const double below = std::max(kMiddle.y - n[1], 0.0);
        const Vec way = Normalized(Vec{std::abs(n[0]), n[1] + below, n[2]} - kMiddle);  // the field is the left half
        const Vec skull = field.Cast(kMiddle - Vec{0, hangs ? 0 : below, 0}, way);
        const double height = std::max(n[3] + room / 4, room > 0 ? room * Smooth(175, 181, n[1]) - below : n[3]);
        Vec place = skull + way * (height + above) - Vec{0, hangs ? below : 0, 0};
        place.x = std::copysign(place.x, n[0]);
        return place;
    }

    void AddSheet(bool isInside) {
        constexpr int kAcross = 56;
        constexpr double kThickness = 0.3;
        const int rows = isFine ? 20 : 14;
        const double end = hangs ? 0.97 : 0.95;  // the locks reach a little further
        Row before;
        for (int j = 0; j <= rows; ++j) {
            Row row;
            for (int i = 0; i <= kAcross; ++i) {
                const bool isRim = i == 0 || i == kAcross || j == rows;
                const double u = double(i) / kAcross, v = double(j) / rows;
                row.push_back(mesh.AddCorner(PlaceAt(last * u, end * v, isInside && !isRim ? -kThickness : 0),
                                             {std::abs(2 * u - 1), 1 - v}));
            }
            if (j > 0) mesh.AddStrip(isInside ? before : row, isInside ? row : before, part, material);
            before = row;
        }
    }

    // A low ridge that rises from the sheet and runs out into a tip.
    void AddLock(double across) {
        const double length = body["locks.length"] * dice(0.75, 1);
        const double end = std::min(dice(length, 1 + length / 2), hangs ? dice(0.93, 0.97) : dice(0.95, 0.995)),
                     start = std::max(end - length, 0.0);
        const double width = body["locks.width"] * dice(0.6, 1.3) * (isFine ? 1.3 : 1),
                     ridge = body["locks.ridge"] * dice(0.5, 1.2);
        const double drift = dice(-1.5, 1.5) * width, flick = body["locks.flick"] * dice(0, 1), left = dice(0, 0.9);
        const int steps = (3 + int(10 * length)) * (isFine ? 2 : 1);
        Row before;
        for (int step = 0; step <= steps; ++step) {
            const double t = double(step) / steps, along = Mix(start, end, t);
            const double full = std::min(std::sqrt(std::sin(kPi * Mix(0.03, 1.0, t))), 3 * (1 - t));
            const double middle = std::clamp(across + drift * t * t, width * full, last - width * full);
            Row row;
            for (int side : {-1, 0, 1}) {
                const double above = (side ? 0.02 : 0.02 + ridge * full) + flick * t * t * Smooth(1, 0.8, along);
                row.push_back(mesh.AddCorner(PlaceAt(middle + side * width * full, along, above),
                                             {left + 0.04 * (side + 1), 1 - std::min(along, 1.0)}));
            }
            if (step > 0) mesh.AddStrip(row, before, part, material);
            before = row;
        }
    }

    BodyMesh mesh;
    const int part = mesh.PartNumber("hair"), material = mesh.MaterialNumber("hair");
    const BodyTable& body;
    const BodyField& field;
    const bool isFine;
    const bool hangs = body["hair.hangs"] != 0;  // or it clings to the head below its widest place, too
    const double room = body["hair.room"];
    std::array<Curve, kStations * kNumbers> curves;
    double last = 0;
    Dice dice;
};

}  // namespace

BodyMesh CombFineHair(const BodyTable& body, const BodyField& head) {
    BodyMesh hair = Combing(body, head, true).Run();
    hair.Add(Combing(body, head, true).Lining());
    return hair;
}

BodyMesh CombHair(const BodyTable& body, const BodyField& head) {
    return Combing(body, head).Run();
}

BodyMesh LineHair(const BodyTable& body, const BodyField& head) {
    return Combing(body, head).Lining();
}

double HairlineAt(const BodyTable& body, const Vec& p) {
    const std::vector<double>& line = body.List("hairline");
    const auto at = [&](double angle) {
        angle = std::min(std::abs(angle), 360 - std::abs(angle));
        size_t i = 0;
        while (i + 4 < line.size() && line[i + 2] < angle) i += 2;
        const double share = std::clamp((angle - line[i]) / (line[i + 2] - line[i]), 0.0, 1.0);
        return Mix(line[i + 1], line[i + 3], share);
    };
    const double angle = Degrees(std::atan2(p.x, p.z - body["head.zc"]));
    double sum = 0;
    for (int step = -2; step <= 2; ++step) sum += at(angle + 2.5 * step);
    return sum / 5;
}

// Strands of several widths, each with a tone of its own, and darker at the root.
void SaveHairTexture(const std::string& path) {
    constexpr int kWidth = 512, kHeight = 128;
    SavePng(path, kWidth, kHeight, [](int x, int y) {
        const double along = double(y) / kHeight;
        const double strands = 0.08 * Mottle({x / 30.0, along, 0}) + 0.11 * Mottle({x / 7.0, 3 * along, 5}) +
                               0.14 * Mottle({x / 2.0, 5 * along, 9});
        return Vec{1, 1, 1} * ((0.8 + strands) * Mix(0.72, 1.0, Smooth(0, 0.25, along)));
    });
}
