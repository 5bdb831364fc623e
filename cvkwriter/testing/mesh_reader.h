// Reads the record of a mesh and refines it split by split, knowing nothing but the record. Of the attributes it reads
// positions, material groups with their texture coordinates, and smoothing groups.
#pragma once

#include <array>
#include <set>
#include <stdexcept>

#include "cvkwriter/mesh/vectors.h"
#include "cvkwriter/testing/number_reader.h"
#include "cvkwriter/testing/record_reader.h"

namespace kvo {

class MeshReader {
  public:
    std::vector<Vec3> positions;
    std::vector<std::array<int, 3>> triangles;
    std::vector<int> groupOfFace;  // when there are material groups, as the next
    std::vector<Vec2> texCoords;   // three for each triangle
    std::vector<uint32_t> smoothing;
    int baseFaces = 0, splits = 0, chunks = 0;

    explicit MeshReader(const ReadRecord& record) : record_(record.Open()) {
        NextChunk();
        ReadHeader();
        for (; splits < splitCount_; ++splits) {
            if (splits % splitsInChunk_ == 0) NextChunk();
            ReadSplit();
        }
        NextChunk();
        if (int(vertexCorner_.size()) != fullVertices_ || faceCount() != fullFaces_) throw std::runtime_error("counts");
        for (int f = 0; f < faceCount(); ++f) triangles.push_back({v_[f * 3], v_[f * 3 + 1], v_[f * 3 + 2]});
    }

  private:
    // Corner c is corner c % 3 of face c / 3; o_ holds the corner across the edge opposite it.
    static int Next(int c) { return c % 3 == 2 ? c - 2 : c + 1; }
    static int Prev(int c) { return c % 3 == 0 ? c + 2 : c - 1; }
    int Swing(int c) const { return o_[Prev(c)]; }
    int Swing(int c, int steps) const {
        while (steps-- > 0) c = Swing(c);
        return c;
    }
    int faceCount() const { return int(v_.size() / 3); }

    int Fan(int vertex) const {
        int count = 0;
        if (const int first = vertexCorner_[vertex]; first >= 0)
            for (int c = first; c != first || count == 0; c = Swing(c)) ++count;
        return count;
    }
    // The corner of the vertex's fan whose face has the highest number.
    int Reference(int vertex) const {
        int best = vertexCorner_[vertex];
        int c = best;
        for (int i = Fan(vertex); i > 0; --i, c = Swing(c))
            if (c / 3 > best / 3) best = c;
        return best;
    }
    int AddFace(int a, int b, int c) {
        v_.insert(v_.end(), {a, b, c});
        o_.resize(v_.size(), -1);
        return int(v_.size()) - 3;
    }

    // Numbers that tell of a split
    bool Flag(SymbolReader& reader) { return raw_ ? chunk_.GetBit() : reader.Next(chunk_); }
    int Count(SymbolReader& reader) { return raw_ ? int(chunk_.GetBits(32)) : reader.Next(chunk_); }
    int Place(SymbolReader& reader, int bound) {
        return raw_ ? GetBounded(chunk_, 0, bound) : reader.Next(chunk_, bound);
    }

    void NextChunk() {
        ++chunks;
        const size_t bits = record_->GetVarUInt();
        std::vector<uint8_t> bytes(bits / 8 + 1);
        record_->GetInto(bytes.data(), 0, bits);
        chunk_.Reset(BitStream::kWrite);
        chunk_.PutFrom(bytes.data(), 0, bits);
        chunk_.Reset(BitStream::kRead);
    }

