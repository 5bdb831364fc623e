// What can go wrong with a metafile. Inside the library a failure is thrown; its interface answers with the code.
#pragma once

#include <cstdint>
#include <new>

enum MF3DError : int32_t {
    kMF3DNoError = 0,
    kMF3DNoMoreObjects = 12000,
    kMF3DOutOfMemory = 12002,
    kMF3DNoObjects = 12003,  // in a text file
    kMF3DMalformed = 12004,  // also: the data has ended
    kMF3DBodyNotUsedUp = 12005,
    kMF3DSecondLabel = 12006,
    kMF3DNotFound = 12007,  // a type, a name or a label
    kMF3DNoOpeningQuote = 12008,
    kMF3DOddHexDigits = 12009,
    kMF3DNoSuchKeyword = 12010,
    kMF3DNoSuchForm = 12011,
    kMF3DNotAReference = 12013,
    kMF3DTargetNotFound = 12014,
    kMF3DBadCustomType = 12016,
    kMF3DTooManyIndices = 12018,
    kMF3DNoCorners = 12019,
    kMF3DNoEdges = 12020,
    kMF3DCornerWithoutFaces = 12021,
    kMF3DOrderTooLow = 12022,
    kMF3DTooFewPoints = 12023,
    kMF3DNoContours = 12024,
    kMF3DTooFewVertices = 12025,
    kMF3DEmptyImage = 12026,
    kMF3DEndedInside = 12027,  // a container or a group
    kMF3DNoOpenGroup = 12028,
    kMF3DNoOpenObject = 12029,
    kMF3DLargerThanContainer = 12030,
    kMF3DCannotFormat = 12031,  // a number that is none
    kMF3DBadReference = 12032,
    kMF3DReferenceUsedTwice = 12033,
    kMF3DLabelUsedTwice = 12034,
    kMF3DNoGroupObject = 12035,
    kMF3DCannotOpen = 12036,
    kMF3DEndOfFile = 12037,
    kMF3DCannotRead = 12038,
    kMF3DCannotWrite = 12039,  // the host's last error tells why
    kMF3DExportNotEnded = 12042,
    kMF3DPositionTooLarge = 12047,
    kMF3DUnsignedTooLarge = 12049,  // for text
    kMF3DSignedTooLarge = 12050,
    kMF3DOldVersionRefused = 12051,
    kMF3DNewVersionRefused = 12053,
    kMF3DOtherForm = 12054,  // an object of unknown type cannot be translated
};

struct MF3DFailure {
    MF3DError code = kMF3DMalformed;
};

inline void Require(bool holds, MF3DError code) {
    if (!holds) throw MF3DFailure{code};
}

// Passes on the result of a call of the interface.
inline void Check(MF3DError code) {
    Require(!code, code);
}

template <typename Work>
MF3DError ResultOf(Work&& work) {
    try {
        work();
    } catch (const MF3DFailure& failure) {
        return failure.code;
    } catch (const std::bad_alloc&) {
        return kMF3DOutOfMemory;
    }
    return kMF3DNoError;
}
