// The two scripts of an exported avatar: one walks it to where the browser puts it, the other bends it.
#include "kelidra/avatar/export/vrml_export.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/formatted.h"

namespace kelidra {
namespace {

constexpr const char* kInterface = R"( eventIn SFVec3f set_position
 exposedField SFRotation rotation 0 1 0 0
 exposedField SFInt32 whichChoice 0
 exposedField SFBool isOver FALSE
 exposedField SFTime touchTime 0
 exposedField SFBool isPilot FALSE)";

constexpr const char* kWalking = R"vrml(]{
 #
 Switch {
  whichChoice IS whichChoice
  choice DEF WalkingAvatar Transform { rotation IS rotation
  children [
  DEF AvatarInterpolator PositionInterpolator { key [0,1] keyValue [0 0 0,0 0 0] },
  DEF AvatarScript Script {
  eventIn SFVec3f set_position IS set_position
  eventIn SFVec3f isAt
  eventIn SFBool isActive
  exposedField SFBool isPilot IS isPilot
  field SFBool moveActive FALSE
  field SFBool newMove FALSE
  field SFVec3f curPosition 0 0 0
  field SFVec3f place 0 0 0
  field MFVec3f keyValues[]
  eventOut SFVec3f jump
  eventOut SFTime  startMove
  eventOut SFTime  startWalk
  eventOut SFTime  stopWalk
  eventOut MFVec3f values_changed
  url "vrmlscript:
  function isAt(value){ place = value; }
  function move(timestamp){
   keyValues[0] = place;
   keyValues[1] = curPosition;
   values_changed = keyValues;
   startMove = timestamp;
   startWalk = timestamp;
  }
  function isActive (value, timestamp){
   moveActive = value;
   if ( moveActive == FALSE ){
    if ( newMove ){ newMove = FALSE; move(timestamp); }
    else { stopWalk  = timestamp; }
   }
  }
  function set_position (value, timestamp){
   if(( curPosition[0]==value[0] )&&( curPosition[1]==value[1] )&&( curPosition[2]==value[2] ))
   {return;}
   curPosition = value;
   if(isPilot){
    jump = value;
    startWalk = timestamp;
    stopWalk = timestamp + 1;
    return;
   }
   else if (moveActive)
    newMove = TRUE;
   else
    move(timestamp);
  }
 "}#script
 DEF TimeMove TimeSensor {cycleInterval 1 }
 DEF TimeStop TimeSensor {cycleInterval 0.5 }
 DEF TimeWalk TimeSensor {cycleInterval 1 }
 #)vrml";

constexpr const char* kWalkingRoutes[] = {
    " ROUTE AvatarScript.values_changed TO AvatarInterpolator.set_keyValue",
    " ROUTE TimeMove.fraction_changed TO AvatarInterpolator.set_fraction",
    " ROUTE AvatarInterpolator.value_changed TO WalkingAvatar.set_translation",
    " ROUTE AvatarScript.jump TO WalkingAvatar.set_translation",
    " ROUTE WalkingAvatar.translation_changed TO AvatarScript.isAt",
    " ROUTE TimeMove.isActive TO AvatarScript.isActive",
    " ROUTE AvatarScript.startMove TO TimeMove.set_startTime",
    " ROUTE AvatarScript.startWalk TO TimeWalk.set_startTime",
    " ROUTE AvatarScript.stopWalk  TO TimeWalk.set_stopTime",
    " ROUTE AvatarScript.stopWalk  TO TimeStop.set_startTime",
};

constexpr const char* kEventsProcessed = R"( function eventsProcessed(){
  if(mode==2) Vtx.point.setByVertexTransform(V,vgroups,P,R);
  else VtxTransform();)";

constexpr const char* kStartAndEnd = R"( function Gstart(g,t){
  P[1]=Pc;R=R0;
  if(currG==-1){ts[g].startTime=t;currG=g;nextG=-1;}
  else{ts[currG].stopTime=t;currG=-1;nextG=g;}
  }
 function Gend(b,t){
  if(b==false){
   currG=nextG;
   if(nextG != -1){ts[nextG].startTime=t;nextG=-1;}
   eventsProcessed();
  }
 })";

constexpr const char* kInitialize = R"( function initialize() {
  if (V.length==0){ //prevent twice
   R=R0;
   V=Vtx.point;
   W.length=%zu;
  }
 name=Browser.getName();
 if(name=='ChatBrowser'){
   ver=Browser.getVersion();
   if(ver<4.0)mode=0;      //no eventsProcess
   else if(ver<4.1)mode=1; //eventsProcess ok
   else mode=2;            //setByVertexTransform()
  }
  else if(name=='CosmoPlayer')mode=1; //eventsProcess ok
  eventsProcessed();)";

constexpr const char* kWatched =
    " function Watched(b){ //from VisibilitySensor\n"
    "  if(V.length==0){\n"
    " \t//Browser.print('mibu Watched, not yet initialized');\n"
    "    initialize();\n"
    "  }\n"
    "  watched=b;";

}  // namespace

void CVrmlWriter::WriteProtoHeader(const std::string& nickname) {
    Line("PROTO Avatar [");
    Line(Formatted(" exposedField MFFloat avatarSize[ 0.25 %.4f ]", AvatarHeight));
    Line(" exposedField SFBool isAvatar TRUE");
    if (!gestures.empty()) WriteGestureInterface();
    Lines(kInterface);
    Line(" exposedField SFString nickname " + Quoted(nickname));
    Lines(kWalking);
    routes.assign(std::begin(kWalkingRoutes), std::end(kWalkingRoutes));
}

