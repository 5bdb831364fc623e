#include <algorithm>
#include <cstdio>
#include <string>

#include "plugins/fmttext/text_model.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"

namespace {

class TextWriter {
  public:
    void WriteScene();
    const std::string& Text() const { return text; }

  private:
    void WriteObject(int number);
    void WritePhotometriesAndLights();
    void WriteTexture(int number);
    void WriteSurroundings();
    void WriteMesh();
    void WriteTriangleList();

    template <typename... Values>
    void Line(const char* format, const Values&... values) {
        char line[1026];
        const int length = std::snprintf(line, sizeof line, format, values...);
        text.append(line, std::min<size_t>(size_t(length), sizeof line - 1)) += '\n';
    }
    void Vector(const char* head, int32_t number, const Vector3& v) {
        Line("  %s (%8.5f, %8.5f, %8.5f)", (head + std::to_string(number)).c_str(), v.x, v.y, v.z);
    }
    void Named(const char* keyword, int32_t number, const char* name, const Vector3& v) {
        Line("  %s %d %s (%8.5f, %8.5f, %8.5f)", keyword, number, name, v.x, v.y, v.z);
    }
    void Named(const char* keyword, int32_t number, const char* name, const GeomTexVertex& v) {
        Line("  %s %d %s (%8.5f, %8.5f)", keyword, number, name, v.u, v.v);
    }
    void Step() { gUserSuite->Progress(++done, total); }

