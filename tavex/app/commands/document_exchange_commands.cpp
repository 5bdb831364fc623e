// Motion that comes from other programs and goes to them, and the scene for an outside renderer.
#include <iomanip>
#include <sstream>

#include "classlib/application.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/host_names.h"
#include "platform/streams.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/interchange/bvh_motion.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/animation/stoppable_change.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

using enum CommandRow::Needs;

// The path is empty when the user cancelled.
std::string AskForExport(TUIDoc& document, std::string_view extension, OSType type) {
    SFReply reply;
    AskExportFileName(&document, reply, extension, type);
    gApplication->UpdateWindows();
    return reply.good ? WindowsText(reply.fName) : std::string();
}

// ---- Motion ----

void TellOfUnknownJoints(const BvhMotion& motion) {
    constexpr int16_t kUnknownJoint = 63;
    std::string names;
    for (const std::string& name : motion.UnknownJoints()) {
        constexpr size_t kRoomInAlert = 100;  // characters
        const bool fits = names.size() + name.size() <= kRoomInAlert;
        names += (names.empty() ? "" : ", ") + (fits ? name : "...");
        if (!fits) break;
    }
    if (!names.empty()) ShowWarningText(MessageText(kUnknownJoint, names));
}

void KeyEveryFrame(const figure& body) {
    for (actor* part : body.actors) ActorKeyRange(part, 0, body.scene->animController->LastFrame());
}

// ---- The scene for a renderer ----

void WriteScene(std::FILE* file, TUIDoc& document, std::string_view name) {
    camera& eye = *document.currentCamera;
    ViewRect view;
    document.GetViewRect(&view);
    const int width = std::max(view.Width(), 1), height = std::max(view.Height(), 1);
    const double aspect = double(width) / height;
    std::fprintf(file, "##RenderMan RIB-Structure 1.0\n##Scene Saved\n##Creator Tavex 1.0\n##Frames 1\nversion 3.03\n");
    std::fprintf(file, "Format %d %d 1.0\nFrameAspectRatio %f\n", width, height, aspect);
    if (const float focal = eye.FocalFactor()) {
        const double widest = 2 * std::atan(0.5 / focal) * 180 / kPi;  // from the left to the right edge
        std::fprintf(file, "ScreenWindow [%f %f %f %f]\n", -1.0, 1.0, -1 / aspect, 1 / aspect);
        std::fprintf(file, "Projection \"perspective\"  \"fov\" [%f] \n", widest);
    } else {
        const Vector3 across = eye.Unproject(float(view.right), 0, 0) - eye.Unproject(float(view.left), 0, 0);
        const double half = std::sqrt(Dot(across, across)) / 2;
        std::fprintf(file, "ScreenWindow [%f %f %f %f]\n", -half, half, -half / aspect, half / aspect);
        std::fprintf(file, "Projection \"orthographic\"\n");
    }
    std::fprintf(file, "Clipping .01 1000.0 \nFrameBegin 1\n");

    // Seen from the eye, with the depth growing away from it.
    Matrix4 toEye, mirror;
    MatrixScale(1, 1, -1, mirror);
    toEye = AffineProduct(eye.InverseWorldMatrix(), mirror);
    MatrixTranslateBy(toEye, 0, 0, MatrixTransformPoint(eye.EyePoint(), eye.InverseWorldMatrix()).z, toEye);
    std::fprintf(file, "Transform [");
    for (int i = 0; i < 16; ++i) std::fprintf(file, i ? " %f" : "%f", toEye[i]);
    std::fprintf(file, "]\n");

    for (light* source : document.lights) source->WriteRib(file);
    std::fprintf(file, "WorldBegin\nOrientation \"inside\"\nShadingInterpolation \"smooth\" \n");
    std::fprintf(file, "Surface \"matte\"  \"Ka\" [0.0] \"Kd\" [1.0]\nAttributeBegin\n");
    std::fprintf(file, "Attribute \"identifier\" \"name\" [%s]\n",
                 (std::ostringstream() << std::quoted(name)).str().c_str());
    const auto writeObjects = [&](const PointerListOf<actor>& actors) {
        for (actor* object : actors)
            if (!MakesItsShape(*object)) object->WriteRib(file);  // lights, magnets and paths are in no picture
    };
    writeObjects(document.actors);
    for (figure* body : document.figures)
        if (body->IsDisplayOn()) writeObjects(body->actors);
    std::fprintf(file, "AttributeEnd\nWorldEnd\nFrameEnd\n");
}

