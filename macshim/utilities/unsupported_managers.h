// Managers that have no counterpart in this system. Programs written for them compile and run: the calls take whatever
// arguments they are given, do nothing and answer a fixed result, mostly success.
#pragma once

#include "macshim/utilities/system.h"

constexpr OSErr editionMgrInitErr = -450, errAEDescNotFound = -1701, errAEHandlerNotFound = -1717;

// Reports its name to the debugger.
template <OSErr result>
struct UnsupportedCall {
    const char* report;
    OSErr operator()(auto&&...) const {
        DebugStr(report);
        return result;
    }
};

template <OSErr result>
struct SilentCall {
    OSErr operator()(auto&&...) const { return result; }
};

// Alias Manager
inline constexpr UnsupportedCall<noErr> ResolveAlias{" ResolveAlias"}, NewAlias{" NewAlias"},
    ResolveAliasFile{" ResolveAliasFile"}, NewAliasMinimal{" NewAliasMinimal"};
inline constexpr UnsupportedCall<paramErr> GetAliasInfo{" GetAliasInfo"}, MatchAlias{" MatchAlias"},
    UpdateAlias{" UpdateAlias"};

// Apple Event Manager
inline constexpr UnsupportedCall<noErr> AECreateDesc{" AECreateDesc"}, AECoerceDesc{" AECoerceDesc"},
    AEDisposeDesc{" AEDisposeDesc"}, AECreateList{" AECreateList"}, AECountItems{" AECountItems"},
    AEPutPtr{" AEPutPtr"}, AEPutDesc{" AEPutDesc"}, AEGetNthPtr{" AEGetNthPtr"}, AEGetNthDesc{" AEGetNthDesc"},
    AEPutParamPtr{" AEPutParamPtr"}, AEPutParamDesc{" AEPutParamDesc"}, AEGetParamPtr{" AEGetParamPtr"},
    AEGetParamDesc{" AEGetParamDesc"}, AEDeleteParam{" AEDeleteParam"}, AEGetAttributePtr{" AEGetAttributePtr"},
    AEGetAttributeDesc{" AEGetAttributeDesc"}, AEPutAttributePtr{" AEPutAttributePtr"},
    AEPutAttributeDesc{" AEPutAttributeDesc"}, AECreateAppleEvent{" AECreateAppleEvent"}, AESend{" AESend"},
    AEProcessAppleEvent{" AEProcessAppleEvent"}, AESuspendTheCurrentEvent{" AESuspendTheCurrentEvent"},
    AEResumeTheCurrentEvent{" AEResumeTheCurrentEvent"}, AESetTheCurrentEvent{" AESetTheCurrentEvent"},
    AESetInteractionAllowed{" AESetInteractionAllowed"}, AEInteractWithUser{" AEInteractWithUser"},
    AEInstallCoercionHandler{" AEInstallCoercionHandler"};
inline constexpr SilentCall<noErr> AEInstallEventHandler;
inline constexpr SilentCall<errAEHandlerNotFound> AERemoveEventHandler, AEGetEventHandler;

// Apple Event object support
inline constexpr UnsupportedCall<noErr> AEResolve{" AEResolve - Not Supported, System 7"},
    AEObjectInit{" AEObjectInit - Not Supported, System 7"},
    AEInstallObjectAccessor{" AEInstallObjectAccessor - Not Supported, System 7"},
    CreateObjSpecifier{" CreateObjSpecifier - Not Supported, System 7"},
    CreateOffsetDescriptor{" CreateOffsetDescriptor - Not Supported, System 7"},
    CreateCompDescriptor{" CreateCompDescriptor - Not Supported, System 7"};

// Apple Event Manager
inline constexpr UnsupportedCall<noErr> BuildBDS{" BuildBDS"};

