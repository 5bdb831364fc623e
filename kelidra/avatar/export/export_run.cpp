// Turns the avatar into what a chat world takes: its coarse model as packed VRML and, if the settings ask for it, as a
// 3D Studio file, with one picture that holds all its textures.
#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/export/export_3ds.h"
#include "kelidra/avatar/export/vrml_export.h"
#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/files/gzip_file.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/mesh/materials.h"
#include "kelidra/shell/app/world.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/programs.h"

namespace kelidra {
namespace {

constexpr int kAtlasSize = 512;

// Chat servers tell capitals from small letters, so all names are small.
struct ExportFiles {
    std::string textureName, textureFile, vrmlTemp, studioFile, wrlFile;

    ExportFiles(const std::string& chosen, const std::string& packageFolder) {
        const std::string folder = GetFileFolder(chosen), name = host::LowerCase(GetFileName(chosen));
        textureName = ChangeExtension(name, "jpg");
        textureFile = folder + textureName;
        vrmlTemp = folder + ChangeExtension(name, "tmw");
        studioFile = folder + ChangeExtension(name, "3ds");
        wrlFile = packageFolder + ChangeExtension(name, "wrl");
    }
};

CImage PictureOfTexture(CTexture* texture) {
    CImage picture;
    const TextureLock lock(texture);
    if (!lock) return picture;
    picture.Create(texture->width, texture->height, true, 255, 255, 255, 255);
    const R3DFormat format = CTexture::Format();
    if (format == kFormat555 || format == kFormat565) {
        CopyTextureToImage(picture, *texture);
        picture.FillAlpha(255);
    } else if (format == kFormatIndexed || format == kFormat24 || format == kFormat32) {
        ShowWarning({Formatted("SappeFile::Unsuported Format in SaveAvatTex (%d)", static_cast<int>(format))});
    }
    return picture;
}

CImage Shrunk(const CImage& source, int width, int height) {
    CImage small = CImage::CImageSized(width, height);
    if (source.Width() == 2 * width && source.Height() == 2 * height) {
        small.HalveFrom(source);
        return small;
    }
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            small.CopyRect(source, x * source.Width() / width, y * source.Height() / height, x, y, 1, 1);
    return small;
}

void Paste(CImage& sheet, const CImage& source, const CAtlasEntry& entry) {
    const int x = TruncateToInt(entry.x), y = TruncateToInt(entry.y);
    const int width = TruncateToInt(entry.placedWidth), height = TruncateToInt(entry.placedHeight);
    if (source.Width() == width && source.Height() == height) {
        sheet.CopyRect(source, 0, 0, x, y, width, height);
    } else if (!source.IsEmpty()) {
        sheet.CopyRect(Shrunk(source, width, height), 0, 0, x, y, width, height);
    }
}

CImage PaintAtlas(const CExportAtlas& atlas, const TextureEngine& engine) {
    CImage sheet;
    sheet.Create(kAtlasSize, kAtlasSize, true, 255, 0, 255, 255);
    for (const CAtlasEntry& entry : atlas.entries) {
        if (const int own = engine.IndexOfMaterial(entry.material); own >= 0) {
            Paste(sheet, engine.PictureOf(own), entry);
        } else if (const CMaterial* material = gMaterialTable.At(entry.material)) {
            Paste(sheet, PictureOfTexture(material->texture.get()), entry);
        }
    }
    return sheet;
}

bool WriteModels(const CAvatarMakerGadget& maker, const FileSettings& settings, const ExportFiles& files,
                 std::span<const std::string> textureNames, CExportAtlas& atlas, host::FileReplacement& output) {
    if (settings.export3ds) {
        C3dsExporter exporter;
        exporter.SetMemberNames(maker.keyFramer ? &maker.keyFramer->memberNames : nullptr);
        if (!exporter.Export3DS(*maker.model, files.studioFile, files.textureName, textureNames, kAtlasSize, kAtlasSize,
                                atlas, output))
            return false;
    }
    if (!settings.exportVrml) return true;
    CVrmlWriter writer;
    writer.SetGestures(maker.keyFramer);
    return writer.Export(*maker.model, files.vrmlTemp, files.textureName, textureNames, kAtlasSize, kAtlasSize,
                         &atlas) &&
           CompressFileGzip(files.vrmlTemp, output.Begin(files.wrlFile));
}

bool WritePicture(const CImage& picture, const std::string& path, host::FileReplacement& output) {
    const std::optional<std::string> bytes = picture.FileBytes(path);
    return bytes && output.Write(path, *bytes);
}

// Its name comes from the scene file: nothing outside the data folder is started.
void StartUploader(const std::string& dataFolder, const std::string& uploaderName, const std::string& wrlFile) {
    const std::string program = dataFolder + uploaderName;
    if (uploaderName.empty() || uploaderName.find("..") != std::string::npos || !host::FileExists(program.c_str()))
        return;
    host::StartCommand('"' + host::FullPath(program) + "\" \"" + wrlFile + '"', GetFileFolder(wrlFile));
}

}  // namespace

bool FileMan::SaveAvatTex(const std::string& name) {
    const WorldWait wait;
    if (avatarMaker.avatarPath.empty()) return false;
    const ExportFiles files(name, DataFolder() + settings.packageFolder + "\\");

    const auto changeModel = [&](bool coarse) {
        if (!avatarMaker.LoadModel(coarse ? avatarMaker.avatarPath : avatarMaker.modelPath)) return;
        exportNames = coarse;
        ResolveItems();
        assembler.Reassemble();
        avatarMaker.RefreshModel(true);
    };
    changeModel(true);
    CExportAtlas atlas;
    host::FileReplacement output;  // the models fit only the picture that was made with them
    bool written = WriteModels(avatarMaker, settings, files, textureEngine.Names(), atlas, output);
    if (written) {
        for (const auto& package : packages)
            if (package->layer) textureEngine.ComposeLayerNow(*package->layer);
        written = WritePicture(PaintAtlas(atlas, textureEngine), files.textureFile, output) && output.Commit();
    }
    const host::DWORD error = host::GetLastError();
    host::DeleteFileA(files.vrmlTemp.c_str());
    changeModel(!avatarMaker.editingModelLoaded);
    host::SetLastError(error);  // it tells why nothing was written

    if (written && settings.exportVrml) StartUploader(DataFolder(), avatarMaker.uploaderName, files.wrlFile);
    return written;
}

}  // namespace kelidra
