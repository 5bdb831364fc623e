// Meshes as actors hand them to the renderer of final images, seen by a camera of one's own.
#pragma once

#include "tavex/base/arrays.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/image/render_pass.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/testing/test_meshes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

struct TestCamera {
    // Looks at a point from a place; the zoom is the distance of an image plane that is one unit wide.
    TestCamera(const Vector3& place, const Vector3& target, float zoom, int width, int height) {
        const Vector3 back = Normalized(place - target), right = Normalized(Cross({0, 1, 0}, back));
        const Vector3 up = Cross(back, right);
        toWorld.m[0] = right.x, toWorld.m[1] = right.y, toWorld.m[2] = right.z;
        toWorld.m[4] = up.x, toWorld.m[5] = up.y, toWorld.m[6] = up.z;
        toWorld.m[8] = back.x, toWorld.m[9] = back.y, toWorld.m[10] = back.z;
        toWorld.m[12] = place.x, toWorld.m[13] = place.y, toWorld.m[14] = place.z;
        MatrixInvert(toWorld, toCamera);
        Matrix4 projection, viewport;
        MatrixCameraProjection(1, double(width) / height, zoom, projection);
        MatrixViewport(0, width, height, 0, double(width) / height, viewport);
        MatrixMultiply(toCamera, projection, toPixels);
        MatrixMultiply(toPixels, viewport, toPixels);
    }

    Matrix4 toWorld, toCamera, toPixels;
};

class Subject {
  public:
    Subject(GeomMeshPtr source, const MaterialRecord& look) : mesh(std::move(source)), material(look) {
        for (GeomMaterial& slot : mesh->Materials()) std::copy_n(material.name, sizeof slot.name, slot.name);
    }

    ImageMesh Seen(const TestCamera& eye) {
        normals.resize(mesh->numbElems);
        GeomElementNormals(mesh.get(), normals.data());
        smooth.resize(mesh->numbVerts);
        GeomVertexNormals(mesh.get(), normals.data(), smooth.data());
        for (Vector3& normal : normals) normal = MatrixTransformDirection(normal, eye.toCamera);
        auto seen = std::make_shared<std::vector<Vector3>>();
        for (const Vector3& normal : smooth) seen->push_back(MatrixTransformDirection(normal, eye.toCamera));
        screen.resize(mesh->numbVerts);
        w.resize(mesh->numbVerts);
        MatrixTransformPointsW(mesh->verts, screen.data(), w.data(), mesh->numbVerts, eye.toPixels);
        std::shared_ptr<std::vector<TextureBasis>> frames;
        if (material.bumpIndex > 1) frames = BumpFrames(eye);
        return {.mesh = mesh.get(),
                .vertices = screen.data(),
                .vertexW = w.data(),
                .vertexPositions = mesh->verts,
                .faceNormals = normals.data(),
                .materials = &material,
                .vertexNormals = std::move(seen),
                .bumpFrames = std::move(frames)};
    }

    GeomMeshPtr mesh;
    MaterialRecord material;

  private:
    std::shared_ptr<std::vector<TextureBasis>> BumpFrames(const TestCamera& eye) {
        auto frames = std::make_shared<std::vector<TextureBasis>>(mesh->numbVerts);
        TextureBasis* ofElements = GeomTextureBasis(mesh.get());
        Vector3* unused = nullptr;
        GeomVertexNormalsAndBasis(mesh.get(), normals.data(), &unused, ofElements, frames->data());
        FreeArray(unused);
        FreeArray(ofElements);
        for (TextureBasis& frame : *frames) {
            frame = {MatrixTransformDirection(frame.u, eye.toCamera), MatrixTransformDirection(frame.v, eye.toCamera)};
        }
        return frames;
    }

    std::vector<Vector3> normals, smooth, screen;
    std::vector<float> w;
};

