#include "tavex/render/context/testing/render_fixture.h"

TestMesh Sphere(int columns, float radius) {
    TestMesh mesh;
    const int rows = columns / 2;
    for (int i = 0; i <= rows; ++i) {
        for (int j = 0; j <= columns; ++j) {
            const float latitude = float(M_PI) * i / rows, longitude = 2 * float(M_PI) * j / columns;
            const Vector3 n{std::sin(latitude) * std::cos(longitude), std::cos(latitude),
                            std::sin(latitude) * std::sin(longitude)};
            mesh.normals.push_back(n);
            mesh.points.push_back(n * radius);
            mesh.texCoords.insert(mesh.texCoords.end(), {float(j) / columns, float(i) / rows});
        }
    }
    const int step = columns + 1;
    for (int i = 0; i < rows; ++i) {
        for (int j = 0; j < columns; ++j) {
            const int a = i * step + j, b = a + 1, c = a + step, d = c + 1;
            if (i > 0) mesh.triangles.push_back({a, b, c});
            if (i + 1 < rows) mesh.triangles.push_back({b, d, c});
        }
    }
    return mesh;
}

TestMesh Box(float side) {
    TestMesh mesh;
    const float half = side / 2;
    for (int axis = 0; axis < 3; ++axis) {
        for (const float sign : {-1.0f, 1.0f}) {
            Vector3 normal, u, v;
            normal[axis] = sign;
            u[(axis + 1) % 3] = 1;
            v = Cross(normal, u);
            const int first = int(mesh.points.size());
            for (const auto& [s, t] : {std::pair{-1.0f, -1.0f}, {1.0f, -1.0f}, {1.0f, 1.0f}, {-1.0f, 1.0f}}) {
                mesh.points.push_back((normal + u * s + v * t) * half);
                mesh.normals.push_back(normal);
                mesh.texCoords.insert(mesh.texCoords.end(), {(s + 1) / 2, (t + 1) / 2});
            }
            mesh.triangles.push_back({first, first + 1, first + 2});
            mesh.triangles.push_back({first, first + 2, first + 3});
        }
    }
    return mesh;
}

RenderFixture::RenderFixture(int width, int height, float distance) : picture(width, height), distance(distance) {
    const TVLPixelMap map = picture.Map();
    context.AttachTarget(&map);
    context.CreateZBuffer();
    context.SyncTarget();
    context.ResyncDrawers(false);  // outsides run counter-clockwise
    context.lights[0].direction = {1, 1, 1};
}

void RenderFixture::Begin(const Vector3& background) {
    context.SetBackgroundColor(background);
    context.Clear(nullptr);
}

void RenderFixture::SetMesh(const TestMesh& mesh, float turnY, float turnX, const Vector3& place) {
    const float cy = std::cos(turnY), sy = std::sin(turnY), cx = std::cos(turnX), sx = std::sin(turnX);
    // Rotation, then place, then the camera at z = distance that looks towards -z.
    const Vector3 axes[] = {{cy, sx * sy, -cx * sy}, {0, cx, sx}, {sy, -sx * cy, cx * cy}};
    const Vector3 eye{place.x, place.y, place.z - distance};
    const float focal = picture.height * 1.2f, centreX = picture.width / 2.0f, centreY = picture.height / 2.0f;
    float matrix[16];
    for (int i = 0; i < 4; ++i) {
        const Vector3 row = i < 3 ? axes[i] : eye;
        matrix[4 * i] = row.x * focal - row.z * centreX;
        matrix[4 * i + 1] = -row.y * focal - row.z * centreY;
        matrix[4 * i + 2] = row.z;
        matrix[4 * i + 3] = -row.z;
    }
    // Lights and environment stand still while the mesh turns.
    float turn[16] = {}, lights[16] = {};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) turn[4 * i + j] = lights[4 * j + i] = axes[i][j];
    }
    context.SetVertexArray(&mesh.points[0].x, 3, int(mesh.points.size()));
    context.SetNormalArray(&mesh.normals[0].x, 3, int(mesh.normals.size()));
    context.SetTextureArray(mesh.texCoords.data(), 2, int(mesh.texCoords.size() / 2));
    context.TransformLights(lights);
    context.SetEyeFromMatrix(lights, true);
    context.TransformMesh(matrix, {1, 1, 1}, {});
    context.PrepareTextureCoords();
    context.ComputeEnvCoordsFromMatrix(turn);
}

void RenderFixture::DrawMesh(const TestMesh& mesh, const Vector3& color) {
    context.ActiveDrawerForMode()->DrawTriangles(mesh.triangles[0].data(), int(mesh.triangles.size() * 3), &color);
}
