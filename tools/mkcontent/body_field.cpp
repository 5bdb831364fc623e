#include "tools/mkcontent/body_field.h"

namespace {

constexpr double kFloorBlend = 0.8;

double Union(double a, double b, double blend) {
    if (blend == 0) return std::min(a, b);
    const double h = std::max(blend - std::abs(a - b), 0.0) / blend;
    return std::min(a, b) - h * h * h * blend / 6;
}

double ConeDistance(const Cone& cone, const Vec& p) {
    const Vec axis = cone.to - cone.from, q = p - cone.from;
    const double length2 = Dot(axis, axis), difference = cone.fromRadius - cone.toRadius;
    const double slope2 = length2 - difference * difference, inverse = 1 / length2;
    const double y = Dot(q, axis), z = y - length2;
    const Vec across = q * length2 - axis * y;
    const double x2 = Dot(across, across), y2 = y * y * length2, z2 = z * z * length2;
    const double k = (difference < 0 ? -1 : difference > 0) * difference * difference * x2;
    if ((z < 0 ? -1 : z > 0) * slope2 * z2 > k) return std::sqrt(x2 + z2) * inverse - cone.toRadius;
    if ((y < 0 ? -1 : y > 0) * slope2 * y2 < k) return std::sqrt(x2 + y2) * inverse - cone.fromRadius;
    return (std::sqrt(x2 * slope2 * inverse) + y * difference) * inverse - cone.fromRadius;
}

double EllipsoidDistance(const Ellipsoid& form, const Turn& turn, const Vec& p) {
    const Vec q = turn.Undo(p - form.centre), scaled = Over(q, form.radii);
    const double k0 = Length(scaled), k1 = Length(Over(scaled, form.radii));
    return k1 > 0 ? k0 * (k0 - 1) / k1 : -std::min({form.radii.x, form.radii.y, form.radii.z});
}

constexpr double kCell = 2;

}  // namespace

double BodyField::Box::DistanceTo(const Vec& p) const {
    const Vec outside = {std::max({low.x - p.x, p.x - high.x, 0.0}), std::max({low.y - p.y, p.y - high.y, 0.0}),
                         std::max({low.z - p.z, p.z - high.z, 0.0})};
    return Length(outside);
}

BodyField::BodyField(const BodyTable& body) {
    const std::vector<double>& space = body.List("space");
    for (size_t axis = 0; axis < 3; ++axis) {
        cellsFrom[axis] = space.at(axis);
        cells[axis] = int((space.at(axis + 3) - space[axis]) / kCell);
    }
    for (const Form& form : body.forms) AddForm(form);
    FillCells();
    bumpCells.resize(size_t(cells[0] * cells[1] * cells[2]));
    for (const Bump& bump : body.bumps) AddBump(bump);
}

