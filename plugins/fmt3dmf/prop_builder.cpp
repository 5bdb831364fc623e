#include "plugins/fmt3dmf/prop_builder.h"

#include <algorithm>

#include "plugins/fmt3dmf/alerts.h"
#include "plugins/fmt3dmf/mf3d/object_types.h"
#include "plugins/fmt3dmf/results.h"
#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr size_t kDeepestGroup = 32;

// Surfaces that are not converted: the user is told.
constexpr MF3DType kPrimitives[] = {kMF3DObjBox,     kMF3DObjCone,      kMF3DObjCylinder,       kMF3DObjDisk,
                                    kMF3DObjEllipse, kMF3DObjEllipsoid, kMF3DObjGeneralPolygon, kMF3DObjNURBPatch,
                                    kMF3DObjPolygon, kMF3DObjTorus};
constexpr MF3DType kOtherGeometries[] = {kMF3DObjMesh,      kMF3DObjTriangle, kMF3DObjTriGrid, kMF3DObjLine,
                                         kMF3DObjNURBCurve, kMF3DObjPoint,    kMF3DObjPolyLine};

bool Is3dmfGeometry(MF3DType type) {
    return std::ranges::count(kPrimitives, type) || std::ranges::count(kOtherGeometries, type);
}

template <typename Record>
const Record& As(const MF3DObject& object) {
    return static_cast<const Record&>(object);
}

[[noreturn]] void Refuse(int32_t result, MetafileAlert alert, std::initializer_list<std::string_view> texts) {
    ShowAlert(alert, texts);
    StopWith(result);
}

int AxisOf(MF3DAxis axis) {
    return int(std::min(axis.value, 2u));
}

std::optional<M4> TransformOf(const MF3DObject& object) {
    switch (object.type) {
        case kMF3DObjMatrixTransform: {
            M4 matrix;
            for (size_t i = 0; i < 16; ++i) matrix.m[i] = As<MF3DMatrix<4>>(object).rows[i % 4][i / 4];
            return matrix;
        }
        case kMF3DObjScaleTransform: return M4Scale(As<MF3DVectorObject>(object).value);
        case kMF3DObjTranslateTransform: return M4Translate(As<MF3DVectorObject>(object).value);
        case kMF3DObjQuaternionTransform: return std::apply(M4Quaternion, As<MF3DQuaternion>(object).fields);
        case kMF3DObjRotateAboutAxisTransform:
            return std::apply(M4RotateAboutAxis, As<MF3DRotateAboutAxis>(object).fields);
        case kMF3DObjRotateTransform: {
            const auto& [axis, angle] = As<MF3DRotate>(object).fields;
            return M4Rotate(AxisOf(axis), angle);
        }
        case kMF3DObjRotateAboutPointTransform: {
            const auto& [axis, angle, point] = As<MF3DRotateAboutPoint>(object).fields;
            return M4RotateAboutPoint(AxisOf(axis), angle, point);
        }
        default: return std::nullopt;
    }
}

float Largest(const Vector3& colour) {
    return std::clamp(std::max({colour.x, colour.y, colour.z}), 0.0f, 1.0f);
}

// The program's materials are a hue at full brightness, and how strongly it is reflected.
PhotometryRecord PhotometryOf(const std::optional<Vector3>& diffuse, const std::optional<Vector3>& specular) {
    constexpr float kDarkestWithHue = 0.02f;
    PhotometryRecord photometry;
    if (specular) photometry.specular = Largest(*specular);
    if (diffuse) photometry.diffuse = Largest(*diffuse);
    if (!diffuse || photometry.diffuse < kDarkestWithHue) return photometry;
    const auto byte = [&](float part) { return uint32_t(std::clamp(part / photometry.diffuse, 0.0f, 1.0f) * 255); };
    photometry.colour = byte(diffuse->x) << 16 | byte(diffuse->y) << 8 | byte(diffuse->z);
    return photometry;
}

}  // namespace

PropBuilder::PropBuilder(std::string_view fileName) : fileName(fileName) {
    gSuite3D->GetMaxObjects(&materialLimit);
    gSuite3D->GetMaxTextureObjects(&textureLimit);
}

