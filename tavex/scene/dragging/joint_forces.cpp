#include "tavex/scene/dragging/joint_forces.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

constexpr double kTautness = 4;  // of a stretched limb; more than 1, as its joints turn each other's levers
constexpr int kRounds = 8;       // until the forces and what they stretch agree
constexpr double kLittle = 0.01;
constexpr int kMostSteps = 12;
constexpr double kCloseEnough = 1e-3;  // of the longest way

double Dot(const Forces& a, const Forces& b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// What the forces leave of the ways.
Forces Missing(const std::vector<JointSpring>& joints, const ForceGoals& goals, const Forces& forces) {
    Forces missing = goals.ways;
    for (size_t i = 0; i < goals.count; ++i) missing[i] -= Dot(goals.slack[i], forces);
    for (const JointSpring& joint : joints) {
        const double turn = joint.TurnUnder(forces);
        for (size_t i = 0; i < goals.count; ++i) missing[i] -= joint.effect[i] * turn;
    }
    return missing;
}

// By Cholesky, in place.
Forces Solve(std::array<Forces, kMostForces>& rows, Forces right, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        for (size_t k = 0; k <= i; ++k) {
            double sum = rows[i][k];
            for (size_t m = 0; m < k; ++m) sum -= rows[i][m] * rows[k][m];
            rows[i][k] = i == k ? std::sqrt(std::max(sum, std::numeric_limits<double>::min())) : sum / rows[k][k];
        }
        for (size_t m = 0; m < i; ++m) right[i] -= rows[i][m] * right[m];
        right[i] /= rows[i][i];
    }
    for (size_t i = count; i-- > 0;) {
        for (size_t m = i + 1; m < count; ++m) right[i] -= rows[m][i] * right[m];
        right[i] /= rows[i][i];
    }
    return right;
}

// Newton's method: every joint answers evenly until it meets a limit.
void Improve(const std::vector<JointSpring>& joints, const ForceGoals& goals, double closeEnough, Forces& forces) {
    for (int step = 0; step < kMostSteps; ++step) {
        Forces missing = Missing(joints, goals, forces);
        const size_t firstPush = goals.count - goals.pushes;
        const auto rests = [&](size_t i) { return i >= firstPush && forces[i] <= 0 && missing[i] <= 0; };
        std::array<Forces, kMostForces> rows = goals.slack;
        for (const JointSpring& joint : joints) {
            const double ease = joint.EaseUnder(forces);
            for (size_t i = 0; i < goals.count; ++i)
                for (size_t k = 0; k <= i; ++k) rows[i][k] += ease * joint.effect[i] * joint.effect[k];
        }
        for (size_t i = 0; i < goals.count; ++i) {
            if (!rests(i)) continue;
            missing[i] = 0;
            for (size_t k = 0; k < goals.count; ++k) rows[std::max(i, k)][std::min(i, k)] = i == k;
        }
        if (std::ranges::all_of(missing, [&](double way) { return std::abs(way) < closeEnough; })) return;

        // Not farther than it gains.
        const Forces change = Solve(rows, missing, goals.count);
        const Forces before = forces;
        for (double share = 1; share > 1e-6; share /= 2) {
            Forces way = {};
            for (size_t i = 0; i < goals.count; ++i) {
                forces[i] = before[i] + share * change[i];
                if (i >= firstPush) forces[i] = std::max(forces[i], 0.0);
                way[i] = forces[i] - before[i];
            }
            if (Dot(Missing(joints, goals, forces), way) >= -0.5 * Dot(missing, way)) break;
        }
    }
}

// False when that changes little.
bool Brace(std::vector<JointSpring>& joints, const Forces& forces) {
    bool hasChanged = false;
    for (JointSpring& joint : joints) {
        const double firmness = 1 + joint.give * kTautness * std::max(0.0, Dot(forces, joint.lever));
        hasChanged |= std::abs(firmness - joint.firmness) > kLittle * joint.firmness;
        joint.firmness = firmness;
    }
    return hasChanged;
}

}  // namespace

double JointSpring::TurnUnder(const Forces& forces) const {
    const double free = value + (rest - value + give * Dot(forces, effect)) / firmness;
    const double limit = std::clamp(free, least, greatest);
    return limit - value + (give > 0 ? (free - limit) * giveBeyond / give : 0);
}

double JointSpring::EaseUnder(const Forces& forces) const {
    const double free = value + (rest - value + give * Dot(forces, effect)) / firmness;
    return (free >= least && free <= greatest ? give : giveBeyond) / firmness;
}

Forces ForcesFor(std::vector<JointSpring>& joints, const ForceGoals& goals) {
    const double longest = std::abs(std::ranges::max(goals.ways, {}, [](double way) { return std::abs(way); }));
    Forces forces = {};
    for (JointSpring& joint : joints) joint.firmness = 1;
    for (int round = 0;; ++round) {
        Improve(joints, goals, longest * kCloseEnough, forces);
        if (round == kRounds || !Brace(joints, forces)) return forces;
    }
}
