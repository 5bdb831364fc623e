// Files of documents, named by a reply of a file dialog or a specification.
#pragma once

#include <vector>

#include "classlib/object.h"
#include "macshim/toolbox_types.h"

struct SFReply;

class CDataFile : public CObject {
  public:
    ~CDataFile() override;
    void Specify(const SFReply& reply);  // its name may be a full path
    void Specify(const FSSpec& wanted);
    void Specify(const Str255 name, int16_t volume, int32_t directory);

    const uint8_t* Name() const { return spec.name; }
    int16_t Volume() const { return spec.vRefNum; }
    int32_t Directory() const { return spec.parID; }
    const FSSpec& Spec() const { return spec; }

    bool Exists() const;
    void SetTypeCreator(OSType type, OSType creator);
    void Open(int8_t permission);  // fails with an exception
    bool IsOpen() const { return refNum != 0; }
    std::vector<char> ReadAll();
    void Close();

  private:
    FSSpec spec;
    int16_t refNum = 0;
};

class CResFile : public CDataFile {
  public:
    ~CResFile() override;
    void Open(int8_t permission);
    void MakeCurrent();
    void Update();
    OSType FinderType() const;

  private:
    int16_t resourceFile = -1;
};
