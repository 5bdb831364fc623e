#include "tavex/app/shell/picture_source.h"

#include "classlib/pictures.h"
#include "tavex/base/vlcore/PublicAPI/interface_resources.h"

void ConnectPictureSource() {
    static InterfacePicture picture;
    static host::BITMAPINFOHEADER header;
    gPictureSource.load = [](int id, const host::BITMAPINFOHEADER** description, const void** pixels) {
        picture = LoadInterfacePicture(int16_t(id));
        if (!picture) return -1;
        header = {.biSize = sizeof header,
                  .biWidth = picture.width,
                  .biHeight = -picture.height,  // the first row is the top one
                  .biPlanes = 1,
                  .biBitCount = 32};
        *description = &header;
        *pixels = picture.pixels.data();
        return 0;
    };
    gPictureSource.release = [] { picture = {}; };
}