void BodyField::AddForm(const Form& form) {
    Placed placed;
    placed.group = MaskOf(form.group);
    placed.blend = form.blend;
    double middle = 0, nearest = 0;  // distance of the form from the middle plane
    if (const auto* loft = std::get_if<Loft>(&form.shape)) {
        std::vector<double> places;
        for (const auto& station : loft->stations) places.push_back(station.place);
        LoftCurves curves = {loft->axis, places.front(), places.back(), {}};
        std::vector<Curve> columns;
        for (size_t column = 0; column < 8; ++column) {
            std::vector<double> values;
            for (const auto& station : loft->stations) values.push_back(station.shape[column]);
            columns.emplace_back(places, values);
        }
        const int steps = std::max(int((curves.last - curves.first) * 16), 2);
        Box box = {{1e9, 1e9, 1e9}, {-1e9, -1e9, -1e9}};
        const size_t axis = size_t(loft->axis), uAxis = axis == 0 ? 2 : 0, vAxis = axis == 1 ? 2 : 1;
        for (int i = 0; i <= steps; ++i) {
            auto& sample = curves.samples.emplace_back();
            const double place = curves.first + (curves.last - curves.first) * i / steps;
            for (size_t column = 0; column < 8; ++column) sample[column] = columns[column](place);
            box.low[uAxis] = std::min(box.low[uAxis], sample[0] - sample[2]);
            box.high[uAxis] = std::max(box.high[uAxis], sample[0] + sample[3]);
            box.low[vAxis] = std::min(box.low[vAxis], sample[1] - sample[4]);
            box.high[vAxis] = std::max(box.high[vAxis], sample[1] + sample[5]);
        }
        box.low[axis] = curves.first;
        box.high[axis] = curves.last;
        placed.box = box;
        middle = loft->axis == 0 ? 1 : loft->stations.front().shape[0];
        placed.shape = std::move(curves);
    } else if (const auto* cone = std::get_if<Cone>(&form.shape)) {
        for (size_t i = 0; i < 3; ++i) {
            placed.box.low[i] = std::min(cone->from[i] - cone->fromRadius, cone->to[i] - cone->toRadius);
            placed.box.high[i] = std::max(cone->from[i] + cone->fromRadius, cone->to[i] + cone->toRadius);
        }
        middle = std::max(std::abs(cone->from.x), std::abs(cone->to.x));
        placed.shape = *cone;
    } else {
        const auto& ellipsoid = std::get<Ellipsoid>(form.shape);
        placed.turn = Turn(ellipsoid.degrees);
        for (size_t i = 0; i < 3; ++i) {
            const double reach = Length(Times(placed.turn.rows[i], ellipsoid.radii));
            placed.box.low[i] = ellipsoid.centre[i] - reach;
            placed.box.high[i] = ellipsoid.centre[i] + reach;
        }
        middle = std::abs(ellipsoid.centre.x);
        placed.shape = ellipsoid;
    }
    nearest = placed.box.low.x;

    std::vector<Placed>& list = form.isLate ? late : forms;
    list.push_back(placed);
    const bool joinsAcross = form.group == FormGroup::Body || form.group == FormGroup::Head;
    if (!joinsAcross || middle == 0 || nearest >= form.blend) return;
    placed.isMirrored = true;
    list.push_back(std::move(placed));
}

double BodyField::Distance(const Placed& form, const Vec& p) {
    if (const auto* cone = std::get_if<Cone>(&form.shape)) return ConeDistance(*cone, p);
    if (const auto* ellipsoid = std::get_if<Ellipsoid>(&form.shape)) return EllipsoidDistance(*ellipsoid, form.turn, p);

    const auto& loft = std::get<LoftCurves>(form.shape);
    const size_t axis = size_t(loft.axis), uAxis = axis == 0 ? 2 : 0, vAxis = axis == 1 ? 2 : 1;
    const int steps = int(loft.samples.size()) - 1;
    const double place = std::clamp((p[axis] - loft.first) / (loft.last - loft.first), 0.0, 1.0) * steps;
    const int row = std::min(int(place), steps - 1);
    const double part = place - row;
    std::array<double, 8> shape;
    for (size_t i = 0; i < 8; ++i)
        shape[i] = loft.samples[size_t(row)][i] * (1 - part) + loft.samples[size_t(row + 1)][i] * part;

    const double u = p[uAxis] - shape[0], v = p[vAxis] - shape[1];
    const double a = u > 0 ? shape[3] : shape[2], b = v > 0 ? shape[5] : shape[4], n = v > 0 ? shape[6] : shape[7];
    const double ua = std::abs(u / a), vb = std::abs(v / b);
    double distance = -std::min(a, b);
    if (ua + vb > 1e-6) {
        const double un = std::pow(ua, n - 1), vn = std::pow(vb, n - 1), sum = un * ua + vn * vb;
        const double r = std::pow(sum, 1 / n), slope = r / sum * std::hypot(un / a, vn / b);
        distance = (r - 1) / slope;
    }
    const double beyond = std::max(loft.first - p[axis], p[axis] - loft.last);
    if (beyond <= 0) return std::max(distance, beyond);
    return distance > 0 ? std::hypot(distance, beyond) : beyond;
}