void PropBuilder::Convert3dmfObject(const MF3DObject& object) {
    switch (object.type) {
        case kMF3DObjContainer: ++containerDepth; return;
        case kMF3DObjEndContainer: return EndContainer();
        case kMF3DObjBeginGroup: return BeginGroup();
        case kMF3DObjEndGroup:
            FlushIfOutsideContainers();
            if (groups.size() > 1) groups.pop_back();
            return;
        case kMF3DObjDiffuseColor: CurrentColours().diffuse = As<MF3DVectorObject>(object).value; return;
        case kMF3DObjSpecularColor: CurrentColours().specular = As<MF3DVectorObject>(object).value; return;
        case kMF3DObjPixmapTexture: return CreateTexture(As<MF3DPixmapTexture>(object));
        case kMF3DObjMetafile:
        case kMF3DObjMetafileSwapped: return NoteVersion(As<MF3DMetafile>(object));
        default: break;
    }
    if (Is3dmfGeometry(object.type)) return BeginGeometry(object);
    if (const std::optional<M4> transform = TransformOf(object)) {
        // It moves what comes after it, within the frame that those before it have set up.
        FlushIfOutsideContainers();
        groups.back().matrix = M4Multiply(groups.back().matrix, *transform);
    }
    if (!pending) return;
    switch (object.type) {
        case kMF3DObjVertexAttributeSetList:
            return pending->BeginVertexSets(As<MF3DAttributeSetList>(object), containerDepth);
        case kMF3DObjMeshCorners: return pending->BeginCorners(As<MF3DMeshCorners>(object), containerDepth);
        case kMF3DObjAttributeSet: return pending->BeginAttributeSet();
        case kMF3DObjNormal: return pending->AddNormal(As<MF3DVectorObject>(object).value);
        case kMF3DObjShadingUV:
        case kMF3DObjSurfaceUV: return pending->AddUV(As<MF3DUVObject>(object).value);
        default: return;
    }
}

void PropBuilder::BeginGroup() {
    FlushIfOutsideContainers();
    if (groups.size() == kDeepestGroup)
        Refuse(kImportStopped, kTooDeepAlert, {std::to_string(kDeepestGroup), fileName});
    Group group{.matrix = groups.back().matrix, .textures = groups.back().textures};
    for (Texture& texture : group.textures) texture.isAttached = false;
    groups.push_back(group);
}

void PropBuilder::EndContainer() {
    if (pending) pending->EndContainer(containerDepth);
    if (pendingDepth == containerDepth) Flush3dmfGeometry();
    --containerDepth;
}

void PropBuilder::BeginGeometry(const MF3DObject& object) {
    Flush3dmfGeometry();
    pendingDepth = containerDepth;
    if (object.type == kMF3DObjTriangle) pending.emplace().Convert3dmfTriangle(As<MF3DTriangle>(object));
    if (object.type == kMF3DObjTriGrid) pending.emplace().Convert3dmfTriGrid(As<MF3DTriGrid>(object));
    if (object.type == kMF3DObjMesh && WantsMesh(As<MF3DMesh>(object)))
        pending.emplace().Convert3dmfMesh(As<MF3DMesh>(object));
    if (std::ranges::count(kPrimitives, object.type)) ReportPrimitive(object.type);
}

bool PropBuilder::WantsMesh(const MF3DMesh& mesh) {
    if (mesh.contourCount && !fillsHoles) fillsHoles = !ChoosesFirstButton(kHolesAlert, {fileName});
    return !mesh.contourCount || fillsHoles;
}

void PropBuilder::ReportPrimitive(MF3DType type) {
    if (std::exchange(hasReportedPrimitive, true)) return;
    if (!ChoosesFirstButton(kPrimitiveAlert, {fileName, MF3DFindTypeByCode(type).name})) StopWith(kImportStopped);
}

void PropBuilder::NoteVersion(const MF3DMetafile& header) {
    const std::pair<int, int> version(header.majorVersion, header.minorVersion);
    if (version > std::pair(1, 0)) newerVersion = std::to_string(version.first) + "." + std::to_string(version.second);
}

void PropBuilder::CreateTexture(const MF3DPixmapTexture& pixmap) {
    constexpr uint32_t kPixelSize = 32;
    constexpr uint8_t kNoName[] = {0};
    if (++texturesCreated > textureLimit)
        Refuse(kTooManyTextures, kTooManyTexturesAlert, {std::to_string(textureLimit), fileName});
    if (pixmap.pixelSize != kPixelSize)
        Refuse(kUnsupportedTexture, kPixelSizeAlert, {fileName, std::to_string(pixmap.pixelSize)});
    struct {
        void* handle;  // the program's answer, if it takes textures
        ObjectExtraInfo info;
    } record = {nullptr,
                {pixmap.width, pixmap.height, pixmap.rowBytes, pixmap.pixelSize, pixmap.pixelType.value,
                 pixmap.bitOrder.value, pixmap.byteOrder.value, pixmap.image.data()}};
    CheckHost(gSuite3D->CreateTexture(kNoName, int16_t(groups.back().material), 0, &record));
    groups.back().textures[0] = {record.handle};
}