    void ReadHeader() {
        chunk_.GetVarUInt();
        const uint32_t flags = chunk_.GetVarUInt();
        if (flags != 2 && flags != 6) throw std::runtime_error("flags");
        raw_ = flags == 6;
        std::vector<std::pair<std::string, int>> plugs;
        for (int i = int(chunk_.GetVarUInt()); i > 0; --i) {
            plugs.push_back({ReadString(chunk_, false), 0});
            if (!chunk_.GetBit()) continue;
            plugs.back().second = int(chunk_.GetVarUInt()) - 8;
            for (int k = 0; k < 5; ++k) chunk_.GetVarUInt();
        }
        fullVertices_ = int(chunk_.GetVarUInt()), fullFaces_ = int(chunk_.GetVarUInt());
        const int vertices = int(chunk_.GetVarUInt());
        baseFaces = int(chunk_.GetVarUInt());
        splitCount_ = int(chunk_.GetVarUInt());
        chunk_.GetVarUInt();
        splitsInChunk_ = int(chunk_.GetVarUInt());
        if (!raw_)
            for (SymbolReader* reader : {&manifold_, &split_, &flips_, &newFaces_, &others_, &bare_, &manifoldIndex_,
                                         &splitIndex_, &spot_, &posiFaces_, &flipIndex_})
                reader->ReadHeader(chunk_);
        for (const auto& [name, header] : plugs) {
            if (name == "no_compr::c") continue;
            if (name == "c") {
                for (float* value : {&min_.x, &min_.y, &min_.z, &max_.x, &max_.y, &max_.z}) *value = chunk_.GetFloat();
                for (int& bits : bits_) bits = int(chunk_.GetBits(5));
                for (auto* readers : {&steps_, &alone_})
                    for (RangeTreeReader& reader : *readers) reader.ReadHeader(chunk_);
            } else if (name == "T" || name == "no_compr::T") {
                ReadGroups();
            } else if (name == "aN") {
                normalKind_ = int(chunk_.GetBits(4));
                chunk_.GetFloat();
                if (normalKind_ == 0) chunk_.GetFloat();
                if (normalKind_ == 1) smoothingCoder_.ReadHeader(chunk_);
                if (normalKind_ > 1) throw std::runtime_error("explicit normals");
            } else if (name == "m") {
                ReadMaterial();
            } else if (header == -6) {
                chunk_.GetVarUInt();
            } else if (header == -8) {
                chunk_.Skip(chunk_.GetVarUInt());
            } else {
                throw std::runtime_error("unknown plug " + name);
            }
        }

        for (int f = 0; f < baseFaces; ++f) {
            const int a = GetBounded(chunk_, 0, vertices), b = GetBounded(chunk_, 0, vertices);
            AddFace(a, b, GetBounded(chunk_, 0, vertices));
        }
        vertexCorner_.assign(vertices, -1);
        for (int f = 0; f < baseFaces; ++f) {
            for (const int k : {1, 2, 0}) {
                const int corner = f * 3 + k, across = GetBounded(chunk_, 0, baseFaces) * 3;
                for (int j = across; j < across + 3; ++j)
                    if (v_[Next(j)] == v_[Prev(corner)]) o_[corner] = j;
                if (o_[corner] < 0) throw std::runtime_error("neighbours");
                vertexCorner_[v_[Next(corner)]] = corner;
            }
        }
        for (int i = 0; i < vertices; ++i) ReadVertex(-1);
        for (int f = 0; f < baseFaces; ++f) {
            ReadGroup(f);
            ReadSmoothing();
        }
    }

    void ReadMaterial() {
        const uint32_t flags = chunk_.GetBits(7);
        for (int i = 0; i < 4; ++i)
            if (flags >> i & 1) chunk_.GetBits(flags & 0x20 ? 32 : 24);
        if (flags & 0x10) chunk_.GetBits(7);
    }

    struct Group {
        bool textured = false;
        Vec2 min, max;
        int bits[2] = {};
        RangeTreeReader coders[2];
        std::vector<Vec2> places;
    };
    void ReadGroups() {
        groups_.resize(chunk_.GetVarUInt());
        for (Group& group : groups_) {
            if (chunk_.GetBit()) ReadMaterial();
            group.textured = chunk_.GetBit();
            if (!group.textured) continue;
            chunk_.GetVarUInt();
            if (raw_) continue;
            for (float* value : {&group.min.u, &group.min.v, &group.max.u, &group.max.v}) *value = chunk_.GetFloat();
            for (int& bits : group.bits) bits = int(chunk_.GetBits(5));
            for (RangeTreeReader& coder : group.coders) coder.ReadHeader(chunk_);
            for (int unused = 0; unused < 2; ++unused) RangeTreeReader().ReadHeader(chunk_);
        }
    }
    void ReadCorner(int corner) {
        texCoords.resize(v_.size());
        Group& group = groups_[groupOfFace[corner / 3]];
        if (!group.textured) return;
        const size_t place = GetBounded(chunk_, 0, int(group.places.size()) + 1);
        if (place == group.places.size()) {
            const auto read = [&](int i, float min, float max) {
                if (raw_) return chunk_.GetFloat();
                return min + group.coders[i].Next(chunk_) * (max - min) / std::max((1 << group.bits[i]) - 1, 1);
            };
            const float u = read(0, group.min.u, group.max.u);
            group.places.push_back({u, read(1, group.min.v, group.max.v)});
        }
        texCoords[corner] = group.places[place];
    }
    void ReadGroup(int face) {
        if (groups_.empty()) return;
        groupOfFace.push_back(GetBounded(chunk_, 0, int(groups_.size())));
        for (int k = 0; k < 3; ++k) ReadCorner(face * 3 + k);
    }
    void ReadSmoothing() {
        if (normalKind_ != 1) return;
        const int known = raw_ ? int(chunk_.GetVarUInt()) - 1 : smoothingCoder_.Next(chunk_);
        if (known < 0) smoothingWords_.push_back(chunk_.GetBits(32));
        smoothing.push_back(known < 0 ? smoothingWords_.back() : smoothingWords_.at(known));
    }

