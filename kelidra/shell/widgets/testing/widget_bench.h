// For tests: a scene with plain templates for all widgets, a column of tabs at the left and a menu for their panels at
// (400, 50), worked by a mouse through the real pointer gadget and the real drawing. One unit is one pixel.
#pragma once

#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/soft_device.h"
#include "kelidra/shell/gadgets/camera_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/ui/input.h"

namespace kelidra {

struct ListeningGadget : CGadget {
    using CGadget::CGadget;
    int HandleEvent(EventCode code, const void* data, void*) override {
        if (code == kEventFacePicture) return picture(data);
        reports.push_back(*static_cast<const WidgetEvent*>(data));
        return 0;
    }
    std::vector<WidgetEvent> reports;
    std::function<int(const void*)> picture;
};

struct WidgetBench : SoftDevice {
    static constexpr int kPanelLeft = 400, kPanelTop = 50, kRow = 40, kWidth = 256;

    struct Rectangle {
        const char* name;
        float left, top, width, height;
    };

    WidgetBench() : SoftDevice(800, 600) {
        view.windowed = false;  // there is no window: the pointer's place on the screen counts
        pointer = CreatePointerGadget(gadgets, &scene, nullptr);
        pointer->Activate();
        pointer->cameraGadget->camera->SetAngles(0, kEngineTurn / 2, 0);
        view.RenderFrame();
        pointer->cameraGadget->offset = {0, 0, -view.focal};
        pointer->cameraGadget->target = {-400, -300, 0};

        const Rectangle plate = {"plate", 0, 0, kWidth, kRow}, cursor = {"Repere", -6, 10, 12, 20};
        for (WidgetStyle& style : preset.styles) style = Template({plate});
        preset[WidgetType::Title] = Template({{"titre", 0, 0, kWidth, kRow}, {"close", 216, 0, 40, kRow}});
        for (const WidgetType type : {WidgetType::Slider, WidgetType::Picker, WidgetType::Edit}) {
            preset[type] = Template({{"Picker", 0, 0, 200, kRow}, cursor});
        }
        preset[WidgetType::Combo] = Template({plate, {"Right", 0, 0, 40, kRow}, {"Left", 216, 0, 40, kRow}});
        preset[WidgetType::PickRgb] = Template({{"pick-rvb", 0, 0, 200, 20}, {"pick-lum", 0, 20, 200, 20}});
        preset[WidgetType::Bitmap] = Template({{"picture", 0, 0, kWidth, kWidth}});

        hook.position = {-kPanelLeft, -kPanelTop, 0};
        panels = new CMenuGadget(&gadgets, kSubPanelMenu, preset);
        panels->keepShown = false;
        panels->SetHook(&hook);
        tabs = new CMenuGadget(&gadgets, kTabMenu, preset);
        tabs->subMenuTarget = panels;
        tabs->SetCircle({}, {0, 0, -200}, {-10, -kPanelTop, 0});
        panels->Activate();
        tabs->Activate();
    }
    ~WidgetBench() { gadgets.DeleteAll(); }

    // The first rectangle gives the size, and carries the caption.
    WidgetStyle Template(std::initializer_list<Rectangle> rectangles) {
        const Rectangle& first = *rectangles.begin();
        CMaterial* material = gMaterialTable.Allocate();
        material->SetTexture(PlainTexture(first.width, first.height, {0, 0, 0}));
        material->values.flags |= kMaterialTextured | kMaterialTwoSided;
        const int slot = gMaterialTable.IndexOf(material);

        auto mesh = std::make_shared<CMesh>();
        mesh->parts = {{.name = "root"}, {.name = "dummy", .position = {0, -first.height, 0}, .parent = 0}};
        for (const Rectangle& r : rectangles) {
            const int part = mesh->parts.size(), v = mesh->vertices.size(), f = mesh->faces.size();
            const float x0 = -r.left, x1 = x0 - r.width, y0 = -r.top, y1 = y0 - r.height, z = 0.1f * (part - 2);
            mesh->parts.push_back(
                {.name = r.name, .firstVertex = v, .vertexCount = 4, .firstFace = f, .faceCount = 2, .parent = 0});
            mesh->vertices.insert(mesh->vertices.end(), {{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}});
            mesh->faces.push_back({slot, part, false, {v, v + 2, v + 1}, {{{0, 0}, {1, 1}, {1, 0}}}});
            mesh->faces.push_back({slot, part, false, {v, v + 3, v + 2}, {{{0, 0}, {0, 1}, {1, 1}}}});
        }
        mesh->LinkParts();
        CSceneObject* object = scene.ObjectAt(scene.AddObject(CSceneObject::Create(mesh)));
        scene.HideObject(object);
        return {object, slot};
    }

    // Presses are offered to the menus as the explorer does it.
    void Frames(int count = 3) {
        for (int i = 0; i < count; ++i) {
            gadgets.Frame(now += CGadgetManager::kTickMilliseconds);
            for (const MouseButton button : {MouseButton::Left, MouseButton::Right}) {
                if (pointer->Pressed(button) && !panels->HandlePointer(pointer->pick, pointer->pressPoint, button)) {
                    tabs->HandlePointer(pointer->pick, pointer->pressPoint, button);
                }
            }
            view.RenderFrame();
        }
    }
    void Settle() { Frames(22); }

    void Mouse(host::HostInput::Kind kind, host::POINT place, MouseButton button = MouseButton::Left) {
        const bool left = button == MouseButton::Left;
        host::PutInput({.kind = kind, .place = place, .button = left ? 0 : 1});
        if (kind == host::HostInput::Down) gadgets.ButtonDown(left ? kLeftButtonBit : kRightButtonBit);
        if (kind != host::HostInput::Move) pointer->ButtonChangedAt(place);
    }
    void Click(host::POINT place) {  // down and up within one frame
        Mouse(host::HostInput::Down, place);
        Mouse(host::HostInput::Up, place);
        Frames();
    }
    void Drag(host::POINT from, host::POINT to, MouseButton button = MouseButton::Left) {
        for (const auto& [kind, place] :
             {std::pair(host::HostInput::Down, from), {host::HostInput::Move, to}, {host::HostInput::Up, to}}) {
            Mouse(kind, place, button);
            Frames();
        }
    }
    static host::POINT InRow(int row, int x, int y = kRow / 2) { return {kPanelLeft + x, kPanelTop + row * kRow + y}; }

    CaughtMessages messages;
    WidgetPreset preset;
    CTransformNode& hook = Template({{"hook", 0, 0, 1, 1}}).templateObject->Root();
    CGadgetManager gadgets;
    ListeningGadget* owner = new ListeningGadget(&gadgets, "Tamrik");
    CPointerGadget* pointer = nullptr;
    CMenuGadget *tabs = nullptr, *panels = nullptr;
    uint32_t now = 0;
};

}  // namespace kelidra