void CVrmlWriter::WriteGestureInterface() {
    std::string names;
    for (int k = 0; k < std::ssize(gestures); ++k) {
        const bool isEmpty = gestures[k].IsEmpty();
        const std::string name = isEmpty ? "DoNothing" : OnOneLine(GetFileTitle(gestures[k].playback.animation->name));
        Line(Formatted("%s eventIn SFTime set_gesture%d #", isEmpty ? " " : "", k + 1) + name);
        names += (k > 0 ? "," : "") + Quoted(name);
    }
    Line(" exposedField MFString gestureNames [" + names + "]");
}

void CVrmlWriter::WriteWelder() {
    Line("DEF Welder Script {");
    Line(" directOutput TRUE");
    WriteWelderEvents();
    WriteWelderFields();
    Line(" url \"javascript:\n");
    WriteWelderFunctions();
    Line(" \" #url");
    Line("}#sript Welder");
    Route("TOUCH.touchTime TO Welder.Touch");
    Route("vis.isActive TO Welder.Watched");
}

void CVrmlWriter::WriteWelderEvents() {
    Line(" eventIn SFBool Watched");
    Line(" eventIn SFFloat fooEvents");
    for (int k = 0; k < std::ssize(gestures); ++k) Line(Formatted(" eventIn SFTime G%d IS set_gesture%d", k, k + 1));
    Line(" eventIn SFTime Touch");
    Line(" eventIn SFBool Gend");
    for (int r = 0; r < std::ssize(rows); ++r) {
        if (rows[r].positionGestures) Line(Formatted(" eventIn SFVec3f P%d", r));
        if (rows[r].TakesRotations()) Line(" eventIn SFRotation rot_" + rows[r].name);
    }
}

void CVrmlWriter::WriteWelderFields() {
    const auto pivotOf = [&](size_t r) {
        return PositionText(r < rows.size() ? object->nodes[rows[r].part].position : VectorZero);
    };
    Line(" field SFNode Vtx USE PointList");
    Line(" field MFVec3f W []");
    Line(" field MFVec3f V []");
    Line(" field SFVec3f Pc " + pivotOf(1));
    Line(" field MFVec3f P [");
    Line(Formatted("  0 %.4f 0,", 0.01f - AvatarHeight));  // the browser puts the origin at the eyes
    for (size_t r = 1; r < rows.size(); ++r) Line("  " + pivotOf(r));
    Line(" ]#pivots");

    Line(" field MFRotation R0 [");
    for (const VrmlPartEntry& row : rows) Line("  " + RotationText(object->nodes[row.part].rotation) + ",");
    Line(" ]#rotations");
    Line(" field MFRotation R[]");

    Line(" field MFInt32 vgroups[");
    for (const VrmlPartEntry& row : rows) {
        const MeshPart& part = mesh->parts[row.part];
        Line(part.vertexCount > 0
                 ? Formatted("  %d %d %d", row.depth, part.firstVertex, part.firstVertex + part.vertexCount)
                 : Formatted("  %d 0 0 #dummy", row.depth));
    }
    Line(" ]\n");

    Line(" field SFInt32 mode 0");
    Line(" field SFBool watched TRUE");
    Line(" field SFInt32 currG -1");
    Line(" field SFInt32 nextG -1");
    std::string sensors;
    for (int k = 0; k < std::ssize(gestures); ++k)
        if (!gestures[k].IsEmpty()) sensors += Formatted("USE TS%d,", k + 1);
    Line(" field MFNode ts[" + sensors + "]\n");
}

void CVrmlWriter::WriteWelderFunctions() {
    for (int r = 0; r < std::ssize(rows); ++r) {
        if (rows[r].positionGestures) Line(Formatted(" function P%d(p){P[%d]=p;}", r, r));
        if (rows[r].TakesRotations()) Line(Formatted(" function rot_%s(r){R[%d]=r;}", rows[r].name.c_str(), r));
    }
    WriteVertexTransform();
    Line(" function fooEvents(t){if(mode==0)VtxTransform();}\n");
    Lines(kEventsProcessed);
    Line(" }\n");

    Lines(kStartAndEnd);
    const auto count = static_cast<int>(gestures.size());
    for (int k = 0; k < count; ++k) {
        Line(gestures[k].IsEmpty()
                 ? Formatted(" function G%d(t){P[1]=Pc;R=R0;}", k)
                 : Formatted(" function G%d(t){if(watched)Gstart(%d,t);}", k, gestures[k].compactIndex));
    }
    Line(count > 0 ? Formatted(" function Touch(t){ G%d(t);}\n", count - 1) : " function Touch(t){}\n");

    Lines(Formatted(kInitialize, mesh->vertices.size()));
    Line(" }\n");
    Lines(kWatched);
    Line(" }\n");
}

// One matrix for each depth of the tree is enough, since the rows come parents first.
void CVrmlWriter::WriteVertexTransform() {
    Line(" function VtxTransform(){");
    Line("  var i;");
    int deepest = -1;
    for (int r = 0; r < std::ssize(rows); ++r) {
        const int d = rows[r].depth;
        if (d > deepest) Line(Formatted("  m%d=new VrmlMatrix();", deepest = d));
        Line(Formatted("  m%d.setTransform(P[%d],R[%d]);", d, r, r) +
             (d > 0 ? Formatted("m%d=m%d.multRight(m%d);", d, d, d - 1) : ""));
        if (const MeshPart& part = mesh->parts[rows[r].part]; part.vertexCount > 0)
            Line(Formatted("  for(i=%d;i<%d;i++){W[i]=m%d.multVecMatrix(V[i]);}", part.firstVertex,
                           part.firstVertex + part.vertexCount, d));
    }
    Line("  Vtx.point=W;");
    Line(" }//VtxTransform\n");
}

}  // namespace kelidra