    // Vertices come in the order of their numbers, but for those of a split.
    void ReadVertex(int parent, int vertex = -1) {
        if (vertex < 0) vertex = int(places_.size());
        if (vertex >= int(places_.size())) places_.resize(vertex + 1), positions.resize(vertex + 1);
        const float min[] = {min_.x, min_.y, min_.z}, max[] = {max_.x, max_.y, max_.z};
        float* position[] = {&positions[vertex].x, &positions[vertex].y, &positions[vertex].z};
        for (int i = 0; i < 3; ++i) {
            if (raw_) {
                *position[i] = chunk_.GetFloat();
                continue;
            }
            places_[vertex][i] = parent < 0 ? alone_[i].Next(chunk_) : places_[parent][i] + steps_[i].Next(chunk_);
            *position[i] = min[i] + places_[vertex][i] * (max[i] - min[i]) / ((1 << bits_[i]) - 1);
        }
    }

    void ReadSplit() {
        const bool manifold = Flag(manifold_);
        const int flips = Count(flips_), oldFaces = faceCount();
        moved_.clear(), flipped_.clear();
        const int oldVertices = int(vertexCorner_.size());
        const auto [parent, bare] = manifold ? ReadManifold(oldVertices) : ReadGeneral(oldVertices);
        const int vertex = int(vertexCorner_.size()) - 1;

        int corner = Reference(vertex), places = Fan(vertex);
        for (int i = 0; i < flips; ++i) {
            const int steps = Place(flipIndex_, places);
            corner = Swing(corner, steps);
            Flip(Next(corner));
            places += 2 - steps;
        }

        bool alone = parent >= oldVertices;
        for (int v = oldVertices; v < oldVertices + bare; ++v) {
            ReadVertex(alone ? -1 : parent, v);
            if (v == parent) alone = false;
        }
        ReadVertex(parent, vertex);

        // The coordinates are those from before the flips, which take them along.
        for (int face = oldFaces; face < faceCount(); ++face) ReadGroup(face);
        if (!groups_.empty()) {
            for (const int moved : moved_) ReadCorner(moved);
            for (const auto& [left, right] : flipped_) {
                texCoords[Prev(left)] = texCoords[right];
                texCoords[Prev(right)] = texCoords[left];
            }
        }
        for (int face = oldFaces; face < faceCount(); ++face) ReadSmoothing();
    }

    void Reassign(int from, int to, int vertex) {
        int c = from;
        do {
            v_[Next(c)] = vertex;
            moved_.push_back(Next(c));
            c = Swing(c);
        } while (c != to);
    }

    std::pair<int, int> ReadManifold(int oldVertices) {
        const int parent = GetBounded(chunk_, 0, oldVertices), vertex = oldVertices, fan = Fan(parent);
        const int s = Prev(Swing(Reference(parent), Place(spot_, fan)));
        const int a = o_[s], b = Prev(Swing(a, Place(manifoldIndex_, fan - 1))), d = o_[b];
        const int second = AddFace(parent, vertex, v_[Prev(d)]), first = AddFace(parent, v_[Next(s)], vertex);
        vertexCorner_.push_back(first + 1);
        const auto join = [&](int x, int y) { o_[x] = y, o_[y] = x; };
        join(first, a), join(first + 2, s), join(first + 1, second + 2), join(second, b), join(second + 1, d);
        Reassign(a, second, vertex);
        vertexCorner_[parent] = first + 2;
        vertexCorner_[v_[first + 1]] = first;
        return {parent, 0};
    }