    std::string text;
    int32_t done = 0, total = 0;
};

template <typename Number>
Number Ask(int32_t (*ask)(Number*)) {
    Number answer = 0;
    ask(&answer);
    return answer;
}

// A double quote would end the text for the reader.
std::string Quoted(std::string name) {
    std::ranges::replace(name, '"', '\'');
    return "\"" + name + "\"";
}

std::string TextureFile(int32_t map) {
    char name[256] = {};
    if (map >= 0) gSuite3D->GetTextureFile(map, name);
    return name;
}

void TextWriter::WriteScene() {
    const int objects = Ask(gSuite3D->CountObjects);
    MeshCountsRecord counts;
    gSuite3D->GetMeshCounts(0, &counts);
    const bool isIndexed = Ask(gSuite3D->HasIndexedMesh);
    total = objects + Ask(gSuite3D->CountPhotometries) + Ask(gSuite3D->CountLights) +
            (isIndexed ? counts.triangles + counts.coordinates + counts.normals + counts.textureCoordinates
                       : Ask(gSuite3D->CountTriangles));
    gUserSuite->Progress(0, total);

    char name[256] = {};
    ViewportRecord viewport;
    ViewRecord view;
    gSuite3D->GetSceneName(name);
    gSuite3D->GetViewport(&viewport);
    gSuite3D->GetView(&view);
    Line("file %s", Quoted(name).c_str());
    Line("viewport height %d width %d", viewport.height, viewport.width);
    Line("view width %8.5f gaze (%8.5f, %8.5f, %8.5f)", view.width, view.gaze.x, view.gaze.y, view.gaze.z);
    Line("  view2 eye (%8.5f, %8.5f, %8.5f)", view.eye.x, view.eye.y, view.eye.z);
    Line("  view3 up (%8.5f, %8.5f, %8.5f)", view.up.x, view.up.y, view.up.z);
    Line("objects count %d", objects);
    for (int i = 1; i <= objects; ++i) WriteObject(i);
    WritePhotometriesAndLights();
    for (int i = 0, count = Ask(gSuite3D->GetMaxTextureObjects); i < count; ++i) WriteTexture(i);
    WriteSurroundings();
    isIndexed ? WriteMesh() : WriteTriangleList();
}

void TextWriter::WriteObject(int number) {
    ObjectRecord object;
    gSuite3D->GetObject(number, &object);
    Line("object %d photometry %d selected %d extents_computed %d", number, object.photometry, object.selected,
         object.hasExtents);
    const Extents& e = object.extents;
    Line("  extents xlo %8.5f xhi %8.5f ylo %8.5f yhi %8.5f zlo %8.5f zhi %8.5f", e.xlo, e.xhi, e.ylo, e.yhi, e.zlo,
         e.zhi);
    int16_t maps[5];
    for (int i = 0; i < 5; ++i) maps[i] = TextureFile(object.textureMap[i]).empty() ? -1 : object.textureMap[i];
    const auto five = [&](const char* keyword, const auto& v) {
        Line("  %s %d %d %d %d %d", keyword, v[0], v[1], v[2], v[3], v[4]);
    };
    five("tmap", maps);
    five("tmapvec", object.textureVector);
    five("tmapselected", object.textureSelected);
    Line("  userstring %s", Quoted(object.name).c_str());
    Line("endobject %d", number);
    Step();
}

void TextWriter::WritePhotometriesAndLights() {
    const int photometries = Ask(gSuite3D->CountPhotometries), lights = Ask(gSuite3D->CountLights);
    Line("photometry_count %d", photometries);
    for (int i = 1; i <= photometries; ++i) {
        PhotometryRecord p;
        gSuite3D->GetPhotometry(i, &p);
        Line("  photometry %d diffuse %8.5f specular %8.5f reflection %8.5f color (%d, %d, %d)", i, p.diffuse,
             p.specular, p.reflection, p.colour >> 16 & 0xFF, p.colour >> 8 & 0xFF, p.colour & 0xFF);
        Step();
    }
    AmbientRecord ambient;
    gSuite3D->GetAmbient(&ambient);
    Line("lighting count %d ambient (%8.5f, %8.5f, %8.5f) exposure %8.5f", lights, ambient.red, ambient.green,
         ambient.blue, ambient.exposure);
    for (int i = 0; i < lights; ++i) {
        LightRecord light;
        gSuite3D->GetLight(i, &light);
        const Vector3 &d = light.direction, &c = light.colour;
        Line("  light %d brightness %8.5f direction (%8.5f, %8.5f, %8.5f) color (%8.5f, %8.5f, %8.5f) conc %d", i,
             light.brightness, d.x, d.y, d.z, c.x, c.y, c.z, light.concentration);
        Step();
    }
}

void TextWriter::WriteTexture(int number) {
    TextureMapRecord map;
    gSuite3D->GetTextureMap(number, &map);
    const std::string file = TextureFile(number);
    if (map.map == -1 || file.empty()) return;

    std::string line = "texture " + std::to_string(number) + " map " + std::to_string(map.kind);
    if (map.kind == kWrappedMap) {
        TextureWrapRecord wrap;
        gSuite3D->GetTextureWrap(number, &wrap);
        line += " xw " + std::to_string(wrap.x) + " yw " + std::to_string(wrap.y) + " zw " + std::to_string(wrap.z);
    }
    if (map.hasAccuracy == 1) {
        float accuracy = 0;
        gSuite3D->GetTextureAccuracy(number, &accuracy);
        Line("%s acc %8.5f", line.c_str(), accuracy);
    } else {
        Line("%s", line.c_str());
    }
    if (map.kind != kFreePlacement) {
        TexturePlacementRecord place;
        gSuite3D->GetTexturePlacement(number, &place);
        Named("texture2", number, "center", place.centre);
        Named("texture3", number, "xvec", place.xAxis);
        Named("texture4", number, "yvec", place.yAxis);
        Named("texture5", number, "zvec", place.zAxis);
        Line("  texture6 %d scale %8.5f scale2 %8.5f offset2d (%8.5f, %8.5f)", number, place.scale, place.scale2,
             place.offset.u, place.offset.v);
    }
    Line("  texture7 %d file %s", number, Quoted(file).c_str());
}

void TextWriter::WriteSurroundings() {
    enum { kBackgroundFile, kEnvironmentFile, kFlatPhotometry };
    const auto flag = [](int which) {
        char value[256] = {};
        gSuite3D->GetEmptyFlag[which](value);
        return std::string(value);
    };
    BackgroundRecord b;
    gSuite3D->GetBackground(&b);
    Line("background color (%d, %d, %d) shown %d method %d xoff %d yoff %d", b.colour >> 16 & 0xFF,
         b.colour >> 8 & 0xFF, b.colour & 0xFF, b.shown, b.method, b.xOffset, b.yOffset);
    if (const std::string file = flag(kBackgroundFile); !file.empty())
        Line("  background2 file %s", Quoted(file).c_str());
    if (const std::string file = flag(kEnvironmentFile); !file.empty())
        Line("environment file %s", Quoted(file).c_str());
    Line("flat_photometry %d", flag(kFlatPhotometry).empty() ? 0 : 1);
    Line("max_map_index %d", Ask(gSuite3D->GetMaxMapIndex));
}

void TextWriter::WriteMesh() {
    MeshCountsRecord counts;
    gSuite3D->GetMeshCounts(0, &counts);
    Line("mesh tri %d co %d vn %d tm %d", counts.triangles, counts.coordinates, counts.normals,
         counts.textureCoordinates);
    for (int32_t i = 0; i < counts.triangles; ++i, Step()) {
        IndexedTriangle t;
        gSuite3D->GetTri(i, &t);
        const int32_t *co = t.coordinates, *vn = t.normals, *tm = t.textureCoordinates;
        Line("  tri %d obj %d eb %d co %d %d %d vn %d %d %d tm %d %d %d", i, t.object, t.edges, co[0], co[1], co[2],
             vn[0], vn[1], vn[2], tm[0], tm[1], tm[2]);
    }
    Vector3 v;
    GeomTexVertex place;
    for (int32_t i = 0; i < counts.coordinates; ++i, Step()) gSuite3D->GetCoord(i, &v), Vector("coord ", i, v);
    for (int32_t i = 0; i < counts.normals; ++i, Step()) gSuite3D->GetVertexNormal(i, &v), Vector("vnormal ", i, v);
    for (int32_t i = 0; i < counts.textureCoordinates; ++i, Step()) {
        gSuite3D->GetTextureCoord(i, &place);
        Line("  tmcoord %d (%8.5f, %8.5f)", i, place.u, place.v);
    }
}

void TextWriter::WriteTriangleList() {
    const int32_t count = Ask(gSuite3D->CountTriangles);
    Line("triangle_list triangle_count %d", count);
    for (int32_t i = 0; i < count; ++i, Step()) {
        ResolvedTriangle t;
        gSuite3D->GetTriangle(i, &t);
        Line("  triang %d obj %d eb %d", i, t.object, t.edges);
        Named("triang1", i, "co0", t.coordinates[0]);
        Named("triang2", i, "co1", t.coordinates[1]);
        Named("triang3", i, "co2", t.coordinates[2]);
        Named("triang4", i, "vn0", t.normals[0]);
        Named("triang5", i, "vn1", t.normals[1]);
        Named("triang6", i, "vn2", t.normals[2]);
        Named("triang7", i, "tm0", t.textureCoordinates[0]);
        Named("triang8", i, "tm1", t.textureCoordinates[1]);
        Named("triang9", i, "tm2", t.textureCoordinates[2]);
    }
}

}  // namespace

int32_t ExportText(const FileFormatMessage& message) {
    ExportHeader header{.layout = 2};
    if (const int32_t result = BeginSoundExport(&header, FileName(message.file))) return result;
    gUserSuite->ProgressText(ListText(kWritingText, FileName(message.file)).c_str());
    TextWriter writer;
    writer.WriteScene();
    gUserSuite->EndProgress();
    gSuite3D->EndExport();
    const std::string path = MakeFilePath(message.file);
    return WriteTextFile(path, writer.Text()) ? kPlugInDone : TellNotWritten(kNotWrittenText, FileName(message.file));
}