void BodyField::FillCells() {
    constexpr double kNear = 6.5, kHalfDiagonal = kCell * 0.8661;
    formCells.resize(size_t(cells[0] * cells[1] * cells[2]));
    for (int z = 0; z < cells[2]; ++z) {
        for (int y = 0; y < cells[1]; ++y) {
            for (int x = 0; x < cells[0]; ++x) {
                const Vec middle = cellsFrom + Vec{x + 0.5, y + 0.5, z + 0.5} * kCell;
                for (size_t i = 0; i < forms.size(); ++i) {
                    const double distance = forms[i].box.DistanceTo(forms[i].isMirrored ? Mirrored(middle) : middle);
                    if (distance < kHalfDiagonal + kNear + forms[i].blend)
                        formCells[size_t((z * cells[1] + y) * cells[0] + x)].push_back(int(i));
                }
            }
        }
    }
}

double BodyField::Forms(const Vec& p, GroupMask ignored) const {
    constexpr double kFar = 20;
    double f = kFar;
    const int cell = CellAt(p);
    if (cell < 0) return f;
    for (int number : formCells[size_t(cell)]) {
        const Placed& form = forms[size_t(number)];
        if (form.group & ignored) continue;
        const Vec q = form.isMirrored ? Mirrored(p) : p;
        if (form.box.DistanceTo(q) > f + form.blend) continue;
        f = Union(f, Distance(form, q), form.blend);
    }
    return f;
}

// ---- Bumps ----

void BodyField::AddBump(Bump bump) {
    // The table gives places near the skin; on it, heights are true.
    const auto onForms = [this](Vec p) {
        for (int i = 0; i < 12; ++i) {
            constexpr double kStep = 1e-3;
            const double f = Forms(p, 0);
            const Vec slope = Vec{Forms(p + Vec{kStep, 0, 0}, 0) - f, Forms(p + Vec{0, kStep, 0}, 0) - f,
                                  Forms(p + Vec{0, 0, kStep}, 0) - f} /
                              kStep;
            const Vec move = slope * (-f / std::max(Dot(slope, slope), 0.05));
            p += move * std::min(1.0, 2 / std::max(Length(move), 1e-9));
        }
        return p;
    };
    PlacedBump placed;
    Vec low = {1e9, 1e9, 1e9}, high = -low;
    const auto reach = [&](const Vec& p, const Vec& radii) {
        for (size_t i = 0; i < 3; ++i) {
            low[i] = std::min(low[i], p[i] - radii[i]);
            high[i] = std::max(high[i], p[i] + radii[i]);
        }
    };
    double middle = 0;
    if (bump.line.empty()) {
        const double x = bump.spot.centre.x;
        bump.spot.centre = onForms(bump.spot.centre);
        if (x == 0) bump.spot.centre.x = 0;
        const double radius = std::max({bump.spot.radii.x, bump.spot.radii.y, bump.spot.radii.z});
        reach(bump.spot.centre, {radius, radius, radius});
        middle = std::abs(x);
    } else {
        const double radius = std::max(bump.startRadius, bump.endRadius);
        double length = 0;
        for (size_t i = 0; i < bump.line.size(); ++i) {
            Vec& p = bump.line[i];
            const double x = p.x;
            p = onForms(p);
            if (x == 0) p.x = 0;
            middle = std::max(middle, std::abs(x));
            reach(p, {radius, radius, radius});
            if (i) length += Length(p - bump.line[i - 1]);
            placed.lengths.push_back(length);
        }
    }
    placed.turn = Turn(bump.spot.degrees);
    placed.bump = std::move(bump);

    const auto add = [&] {
        const int number = int(bumps.size());
        bumps.push_back(placed);
        const Vec from = placed.isMirrored ? Vec{-high.x, low.y, low.z} : low;
        const Vec to = placed.isMirrored ? Vec{-low.x, high.y, high.z} : high;
        std::array<int, 3> first, last;
        for (size_t i = 0; i < 3; ++i) {
            first[i] = std::clamp(int(std::floor((from[i] - cellsFrom[i]) / kCell)), 0, cells[i] - 1);
            last[i] = std::clamp(int(std::floor((to[i] - cellsFrom[i]) / kCell)), 0, cells[i] - 1);
        }
        for (int z = first[2]; z <= last[2]; ++z)
            for (int y = first[1]; y <= last[1]; ++y)
                for (int x = first[0]; x <= last[0]; ++x)
                    bumpCells[size_t((z * cells[1] + y) * cells[0] + x)].push_back(number);
    };
    add();
    if (middle == 0 || low.x >= 0) return;
    placed.isMirrored = true;
    add();
}