    std::pair<int, int> ReadGeneral(int oldVertices) {
        std::set<int> ring;
        const int others = Count(others_), bare = Count(bare_);
        const bool cut = Flag(split_);
        for (int i = 0, least = 0; i < others; ++i, ++least) {
            least += GetBounded(chunk_, 0, oldVertices - least);
            ring.insert(least);
        }
        vertexCorner_.resize(oldVertices + bare + 1, -1);
        const int parent = GetBounded(chunk_, 0, oldVertices + bare), vertex = oldVertices + bare;
        int c = vertexCorner_[parent];
        for (int i = Fan(parent); i > 0; --i, c = Swing(c)) ring.insert({v_[c], v_[Prev(c)]});
        for (int i = oldVertices; i < vertex; ++i)
            if (i != parent) ring.insert(i);

        if (cut) {
            const int fan = Fan(parent);
            const int staying = Swing(Reference(parent), Place(spot_, fan));
            const int steps = Place(splitIndex_, fan), moving = Swing(staying, steps);
            const int start = steps ? Swing(staying) : moving;
            if (steps) std::swap(o_[Prev(staying)], o_[Prev(moving)]);
            Reassign(start, start, vertex);
            vertexCorner_[parent] = steps ? staying : -1;
            vertexCorner_[vertex] = moving;
        }

        const int faces = Count(newFaces_), posi = Place(posiFaces_, faces + 1);
        for (int i = 0; i < faces; ++i) {
            const int other = *std::next(ring.begin(), GetBounded(chunk_, 0, int(ring.size())));
            const int face = i < posi ? AddFace(parent, vertex, other) : AddFace(parent, other, vertex);
            for (int k = 0; k < 3; ++k) {
                const int corner = Prev(face + k), x = v_[face + k], fan = Fan(x);
                if (fan) {
                    const int before = Swing(Reference(x), Place(spot_, fan));
                    o_[Prev(corner)] = o_[Prev(before)];
                    o_[Prev(before)] = corner;
                } else {
                    o_[Prev(corner)] = corner;
                }
                vertexCorner_[x] = corner;
            }
        }
        return {parent, bare};
    }

    int LeadingTo(int corner) const {
        int before = corner;
        while (Swing(before) != corner) before = Swing(before);
        return Prev(before);
    }
    void Flip(int left) {
        const int right = o_[left], newLeft = Next(left), newRight = Next(right);
        flipped_.push_back({left, right});
        const int toRight = LeadingTo(newRight), toLeft = LeadingTo(newLeft);
        const int beyondRight = o_[newRight], beyondLeft = o_[newLeft];
        o_[toRight] = left, o_[toLeft] = right, o_[left] = beyondRight, o_[right] = beyondLeft;
        o_[newLeft] = newRight, o_[newRight] = newLeft;
        v_[Prev(left)] = v_[right], v_[Prev(right)] = v_[left];
        for (const int c : {left, right, newLeft, newRight}) vertexCorner_[v_[c]] = Prev(c);
    }

    std::unique_ptr<MemBitStream> record_;
    MemBitStream chunk_;
    bool raw_ = false;  // uncompressed
    int fullVertices_ = 0, fullFaces_ = 0, splitCount_ = 0, splitsInChunk_ = 0;
    SymbolReader manifold_{0, 2}, split_{0, 2}, flips_{0}, newFaces_{0}, others_{0}, bare_{0}, manifoldIndex_{0},
        splitIndex_{0}, spot_{0, {}, false}, posiFaces_{0}, flipIndex_{0};
    Vec3 min_, max_;
    int bits_[3] = {};
    std::array<RangeTreeReader, 3> steps_, alone_;
    std::vector<std::array<int, 3>> places_;
    std::vector<Group> groups_;
    int normalKind_ = 0;
    SymbolReader smoothingCoder_{-1};
    std::vector<uint32_t> smoothingWords_;
    std::vector<int> moved_;                    // corners that got the new vertex of a split
    std::vector<std::pair<int, int>> flipped_;  // corners at both sides of each edge that it flips
    std::vector<int> v_, o_, vertexCorner_;     // some corner of each vertex's fan, or -1
};

}  // namespace kvo
