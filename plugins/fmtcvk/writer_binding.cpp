#include "plugins/fmtcvk/writer_binding.h"

#include <algorithm>
#include <cmath>

#include "plugins/kit/suite_acquisition.h"

CorviskWriterLibrary::CorviskWriterLibrary() : module(host::LoadLibraryA("CvkWriter.dll")) {
    const void* symbol = module ? host::GetProcAddress(module, "StaticCvkFactory") : nullptr;
    if (symbol) factory = *static_cast<ICvkFactory* const*>(symbol);
    if (factory) writer = TakeCvk(factory->CreateWriter());
}

CorviskWriterLibrary::~CorviskWriterLibrary() {
    writer = nullptr;
    if (module) host::FreeLibrary(module);
}

CorviskStatus::CorviskStatus(const std::string& text) {
    gUserSuite->ProgressText(text.c_str());
    Show(0);
}

CorviskStatus::~CorviskStatus() {
    gUserSuite->EndProgress();
}

void CorviskStatus::BeginStep(float start, float length) {
    stepStart = start;
    stepLength = length;
    Show(0);
}

// The library goes on until it is done, unless an exception ends its work.
void CorviskStatus::Progress(float fraction) {
    Show(fraction);
    if (gUserSuite->Cancelled()) throw Cancelled();
}

void CorviskStatus::Show(float fraction) {
    constexpr int32_t kWhole = 10000;
    const float done = stepStart + stepLength * std::clamp(fraction, 0.0f, 1.0f);
    gUserSuite->Progress(std::min(int32_t(done * kWhole), kWhole), kWhole);
}

bool CorviskMaterial::Colour(const float (&colour)[4], float* rgb) {
    for (int i = 0; i < 3; ++i) rgb[i] = colour[i] * colour[3];
    return true;
}

bool CorviskMaterial::GetInt(int32_t* shininess) {
    *shininess = int32_t(std::lround(std::clamp(record.NsExponent, 0.0f, 1e6f)));
    return true;
}

CorviskTexture::CorviskTexture(CPlugInSceneAccess& scene, int32_t number) : scene(scene), number(number) {
    if (scene.SelectTexture(number, &width, &height) || width < 1 || height < 1) return;
    char text[256] = {};
    if (scene.GetTextureName(text)) snprintf(text, sizeof text, "*<bad texture %5.5d>*", number);
    name = text;
    row.assign(size_t(width) * 3, 255);
}

const void* CorviskTexture::GetRow(int32_t fromBelow) {
    int32_t w = 0, h = 0;
    if (scene.SelectTexture(number, &w, &h) || w != width || h != height) return nullptr;
    return scene.ReadTextureRows(0, height - 1 - fromBelow, width, 1, row.data()) ? nullptr : row.data();
}