// AppleTalk
inline constexpr UnsupportedCall<noErr> PGetAppleTalkInfo{" PGetAppleTalkInfo"}, PKillNBP{" PKillNBP"},
    PLookupName{" PLookupName"}, PRegisterName{" PRegisterName"}, PRemoveName{" PRemoveName"},
    PSendRequest{" PSendRequest"}, GetBridgeAddress{" GetBridgeAddress"}, GetNodeAddress{" GetNodeAddress"},
    MPPOpen{" MPPOpen"}, NBPExtract{" NBPExtract"}, POpenATPSkt{" POpenATPSkt"}, PCloseATPSkt{" PCloseATPSkt"},
    ATPLoad{" ATPLoad"}, ATPOpenSocket{" ATPOpenSocket"}, NBPLookup{" NBPLookup"}, NBPRegister{" NBPRegister"},
    NBPRemove{" NBPRemove"};
inline constexpr UnsupportedCall<noErr> NBPSetEntity{" NBPSetEntity"}, NBPSetNTE{" NBPSetNTE"};

// Help Manager
inline constexpr SilentCall<noErr> HMGetHelpMenuHandle, HMShowBalloon, HMRemoveBalloon, HMGetIndHelpMsg;
inline constexpr SilentCall<noErr> HMGetBalloons, HMIsBalloon;

// Font Manager
inline constexpr SilentCall<noErr> FMSwapFont, FTChoose;

// Component Manager
inline constexpr UnsupportedCall<noErr> CloseComponent{" CloseComponent"};

// Drag Manager
inline constexpr UnsupportedCall<noErr> InstallReceiveHandler{" InstallReceiveHandler"},
    RemoveReceiveHandler{" RemoveReceiveHandler"}, InstallTrackingHandler{" InstallTrackingHandler"},
    RemoveTrackingHandler{" RemoveTrackingHandler"}, GetDragAttributes{" GetDragAttributes"},
    GetDragMouse{" GetDragMouse"}, CountDragItems{" CountDragItems"},
    GetDragItemReferenceNumber{" GetDragItemReferenceNumber"}, ShowDragHilite{" ShowDragHilite"},
    HideDragHilite{" HideDragHilite"}, GetFlavorFlags{" GetFlavorFlags"}, GetFlavorDataSize{" GetFlavorDataSize"},
    GetFlavorData{" GetFlavorData"};

// Edition Manager
inline constexpr UnsupportedCall<memFullErr> InitEditionPackVersion{" InitEditionPack"};
inline constexpr UnsupportedCall<editionMgrInitErr> NewSection{" NewSection"}, RegisterSection{" RegisterSection"},
    UnRegisterSection{" UnRegisterSection"}, IsRegisteredSection{" IsRegisteredSection"},
    AssociateSection{" AssociateSection"}, CreateEditionContainerFile{" CreateEditionContatinerFile"},
    DeleteEditionContainerFile{" DeleteEditionContainterFile"}, OpenEdition{" OpenEdition"},
    OpenNewEdition{" OpenNewEdition"}, CloseEdition{" CloseEdition"}, EditionHasFormat{" EditionHasFormat"},
    ReadEdition{" ReadEdition"}, WriteEdition{" WriteEdition"}, SetEditionFormatMark{" SetEditionFormatMark"},
    GetEditionInfo{" GetEditionInfo"}, GoToPublisherSection{" GoToPublisherSection"},
    GetLastEditionContainerUsed{" GetLastEditionContainerUsed"}, NewSubscriberDialog{" NewSubscriberDialog"},
    NewPublisherDialog{" NewPublisherDialog"}, NewPublisherExpDialog{" NewPublisherExpDialog"},
    SectionOptionsDialog{" SectionOptionsDialog"}, SectionOptionsExpDialog{" SectionOptionsExpDialog"};

// Image Compression Manager
inline constexpr UnsupportedCall<noErr> CDSequenceEnd{" CDSequenceEnd"},
    CompressSequenceBegin{" CompressSequenceBegin"}, CompressSequenceFrame{" CompressSequenceFrame"},
    DecompressImage{" DecompressImage"}, FCompressImage{" FCompressImage"},
    GetMaxCompressionSize{" GetMaxCompressionSize"}, MakeFilePreview{" MakeFilePreview"},
    DisposeCodecNameList{" DisposeCodecNameList"}, GetCodecInfo{" GetCodecInfo"}, GetCodecNameList{" GetCodecNameList"};
