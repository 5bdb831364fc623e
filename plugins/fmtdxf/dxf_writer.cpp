#include "plugins/fmtdxf/dxf_writer.h"

#include <cmath>

#include "macshim/toolboxui/toolboxui.h"
#include "plugins/fmtdxf/texts.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/text_writing.h"

namespace {

void AppendReal(std::string& text, int code, float number) {
    char digits[64];
    const auto end =
        std::to_chars(digits, digits + sizeof digits, std::isfinite(number) ? number : 0, std::chars_format::fixed, 6);
    AppendLine(text, code);
    AppendLine(text, std::string_view(digits, end.ptr));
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
        AppendLine(text, "0\n3DFACE\n8\n0\n62\n", triangle.object);
        for (int corner = 0; corner < 4; ++corner) {  // a face has four: the last one twice
            const Vector3& place = triangle.coordinates[std::min(corner, 2)];
            AppendReal(text, 10 + corner, place.x);
            AppendReal(text, 20 + corner, place.y);
            AppendReal(text, 30 + corner, place.z);
        }
    }
    return kPlugInDone;
}

}  // namespace

int32_t ExportDxf(const FileFormatMessage& message) {
    ExportHeader header{.layout = 2};
    if (const int32_t result = gSuite3D->BeginExport(&header)) return result;
    gUserSuite->ProgressText(ListText(kWritingText, FileName(message.file)).c_str());
    std::string text = "0\nSECTION\n2\nENTITIES\n";
    const int32_t result = WriteDxfFaces(text);
    text += "0\nENDSEC\n0\nEOF\n";
    gUserSuite->EndProgress();
    gSuite3D->EndExport();
    if (result || WriteTextFile(MakeFilePath(message.file), text)) return result;
    StopAlert(kNotOpenedAlert, nullptr);
    return kPlugInCancelled;
}
