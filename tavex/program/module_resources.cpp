// The texts that the program carries in itself: what is needed before its resource files are open, or without them.
#include <string_view>

#include "platform/modules.h"

namespace {

struct Text {
    int id;
    std::string_view text;
};

constexpr Text kTexts[] = {
    // Of the Toolbox
    {1024, "t"},
    {1025, "\tCtrl+%s"},
    {1026, "Print File"},
    {1027, "Unable to start print job"},
    {1028, "All Files"},
    {1029, "Debug Str"},
    {1030, " Could not find or open ZOVOZUD.OZO or TAVEX.RSR"},
    {1031, "\tShift+Ctrl+%s"},
    {1032, "Out of disk space for printing. Free up some space before trying again."},
    {1033, "\tAlt+Ctrl+%s"},
    {1034, "All Files"},
    {1035,
     "We're unable to initialize printer information because there is no default printer selected. Please select a "
     "default printer in the Printer Control Panel."},

    // Menu items, each after its letter
    {1280, "R"},
    {1281, "P&rint Setup"},
    {1282, "X"},
    {1283, "E&xit"},

    // Why the program cannot start
    {2048, "Initialization Error"},
    {2049, "Windows version must be 3.1 or higher."},
    {2050, "CPU must be Intel 386 or higher."},
    {2051, "Windows must be in enhanced and protected mode."},
    {2052,
     "Windows is currently using a 16-color VGA display driver. Tavex requires that you change to a display driver "
     "that supports 256 or more colors."},
    {2053, "Tavex requires access to the Windows Palette to run properly on 256 color devices."},
    {2054, "Not enough free memory to run Tavex."},
    {2056, "Problem during initialization. Tavex cannot be run."},
    {2176, "Velmorand Tavex"},
    {2177, "TAVEX3.HLP"},

    // Pictures, clipboard, files
    {3200, "\"Cannot empty clipboard!\""},
    {3201, "\"Cannot copy to clipboard!\""},
    {3202, "Cannot create TIFF file!"},
    {3203, "Cannot create Bitmap file!"},
    {3204, "Bitmap must be in RGB or RGBQUAD format, cannot convert!"},
    {3205, "Saving file as: "},
    {3206, "File info"},
    {3207, "%s:  Cannot open"},
    {3208, "%s warning"},
    {3300, "Background image file is corrupt or unknown format.  Did not load file: "},
    {3301, "Background image file is missing. Did not load file: "},
    {3302, "\"The image file is missing or could not be read, did not load file: "},
    {3303, "Tavex\n"},
    {3305, "\"Cannot open clipboard!\""},
    {3306, "\"DIB not available on clipboard!\""},
    {3307, "\"Cannot copy from clipboard!\""},
    {3308, "\"Cannot close clipboard!\""},
    {3309, "Cannot create image file!"},
    {3310, "BMP..."},
    {3311, "TIFF..."},
    {3312, "AVI Footage..."},
    {3400, "Could not find warning/error message to display here."},
    {3401, "Problem creating AVI file."},
    {3402, "Bad AVI compression options.  Please try again and make sure you are using valid options."},
    {3403, "Could not make compressed AVI stream.  May have invalid compression options."},
    {3404, "Problem setting AVI stream format.  May have invalid compression options or unsupported CODEC."},
    {3405, "Internal Error (1) while writing AVI file."},
    {3406, "Internal Error (2) while writing AVI file."},
    {3407, "Error reading Bitmap bits while writing AVI file."},
    {3408, "Error writing chunk to AVI file stream."},
    {3409, "Bad WinPixMap.  Error getting Windows BitMap handle."},
    {3500, "No Device Dependent Bitmaps"},
    {3501, "Tavex4 User Guide.pdf"},
    {3502, "1"},  // Help opens the guide

    // The kinds of files, as dialogs describe them
    {4000, "Tavex 2.0 file        (*.TVR)"},
    {4001, "Tavex 1.0 file        (*.TAV)"},
    {4002, "Tavex 2.0 Pose Library   (*.TV2)"},
    {4003, "Tavex 2.0 Body Library   (*.CR2)"},
    {4004, "Tavex 2.0 Camera Library (*.CM2)"},
    {4005, "Tavex 2.0 Lights Library (*.LT2)"},
    {4006, "Tavex 1.0 Pose Library   (*.TLB)"},
    {4007, "Tavex 1.0 Body Library   (*.BLB)"},
    {4008, "Tavex 1.0 Lights Library (*.LLB)"},
    {4009, "Tavex 1.0 Camera Library (*.CLB)"},
    {4010, "Macintosh PICT file   (*.PCT)"},
    {4011, "Windows Bitmap file   (*.BMP)"},
    {4012, "Tavex bump file       (*.BUM)"},
    {4013, "Tag Image File Format (*.TIF)"},
    {4014, "Windows AVI file      (*.AVI)"},
    {4015, "Tavex 2.0 Plugin      (*.ARP)"},
    {4016, "RenderMan RIB file       (*.RIB)"},
    {4017, "DXF file              (*.DXF)"},
    {4018, "Wavefront OBJ         (*.OBJ)"},
    {4019, "QuickDraw 3DMF        (*.3MF)"},
    {4020, "3D Studio        (*.3DS)"},
    {4021, "NFF               (*.NFF)"},
    {4022, "Text File            (*.TXT)"},
    {4023, "Brasque Text File     (*.VTX)"},
    {4024, "Tavex 3.0 Prop Library  (*.PP2)"},
    {4025, "Tavex 3.0 Hand Library (*.HD2)"},
    {4026, "Tavex 3.0 Hair Library  (*.HR2)"},
    {4027, "Tavex 3.0 Face Library  (*.FC2)"},
    {4028, "Windows WAV file   (*.WAV)"},
    {4029, "Tavex 3.0 file        (*.TV3)"},
    {4030, "BioVision file  (*.BVH)"},
    {4031, "Tavex 3.0 Walk File   (*.TWK)"},
    {4032, "Tavex 3.0 Hierarchy File (*.THI)"},
    {4033, "Tavex 4.0 Script File (*.TVS)"},
    {4034, "Corvisk Object (*.CVK)"},
    {4035, "VRML/HAnim (*.WRL)"},
};

template <size_t... index>
constexpr auto MakeTable(std::index_sequence<index...>) {
    return std::array<host::ModuleResource, sizeof...(index) + 1>{
        {{"STRING", kTexts[index].id, nullptr, kTexts[index].text.data(), uint32_t(kTexts[index].text.size())}...}};
}

}  // namespace

extern "C" __attribute__((visibility("default"))) const std::array<host::ModuleResource, std::size(kTexts) + 1>
    kModuleResources = MakeTable(std::make_index_sequence<std::size(kTexts)>());
