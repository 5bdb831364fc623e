#include "plugins/fmt3dmf/mf3d/objects.h"

#include "plugins/fmt3dmf/mf3d/object_types.h"

void MF3DDisposeObject(MF3DObject* object) {
    if (object) MF3DFindTypeByCode(object->type).dispose(object);
}

void MF3DMetafile::Fields(MF3DFormatOps& io) {
    uint16_t version[] = {1, 0};  // the only one that is written
    io.Values(version[0], version[1], flags);
    io.TocLocation(toc);
    if (io.IsReading()) majorVersion = version[0], minorVersion = version[1];
}

void MF3DTableOfContents::Fields(MF3DFormatOps& io) {
    uint32_t entriesHaveTypes = 1, entrySize = 16;
    io.Value(next);
    io.NewLine();
    io.Value(seeds.reference);
    io.Heading("reference Seed");
    io.Value(seeds.type);
    io.Heading("type Seed");
    io.Values(entriesHaveTypes, entrySize);
    io.Heading("tocEntry type/size");
    const uint32_t count = io.Count(entries.size());
    io.Heading("nEntries");
    for (size_t i = 0; i < count; ++i) {
        Entry& entry = io.ItemAt(entries, i);
        io.Values(entry.referenceID, entry.location);
        Require(entry.referenceID < seeds.reference, kMF3DBadReference);
        if (entriesHaveTypes) io.TypeCode(entry.type);
        io.NewLine();
    }
}