inline constexpr UnsupportedCall<noErr> SFPGetFilePreview{" SFPGetFilePreview"};

// Movie Toolbox
inline constexpr UnsupportedCall<noErr> AddMovieResource{" AddMovieResource"}, CloseMovieFile{" CloseMovieFile"},
    CreateMovieFile{" CreateMovieFile"}, EnterMovies{" EnterMovies"}, GetMoviePict{" GetMoviePict"},
    GetMoviesError{" GetMoviesError"}, GetMovieTime{" GetMovieTime"}, GetMovieTimeScale{" GetMovieTimeScale"},
    MCDoAction{" MCDoAction"}, MCIsPlayerEvent{" MCIsPlayerEvent"},
    MCSetControllerBoundsRect{" MCSetControllerBoundsRect"}, NewMovieController{" NewMovieController"},
    NewMovieFromFile{" NewMovieFromFile"}, NewMovieTrack{" NewMovieTrack"}, OpenMovieFile{" OpenMovieFile"},
    AddMediaSample{" AddMediaSample"}, BeginMediaEdits{" BeginMediaEdits"}, EndMediaEdits{" EndMediaEdits"},
    GetMediaDuration{" GetMediaDuration"}, InsertMediaIntoTrack{" InsertMediaIntoTrack"},
    NewTrackMedia{" NewTrackMedia"};
inline constexpr UnsupportedCall<noErr> ClearMoviesStickyError{" ClearMoviesStickyError"},
    DisposeMovie{" DisposeMovie"}, ExitMovies{" ExitMovies"}, GetMovieBox{" GetMovieBox"}, SetMovieBox{" SetMovieBox"},
    SetMovieTimeValue{" SetMovieTimeValue"};

// PPC Toolbox
inline constexpr UnsupportedCall<noErr> PPCBrowser{" PPCBROWSER"};

// Sound Manager
inline constexpr UnsupportedCall<noErr> SndDoCommand{" SndDoCommand"}, SndNewChannel{" SndNewChannel"},
    SndDisposeChannel{" SndDisposeChannel"}, SndPlay{" SndPlay"};

// Standard Compression
inline constexpr UnsupportedCall<noErr> OpenStdCompression{" OpenStdCompression"};

// Terminal Manager
inline constexpr SilentCall<noErr> TMChoose;
inline constexpr UnsupportedCall<noErr> TMSetSelection{" TMSetSelection"};

// Text Services Manager
inline constexpr UnsupportedCall<noErr> InitTSMAwareApplication{" InitTSMAwareApplication"},
    CloseTSMAwareApplication{" CloseTSMAwareApplication"}, NewTSMDocument{" NewTSMDocument"},
    DeleteTSMDocument{" DeleteTSMDocument"}, ActivateTSMDocument{" ActivateTSMDocument"},
    DeactivateTSMDocument{" DeactivateTSMDocument"}, FixTSMDocument{" FixTSMDocument"},
    UseInputWindow{" UseInputWindow"};
inline constexpr UnsupportedCall<noErr> TSMEvent{" TSMEvent"}, TSMMenuSelect{" TSMMenuSelect"},
    SetTSMCursor{" SetTSMCursor"};

// Numerics
inline constexpr UnsupportedCall<noErr> cstr2dec{" cstr2dec"}, elems68k{" elems68k"}, x80tox96{" x80tox96"},
    x96tox80{" x96tox80"}, x80told{" x80told"};

// These set their results.
inline OSErr AESizeOfParam(const void* event, OSType keyword, OSType* type, Size* size) {
    *size = 0;
    return errAEDescNotFound;
}
inline OSErr AEGetInteractionAllowed(int8_t* level) {
    *level = 0;
    return noErr;
}
void SetSoundVol(int16_t level);  // kept, without effect
void GetSoundVol(int16_t* level);