double BodyField::Height(const PlacedBump& placed, const Vec& p) {
    const Bump& bump = placed.bump;
    double s = 0, strength = 1;
    if (bump.line.empty()) {
        s = Length(Over(placed.turn.Undo(p - bump.spot.centre), bump.spot.radii));
    } else {
        double nearest = 1e9, along = 0;
        for (size_t i = 0; i + 1 < bump.line.size(); ++i) {
            const Vec segment = bump.line[i + 1] - bump.line[i], q = p - bump.line[i];
            const double t = std::clamp(Dot(q, segment) / Dot(segment, segment), 0.0, 1.0);
            const double distance = Length(q - segment * t);
            if (distance >= nearest) continue;
            nearest = distance;
            along = (placed.lengths[i] + t * (placed.lengths[i + 1] - placed.lengths[i])) / placed.lengths.back();
        }
        s = nearest / (bump.startRadius + (bump.endRadius - bump.startRadius) * along);
        strength = 0.2 + 0.8 * Smooth(0, 0.35, std::min(along, 1 - along));
    }
    if (s >= 1) return 0;
    const double fall = 1 - s * s;
    return bump.height * strength * fall * fall * fall;
}

int BodyField::CellAt(const Vec& p) const {
    const int x = int((p.x - cellsFrom.x) / kCell), y = int((p.y - cellsFrom.y) / kCell),
              z = int((p.z - cellsFrom.z) / kCell);
    const bool isInside =
        p.x >= cellsFrom.x && p.y >= cellsFrom.y && p.z >= cellsFrom.z && x < cells[0] && y < cells[1] && z < cells[2];
    return isInside ? (z * cells[1] + y) * cells[0] + x : -1;
}

// ---- The whole ----

double BodyField::operator()(const Vec& p, GroupMask ignored) const {
    double f = Forms(p, ignored);
    if (const int cell = CellAt(p); cell >= 0)
        for (int number : bumpCells[size_t(cell)]) {
            const PlacedBump& bump = bumps[size_t(number)];
            f -= Height(bump, bump.isMirrored ? Mirrored(p) : p);
        }
    for (const Placed& form : late) f = Union(f, Distance(form, form.isMirrored ? Mirrored(p) : p), form.blend);
    return p.y < 2 ? -Union(-f, p.y, kFloorBlend) : f;
}

Vec BodyField::Gradient(const Vec& p, GroupMask ignored, double f) const {
    constexpr double kStep = 2e-3;
    return Vec{(*this)(p + Vec{kStep, 0, 0}, ignored) - f, (*this)(p + Vec{0, kStep, 0}, ignored) - f,
               (*this)(p + Vec{0, 0, kStep}, ignored) - f} /
           kStep;
}

Vec BodyField::Cast(const Vec& origin, const Vec& direction, GroupMask ignored) const {
    constexpr double kStep = 0.25;
    const Vec step = Normalized(direction);
    double inside = 0, outside = 0;
    while (outside < 60) {
        outside += kStep;
        if ((*this)(origin + step * outside, ignored) > 0) break;
        inside = outside;
    }
    for (int i = 0; i < 24; ++i) {
        const double middle = (inside + outside) / 2;
        ((*this)(origin + step * middle, ignored) > 0 ? outside : inside) = middle;
    }
    return origin + step * inside;
}

Vec BodyField::CastIn(const Vec& origin, const Vec& direction) const {
    const Vec step = Normalized(direction);
    double distance = 0;
    for (int i = 0; i < 200; ++i) {
        const double f = (*this)(origin + step * distance);
        if (f < 1e-5 || distance > 100) break;
        distance += f * 0.8;
    }
    return origin + step * distance;
}

Vec BodyField::OnSkin(Vec p, int steps, GroupMask ignored) const {
    for (int i = 0; i < steps; ++i) {
        const double f = (*this)(p, ignored);
        const Vec slope = Gradient(p, ignored, f);
        const Vec move = slope * (-f / std::max(Dot(slope, slope), 0.05));
        p += move * std::min(1.0, 1 / std::max(Length(move), 1e-9));
    }
    return p;
}