bool HasCamera(const TUIDoc& document, const DocumentCommand&) {
    return document.currentCamera;
}

constexpr CommandRow kCommands[] = {
    {cmdImportMotion, Still | Figure | ForWearer,
     [](TUIDoc& document, auto& command) { document.ImportBVH(*command.whom.Figure()); }},
    {cmdExportMotion, Still | Figure | ForWearer,
     [](TUIDoc& document, auto& command) { document.ExportBVH(*command.whom.Figure()); }},
    {cmdExportRib, Still, [](TUIDoc& document, auto&) { document.ExportRIB(); }, 0, nullptr, HasCamera},
};

}  // namespace

void TUIDoc::ImportBVH(figure& person) {
    CFileChooser chooser({'BVH '});
    if (!chooser.AskOpenFile("Import BVH motion")) return;
    const std::string text = host::ReadWholeFile(chooser.ChosenPath()).value_or("");
    const std::string name(NameIn(chooser.ChosenPath()));
    BvhMotion motion;
    if (const int16_t problem = motion.Read(text, false)) ShowWarningText(MessageText(problem, name));
    if (motion.FrameCount() == 0) return;
    // Skeletons of some programs look along x.
    constexpr int16_t kAxesQuestion = 148, kSwap = 2, kCancel = 3;
    const int16_t answer = ShowAlert(kAxesQuestion, AlertSign::Question);
    if (answer == kCancel) return;
    if (answer == kSwap) motion.Read(text, true);
    bool isApplied = false;
    const auto apply = [&, isContinuous = VLIsAltDown()] { isApplied = person.ApplyMotion(&motion, isContinuous); };
    if (!RunStoppable(*this, name, apply)) return;
    if (isApplied) TellOfUnknownJoints(motion);
    FinishChange(*this);
}

// The figure keeps a key at every frame, which Undo takes away. Its chains are plain keys while the motion is written.
void TUIDoc::ExportBVH(figure& person) {
    const std::string path = AskForExport(*this, ".bvh", 'BVH ');
    if (path.empty()) return;
    const bool hasChains = std::ranges::any_of(person.chains, [](const auto& chain) { return chain->IsOn(); });
    std::string text;
    const auto write = [&] {
        KeyEveryFrame(person);
        if (hasChains) person.BakeAllChains(false);
        text = WriteBvh(person);
        if (hasChains) person.BakeAllChainsFromOff(false);
    };
    if (!RunStoppable(*this, std::string(NameIn(path)), write)) return;
    FinishChange(*this);
    if (ReplaceTextFile(path, text)) return;
    const host::DWORD error = host::GetLastError();
    TakeBackUndoStep();
    host::SetLastError(error);
    ShowNotWritten(path);
}

void TUIDoc::ExportRIB() {
    if (!currentCamera) return;
    const std::string path = AskForExport(*this, ".rib", 'RIB ');
    if (path.empty()) return;
    SetWatchCursor();
    const std::unique_ptr<FILE, decltype(&fclose)> stream(std::tmpfile(), &fclose);
    std::string text;
    if (stream) {
        WriteScene(stream.get(), *this, NameIn(path));
        text.resize(size_t(std::ftell(stream.get())));
        std::rewind(stream.get());
        text.resize(std::fread(text.data(), 1, text.size(), stream.get()));
    }
    if (!ReplaceTextFile(path, host::HostSpelling(text))) ShowNotWritten(path);
    DoCommand(cmdEvaluateRedraw);
    InitCursor();
}

constinit const std::span<const CommandRow> kExchangeCommands = kCommands;
