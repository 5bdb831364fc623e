// The blocks of scene files, each read and written by the source of its name: actor_blocks, channel_blocks,
// channel_kind_blocks, key_blocks, figure_blocks, inline_geometry, material_blocks, document_block,
// camera_light_blocks, render_settings_blocks. The writers that the scene's classes declare are in the same sources.
#pragma once

#include <string_view>

#include "tavex/base/pointer_list.h"
#include "tavex/fileformat/keyword_reader.h"
#include "tavex/fileformat/scene_writer.h"

class CAnimController;
class CChannel;
class CSceneRenderer;
class camera;
class figure;
class light;
struct GeomMesh;
struct IllustrationParms;
struct KnownThing;
struct MaterialRecord;

// ---- Actors ----

// The block of an actor, prop, camera or light, whose name has been read. Null when the mode leaves it out.
actor* ReadActorBlock(SceneReader& in, std::string_view keyword, std::string name);
// A camera or light that was deleted, as new scenes have it. Null when they have none of that name.
actor* ReadStandardView(CUniverse& scene, std::string_view keyword, std::string_view name);
// An actor by the name that the file gives it, whatever it is called by now.
actor* LookupReadActor(const SceneReader& in, std::string_view name);
// Of one kind: "camera", "light", "actor".
actor* LookupNamed(const SceneReader& in, std::string_view kind, std::string_view name);

// What a light or camera of a set hangs on: the scene, or that part of who is chosen. Null for all else.
actor* CarrierInScene(const CUniverse& scene, std::string_view name);

bool ReadActorKeyword(SceneReader& in, std::string_view word, actor& object);
void ReadCameraBlock(SceneReader& in, camera& object);
void ReadLightBlock(SceneReader& in, light& object);
std::string_view KeywordOf(const actor& object);

// Hands are kept as right ones, for either side: "rThumb2:1" and "lThumb2". Other names stay.
std::string RightToLeftHandName(std::string_view name);
std::string LeftToRightHandName(std::string_view name);

void WriteActorDeclaration(actor& object, SceneWriter& out);  // name and geometry
void WriteActorBodyBlock(actor& object, SceneWriter& out);    // everything else
void WriteFreeDials(SceneWriter& out, actor& object);         // for scenes without what it hangs on
bool IsKeptWith(const actor& object, const actor& other);     // the file that holds the one holds the other, too
// What the file names and doesn't hold: its reader has to know whether something of that name is the same.
void WriteOutsider(SceneWriter& out, std::string_view keyword, const actor& object);
actor* FindOutsider(const CUniverse& scene, const KnownThing& wanted);
// Of the light or camera that is being read: whether it hangs there still, in whosever hand, or else what it hangs on.
bool IsCarrier(const SceneReader& in, const actor& object, std::string_view name);
actor* FindCarrier(const SceneReader& in, std::string_view name);
// For links and goals of IK chains.
bool AreChainsOn(const actor& object);

// Exactly one list holds an actor: that of the scene or that of a figure.
void PlaceInScene(SceneReader& in, actor& object);
void PlaceInCurrentFigure(SceneReader& in, actor& object);

// What was in the list before the file has places there already. Those that the file names come to stand in its order,
// in the places that they have together.
template <typename Item>
void RestoreFileOrder(PointerListOf<Item>& list, std::vector<Item*> named) {
    std::erase_if(named, [&](const Item* item) { return !list.Contains(item); });
    std::vector<int32_t> places;
    for (const Item* item : named) places.push_back(list.IndexOf(item));
    std::ranges::sort(places);
    for (Item* item : named) list.Remove(item);
    for (size_t i = 0; i < places.size(); ++i) list.InsertAt(named[i], places[i]);
}

int DisplayModeNamed(std::string_view word);
void WriteDisplayMode(SceneWriter& out, int mode);

// ---- Channels ----

void ReadChannelsBlock(SceneReader& in, actor& owner);
std::vector<int> ReadKeysBlock(SceneReader& in, CChannel& channel, bool isNew);  // the frames that got keys
void WriteKeysBlock(SceneWriter& out, CChannel& channel);
// Everything that the kind of the channel adds to its block.
bool ReadChannelKindKeyword(SceneReader& in, std::string_view word, CChannel& channel);
void WriteChannelKind(SceneWriter& out, CChannel& channel);

// ---- Meshes and materials ----

GeomMesh* ReadInlineGeometry(SceneReader& in);  // null, with a note, when it is damaged
void WriteInlineGeometry(SceneWriter& out, const GeomMesh& mesh);

void ReadMaterialBlock(SceneReader& in, actor& owner, bool preset);
void ReadMaterialBlock(SceneReader& in, figure& owner, bool preset);
void WriteMaterials(SceneWriter& out, const MaterialRecord* materials, const MaterialRecord* presets);
void ReadTextureInfoBlock(SceneReader& in);
void ReadMatrixBlock(SceneReader& in);
void ReadVertexBlock(SceneReader& in);

// ---- Figures, the document, settings ----

void ReadFigureBlock(SceneReader& in);

void ReadDocBlock(SceneReader& in);
void ReadPlacesInDocBlock(SceneReader& in);  // and no settings
void WriteDocBlock(CUniverse& scene, SceneWriter& out);

void ReadMovieInfoBlock(SceneReader& in);
void WriteMovieInfo(const CAnimController& controller, SceneWriter& out);
void ReadIllustrationParmsBlock(SceneReader& in, IllustrationParms& parms);
void WriteIllustrationParms(const IllustrationParms& parms, SceneWriter& out);
void ReadRenderDefaultsBlock(SceneReader& in);
void WriteRenderDefaults(const CSceneRenderer& renderer, SceneWriter& out);

// ---- Whole files. Each begins with the version and ends with a closing brace. ----

void BeginSceneText(SceneWriter& out);

// Library items: their folders are items of a string list.
std::string LibraryPath(int16_t folderItem, std::string_view subFolder, std::string_view name);
bool AskForFrameRange(CUniverse& scene);                        // for gWriteFrameRange; false when the user cancels
FrameRange FramesToWrite(const CUniverse& scene);               // those of the mode
void WriteClearKeys(SceneWriter& out);                          // the keys of that range give way to those of the file
bool SaveLibraryItem(SceneWriter& out, std::string_view path);  // ends the text; with a preview
