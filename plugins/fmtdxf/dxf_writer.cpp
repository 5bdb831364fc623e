#include "plugins/fmtdxf/dxf_writer.h"

#include "plugins/fmtdxf/texts.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/text_writing.h"

namespace {

template <typename Value>
void WriteDxfGroup(std::string& text, int code, const Value& value) {
    AppendLine(text, code);
    AppendLine(text, value);
}

void WriteDxfGroup(std::string& text, int code, float number) {
    char digits[64];
    char* const end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed, 6).ptr;
    WriteDxfGroup(text, code, std::string_view(digits, end));
}

int32_t WriteDxfFaces(std::string& text) {
    constexpr int32_t kTrianglesBetweenReports = 1000;
    int32_t count = 0;
    if (const int32_t result = gSuite3D->CountTriangles(&count)) return result;
    for (int32_t i = 0; i < count; ++i) {
        if (i % kTrianglesBetweenReports == 0) {
            gUserSuite->Progress(i, count);
            if (gUserSuite->Cancelled()) return kPlugInCancelled;
        }
        ResolvedTriangle triangle;
        if (const int32_t result = gSuite3D->GetTriangle(i, &triangle)) return result;
        WriteDxfGroup(text, 0, "3DFACE");
        WriteDxfGroup(text, 8, "0");  // the layer
        WriteDxfGroup(text, 62, triangle.object);
        for (int corner = 0; corner < 4; ++corner) {  // a face has four: the last one twice
            const Vector3& place = triangle.coordinates[std::min(corner, 2)];
            WriteDxfGroup(text, 10 + corner, place.x);
            WriteDxfGroup(text, 20 + corner, place.y);
            WriteDxfGroup(text, 30 + corner, place.z);
        }
    }
    return kPlugInDone;
}

}  // namespace

int32_t ExportDxf(const FileFormatMessage& message) {
    ExportHeader header{.layout = 2};
    if (const int32_t result = BeginSoundExport(&header, FileName(message.file))) return result;
    gUserSuite->ProgressText(ListText(kWritingText, FileName(message.file)).c_str());
    std::string text = "0\nSECTION\n2\nENTITIES\n";
    const int32_t result = WriteDxfFaces(text);
    text += "0\nENDSEC\n0\nEOF\n";
    gUserSuite->EndProgress();
    gSuite3D->EndExport();
    if (result || WriteTextFile(MakeFilePath(message.file), text)) return result;
    return TellNotWritten(kNotWrittenText, FileName(message.file));
}