PropBuilder::Colours& PropBuilder::CurrentColours() {
    Group& group = groups.back();
    return group.material ? materials[size_t(group.material - 1)].colours : group.colours;
}

void PropBuilder::FlushIfOutsideContainers() {
    if (!containerDepth || !pendingDepth) Flush3dmfGeometry();
}

void PropBuilder::Flush3dmfGeometry() {
    if (!pending) return;
    Group& group = groups.back();
    if (!group.material) CreateMaterial(group);
    for (size_t i = 0; i < pending->TriangleCount(); ++i)
        triangles.emplace_back(group.material, pending->Build3dmfTriangle(i, group.matrix));
    Attach3dmfTextures(group);
    pending.reset();
}

void PropBuilder::CreateMaterial(Group& group) {
    const bool isTextured = std::ranges::any_of(group.textures, [](const Texture& texture) { return texture.handle; });
    materials.push_back({group.colours, isTextured});
    group.material = int32_t(materials.size());
}

// A texture serves one material: further ones get copies.
void PropBuilder::Attach3dmfTextures(Group& group) {
    for (size_t slot = 0; slot < kTextureSlots; ++slot) {
        Texture& texture = group.textures[slot];
        if (!texture.handle || std::exchange(texture.isAttached, true)) continue;
        void* handle = texture.handle;
        if (std::exchange(texture.isUsed, true)) {
            if (++texturesCreated > textureLimit)
                Refuse(kTooManyMaps, kTooManyMapsAlert, {std::to_string(textureLimit), fileName});
            CheckHost(gSuite3D->DuplicateTexture(texture.handle, &handle));
        }
        maps.push_back({group.material, handle, int32_t(slot)});
    }
}

// The program's number for each material. Where there are too many of them, groups of the same colours share one.
std::vector<int16_t> PropBuilder::SendMaterials() {
    const bool isCrowded = materials.size() >= size_t(materialLimit);
    std::vector<int16_t> numbers;
    std::vector<const Material*> kept;
    for (const Material& material : materials) {
        const auto isSame = [&](const Material* other) {
            return !material.isTextured && !other->isTextured && material.colours == other->colours;
        };
        const auto same = isCrowded ? std::ranges::find_if(kept, isSame) : kept.end();
        numbers.push_back(int16_t(same - kept.begin() + 1));
        if (same != kept.end()) continue;
        kept.push_back(&material);
        if (kept.size() >= size_t(materialLimit))
            Refuse(kImportStopped, kTooManyMaterialsAlert, {std::to_string(materialLimit), fileName});
    }

    CheckHost(gSuite3D->SetObjectCount(int32_t(kept.size())));
    CheckHost(gSuite3D->SetPhotometryCount(int32_t(kept.size())));
    float darkest = 1, brightest = 0;
    for (size_t i = 0; i < kept.size(); ++i) {
        const auto number = int16_t(i + 1);
        const ObjectRecord object{.photometry = number};
        const PhotometryRecord photometry = PhotometryOf(kept[i]->colours.diffuse, kept[i]->colours.specular);
        CheckHost(gSuite3D->SetObject(number, &object));
        CheckHost(gSuite3D->SetPhotometry(number, &photometry));
        darkest = std::min(darkest, photometry.diffuse);
        brightest = std::max(brightest, photometry.diffuse);
    }
    // One that all materials stand out against.
    const BackgroundRecord background{.colour = darkest > 0.3f     ? 0u
                                                : brightest < 0.7f ? 0xFFFFFFu
                                                                   : 0x808080u,
                                      .method = 0};
    gSuite3D->SetBackground(&background);
    return numbers;
}

void PropBuilder::Finish() {
    Flush3dmfGeometry();
    if (triangles.empty() && !newerVersion.empty()) Refuse(kImportStopped, kNewerShapesAlert, {fileName, newerVersion});
    if (triangles.empty()) Refuse(kImportStopped, kNoShapesAlert, {fileName});
    const std::vector<int16_t> numbers = SendMaterials();
    for (auto& [material, triangle] : triangles) {
        triangle.object = triangle.photometry = numbers[size_t(material - 1)];
        CheckHost(gSuite3D->AddTriangle(&triangle));
    }
    for (size_t i = 0; i < maps.size(); ++i)
        CheckHost(
            gSuite3D->SetTextureMap(int32_t(i), numbers[size_t(maps[i].material - 1)], maps[i].handle, maps[i].slot));
    CheckHost(gSuite3D->CheckTriangles());
}