// Shines from a direction; with a shadow map it needs the meshes that cast shadows.
inline std::unique_ptr<light> LightFrom(const Vector3& direction, float red, float green, float blue) {
    auto source = std::make_unique<light>(kLightType, nullptr, nullptr);
    MatrixRotationBetween({0, 0, 1}, Normalized(direction), source->worldMatrix);
    source->colourRed = red, source->colourGreen = green, source->colourBlue = blue;
    return source;
}

// The depth map is so wide around the centre.
inline void CastShadows(light& source, std::vector<Subject>& subjects, const Vector3& centre, float width,
                        float distance = 10) {
    const Vector3 place = centre + MatrixTransformDirection({0, 0, 1}, source.worldMatrix) * distance;
    const int size = source.depthMapSize = 512;
    const TestCamera eye(place, centre, distance / width, size, size);
    source.lightType = kSpotLight, source.cosFalloffEnd = -2, source.cosFalloffStart = -1;
    source.worldMatrix.m[12] = place.x, source.worldMatrix.m[13] = place.y, source.worldMatrix.m[14] = place.z;
    source.depthMatrix = eye.toPixels;
    source.doShadow = true;
    source.PrepareForRender(eye.toCamera);
    source.depthMap.assign(size_t(size + 1) * (size + 1), 0);
    std::vector<ImageMesh> meshes;
    for (Subject& subject : subjects) meshes.push_back(subject.Seen(eye));
    MakeDepthMap(meshes, {.toCamera = eye.toCamera, .toWorld = eye.toWorld}, source);
}

inline ShadingSetup SetupFor(const TestCamera& eye, std::span<const std::unique_ptr<light>> lights) {
    ShadingSetup setup{.toCamera = eye.toCamera, .toWorld = eye.toWorld};
    for (const auto& source : lights) {
        source->PrepareForRender(eye.toCamera);
        setup.lights.push_back(source.get());
    }
    return setup;
}

// The standard figure on a floor, under three lights that cast shadows.
struct FigureScene {
    FigureScene(int width, int height) {
        const MaterialRecord skin{
            .name = "skin", .KdColor = {0.85f, 0.62f, 0.5f, 1}, .KsColor = {0.3f, 0.3f, 0.3f, 1}, .NsExponent = 20};
        const MaterialRecord stone{.name = "stone", .KdColor = {0.6f, 0.65f, 0.7f, 1}, .KsColor = {}};
        GeomMeshPtr man = MeshFromObj(StandardFigureObj());
        Vector3 low, high;
        GeomBounds(man.get(), &low, &high, &centre);
        floor = low.y;
        const float tall = high.y - low.y;
        subjects.emplace_back(std::move(man), skin);
        char text[300];
        std::snprintf(text, sizeof text, "v -2 %f -2\nv 2 %f -2\nv 2 %f 2\nv -2 %f 2\nusemtl stone\nf 4 3 2 1\n", floor,
                      floor, floor, floor);
        subjects.emplace_back(MeshFromObj(text), stone);

        lights.push_back(LightFrom({0.5f, 0.8f, 0.6f}, 0.9f, 0.85f, 0.75f));
        lights.push_back(LightFrom({-0.8f, 0.3f, 0.6f}, 0.25f, 0.3f, 0.45f));
        lights.push_back(LightFrom({0.2f, 0.6f, -0.9f}, 0.3f, 0.3f, 0.3f));
        for (auto& source : lights) CastShadows(*source, subjects, centre, tall * 2);
        eye = TestCamera(centre + Vector3{0.5f, 0.2f, 2} * tall, centre, 1.3f, width, height);
        for (Subject& subject : subjects) meshes.push_back(subject.Seen(eye));
    }

    ShadingSetup Setup() { return SetupFor(eye, lights); }

    std::vector<Subject> subjects;
    std::vector<std::unique_ptr<light>> lights;
    std::vector<ImageMesh> meshes;
    TestCamera eye{{0, 0, 1}, {0, 0, 0}, 1, 1, 1};
    Vector3 centre;
    float floor = 0;
};
