#include "classlib/files.h"

#include "classlib/failure.h"
#include "macshim/toolbox.h"

CDataFile::~CDataFile() {
    Close();
}

void CDataFile::Specify(const SFReply& reply) {
    Specify(reply.fName, reply.vRefNum, 0);
}

void CDataFile::Specify(const FSSpec& wanted) {
    Specify(wanted.name, wanted.vRefNum, wanted.parID);
}

void CDataFile::Specify(const Str255 name, int16_t volume, int32_t directory) {
    Close();
    // The name of a file that does not exist yet is as good.
    const OSErr err = FSMakeFSSpec(volume, directory, name, &spec);
    if (err != noErr && err != fnfErr) FailOSErr(err);
}

bool CDataFile::Exists() const {
    FInfo info;
    return FSpGetFInfo(&spec, &info) == noErr;
}

// A new file takes them; on this host an existing one has the type of its extension.
void CDataFile::SetTypeCreator(OSType type, OSType creator) {
    if (!Exists()) FailOSErr(FSpCreate(&spec, creator, type, 0));
}

void CDataFile::Open(int8_t permission) {
    Close();
    FailOSErr(FSpOpenDF(&spec, permission, &refNum));
}

std::vector<char> CDataFile::ReadAll() {
    int32_t length = 0;
    FailOSErr(GetEOF(refNum, &length));
    FailOSErr(SetFPos(refNum, fsFromStart, 0));
    std::vector<char> data(length);
    int32_t read = length;
    const OSErr err = FSRead(refNum, &read, data.data());
    if (err != eofErr) FailOSErr(err);
    data.resize(read);
    return data;
}

void CDataFile::Close() {
    if (refNum) FSClose(refNum);
    refNum = 0;
}

CResFile::~CResFile() {
    if (resourceFile > 0) CloseResFile(resourceFile);
}

void CResFile::Open(int8_t permission) {
    resourceFile = HOpenResFile(Volume(), Directory(), Name(), permission);
    if (resourceFile < 0) Failure(ResError(), 0);
}

void CResFile::MakeCurrent() {
    UseResFile(resourceFile);
}

void CResFile::Update() {
    UpdateResFile(resourceFile);
    FailOSErr(ResError());
}

OSType CResFile::FinderType() const {
    return FileTypeOf(Name());
}
