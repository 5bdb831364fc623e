// Each kind of block: what a file says, and what the next save makes of it.

#include <gtest/gtest.h>

#include "platform/testing/temporary_folder.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/deform/morph_target.h"

namespace {

std::string Scene(const std::string& body, const std::string& doc = "") {
    return "{\nversion\n{\nnumber 4\n}\nmovieInfo { numFrames 30 }\nactor UNIVERSE\n{\n}\n" + body +
           "\ndoc\n{\naddActor UNIVERSE\nrootActor UNIVERSE\n" + doc + "\n}\n}\n";
}

std::string Box(const std::string& lines) {
    return Scene("prop box\n{\n" + lines + "\n}\n", "addActor box");
}

std::string Channel(const std::string& type, const std::string& lines) {
    return Box("channels\n{\n" + type + " dial\n{\n" + lines + "\n}\n}");
}

void ExpectSame(const std::string& a, const std::string& b, const char* what) {
    const std::string difference = FirstDifference(a, b);
    EXPECT_TRUE(difference.empty()) << what << "\n" << difference;
}

// White space apart.
std::string Plain(const std::string& text) {
    std::string plain = " ";
    for (const char c : text)
        if (uint8_t(c) > ' ')
            plain += c;
        else if (plain.back() != ' ')
            plain += ' ';
    if (plain.back() != ' ') plain += ' ';
    return plain;
}

const std::string kSquare =
    "geomCustom\n{\nnumbVerts 4\nnumbTVerts 4\nv 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nvt 0 0\nvt 1 0\nvt 1 1\nvt 0 1\n"
    "usemtl skin\ng front\nf 1/1 2/2 3/3 4/4\n}\n";

TEST(Blocks, KeepWhatTheyAreGiven) {
    const struct {
        const char* what;
        std::string text;
        const char* expected;
    } cases[] = {
        {"display names with blanks", Box("name  \" Left box \"  "), "name \" Left box \""},
        {"a name that would join its line with the next", Box("name \"box\\\"\non"), "name \"box\\\" on"},
        {"flags", Box("off\nbend 0\ncastsShadow 0\nhidden 1"), "off bend 0"},
        {"unknown styles are lines", Box("displayMode NEON"), "displayMode WIREFRAME"},
        {"the mesh that a morph target brings", Channel("targetGeom", "sourceGeom" + kSquare.substr(10)), "f 1/1 2/2"},
        {"a static value without keys", Channel("valueParm", "staticValue 7\nkeys { static 1 }"), "staticValue 7"},
        {"two scales of one kind", Box("channels {\nscaleX first\n{ }\nscaleX second\n{ }\n}"), "scaleX second"},
        {"points", Box("endPoint 1 2 3.5"), "endPoint 1 2 3.5"},
        {"meshes", Box(kSquare),
         "v 1.000000 1.000000 0.000000 v 0.000000 1.000000 0.000000 vt 0.000000 0.000000 vt 1.000000 0.000000 "
         "vt 1.000000 1.000000 vt 0.000000 1.000000 usemtl skin g front f 1/1 2/2 3/3 4/4 }"},
        {"a material with a brace in its name",
         Box("geomCustom\n{\nv 0 0 0\nv 1 0 0\nv 1 1 0\nusemtl a } b\nf 1 2 3\n}"), "f 1 2 3 }"},
        {"materials", Box(kSquare + "material skin\n{\nKdColor 1 0.5 0.25 1\nNsExponent -3\nreflectThruKd 1\n}"),
         "material skin { KdColor 1 0.5 0.25 1"},
        {"a material with blanks around its name", Box(kSquare + "material \" skin \"\n{\nKdColor 1 0.5 0.25 1\n}"),
         "material skin { KdColor 1 0.5 0.25 1"},
        {"materials whose names agree in the letters that there is room for",
         Box("geomCustom\n{\nv 0 0 0\nv 1 0 0\nv 1 1 0\nusemtl Character_Clothes_Jacket_Sleeves_Left\nf 1 2 3\n"
             "usemtl Character_Clothes_Jacket_Sleeves_Right\nf 1 2 3\n}\n"
             "material Character_Clothes_Jacket_Sleeves_Left\n{\nKdColor 1 0 0 1\n}\n"
             "material Character_Clothes_Jacket_Sleeves_Right\n{\nKdColor 0 0 1 1\n}"),
         "material Character_Clothes_Jacket_Slee_2 { KdColor 0 0 1 1"},
        {"images that are missing here", Box(kSquare + "material skin\n{\ntextureMap \":no:such.pict\"\n0 0\n}"),
         "textureMap \":no:such.pict\" 0 0"},
        {"a missing geometry file", Box("objFileGeom 0 0 :Runtime:Geometries:no such.obj"),
         "objFileGeom 0 0 :Runtime:Geometries:no such.obj"},

        {"keys with their curves", Channel("valueParm", "keys { static 0 k 0 1 sl 0.5 lin br k 10 -2 con sm }"),
         "k 0 1 sl 0.5 lin br k 10 -2 sl 0.5 con sm }"},
        {"keys beyond the end go", Channel("valueParm", "keys { k 0 1 k 29 2 k 30 3 }"), "k 29 2 sl 1 spl sm }"},
        {"a channel without keys takes its first value", Channel("valueParm", "initValue 7"), "k 0 7"},
        {"values beyond their limits", Channel("valueParm", "min 0\nmax 1\nforceLimits 4\nkeys { k 0 5 }"), "k 0 5"},
        {"a lens always has its limits", Channel("focal", "forceLimits 0\nmin 5"), "forceLimits 4 min 0"},
        {"attenuation has one name today", Channel("liteAttenuation", ""), "liteAttenStart dial"},
        {"two channels of one name", Box("channels { twistX turn { } \n valueParm turn\n { } }"), "valueParm turn"},
        {"two morph targets of one name",
         Box("channels { targetGeom smile\n{ numbDeltas 9 deltas { d 1 1 0 0 } }\n"
             "targetGeom Smile\n{ numbDeltas 9 deltas { d 2 0 1 0 } } }"),
         "targetGeom Smile 1 { name"},
        {"a morph dial that was given its step",
         Channel("targetGeom", "trackingScale 0.1 numbDeltas 9 deltas { d 1 2 0 0 }"), "trackingScale 0.1"},
        {"one that has the step of all", Channel("targetGeom", "trackingScale 0.02 numbDeltas 9 deltas { d 1 2 0 0 }"),
         "trackingScale 2.5e-05"},
        {"what a moved origin goes back to",
         Box("channels { xOffsetA originX\n{ initValue 0.5 keys { static 1 } staticValue 2 } }\norigin 2 0 0"),
         "xOffsetA originX { name originX initValue 0.5"},
        {"joint zones", Channel("jointX", "angles 10 20 30 40\ncenter 1 2 3\nflipped\nmatrixActor nobody"),
         "angles 10 20 30 40 matrixActor NULL center 1 2 3"},
        {"zone spheres",
         Channel("twistY", "sphereMatsRaw 1 0 0 0 0 1 0 0 0 0 1 0 5 6 7 1  2 0 0 0 0 2 0 0 0 0 2 0 0 0 0 1"),
         "0 0 1 0 5 6 7 1 2 0 0 0 0 2 0 0"},
        {"zone spheres by name",
         "{ matrix small\n{ scale 2 2 2 translate 1 0 0 } matrix big\n{ scale 3 3 3 }" +
             Channel("twistY", "sphereFactors small big").substr(1),
         "2 0 0 0 0 2 0 0 0 0 2 0 1 0 0 1 3 0 0 0"},
        {"sparse morphs",
         Channel("targetGeom",
                 "indexes 3\nnumbDeltas 9\ndeltas { d 1 1 0 0 d 2 0 0 0 d 1e39 1 0 0 d -1e39 1 0 0 d 5 0 0 2 }"),
         "indexes 2 numbDeltas 9 deltas { d 1 1 0 0 d 5 0 0 2 }"},
        {"morphs with a line for every vertex",
         Channel("targetGeom", "numbDeltas 4\ndeltas { d 0 0 0 d 1 0 0 d 0 0 0 d 0 2 0 }"),
         "indexes 2 numbDeltas 4 deltas { d 1 1 0 0 d 3 0 2 0 }"},
        {"a dial that follows one further down",
         Box("channels { valueParm first\n{ valueOpDeltaAdd\n_NO_FIG_\nbox\nsecond\ndeltaAddDelta 0.5 } "
             "valueParm second\n{ } }"),
         "valueOpDeltaAdd _NO_FIG_ box second deltaAddDelta 0.500000"},
        {"a dial that follows what is missing", Channel("valueParm", "valueOpPlus\nFigure 7\nhip\nbend"),
         "valueOpPlus Figure 7 hip bend"},

        {"curves", Scene("curveProp path\n{ numControlPts 2 pt 0 0 0 pt 1 2 3 calcCurve }", "addActor path"),
         "numControlPts 2 pt 0.000000 0.000000 0.000000 pt 1.000000 2.000000 3.000000 calcCurve }"},
        {"a magnet with its base, zone and target",
         Scene("prop box\n{ }\nbaseProp base\n{ }\nmagnetDeformerProp pull\n{ }\nsphereZoneProp zone\n{ }\n"
               "magnetDeformerProp pull\n{ deformTarget box\nbaseProp base\naddZone zone\ntransformPerVertex 0 }",
               "addActor box\naddActor base\naddActor pull\naddActor zone"),
         "deformTarget box baseProp base addZone zone transformPerVertex 0"},
        {"a wave out of the surface",
         Scene("waveDeformerProp ripple\n{ waveType 2 alongNormals 1 }", "addActor ripple"),
         "waveType 2 alongNormals 1"},
        {"falloff",
         Scene("sphereZoneProp zone\n{ newFalloffCurve falloffCpt 0 1 falloffCpt 1 0.25 endFalloffCurve "
               "zoneGroups front back\n}",
               "addActor zone"),
         "newFalloffCurve falloffCpt 0 1 falloffCpt 1 0.25 endFalloffCurve zoneGroups front back"},
        {"a prop that stands nowhere comes into the scene", Scene("prop lost\n{ }"), "addActor lost"},
        {"lights that are off keep their shadow", Scene("light lamp\n{ doShadow 1 lightOn 0 }", "addLight lamp"),
         "doShadow 1 lightOn 0"},
        {"cameras", Scene("camera eye\n{ port 0 1 1 0 cameraModel real }", "addCamera eye\nmainCamera eye"),
         "port 0 1 1 0 cameraModel real"},
        {"colours of the view", Scene("", "bgColor 1 0.5000076 0"), "bgColor 1 0.5000076 0"},
        {"the style under a finished picture", Scene("", "displayMode SHADED\ndisplayMode CUSTOMRENDERED"),
         "displayMode SHADED displayMode CUSTOMRENDERED"},
        {"sketches", Scene("illustrationParms { thresholdGradient 0 fgStrokeParms { lineLength 3 } }"),
         "thresholdGradient 0"},
        {"movies and sounds that are missing here",
         Scene("movieInfo { movieFile :films:walk.avi\n0 0 bgMovieOn 1 soundFile :steps.wav\n0 0 soundMute 1 }"),
         "movieFile :films:walk.avi 0 0 bgMovieOn 1 soundFile :steps.wav 0 0 soundMute 1"},
    };
    for (const auto& c : cases) {
        LoadedScene loaded(c.text);
        const std::string text = loaded.Text();
        EXPECT_NE(Plain(text).find(Plain(c.expected)), std::string::npos) << c.what << "\n" << text;
        LoadedScene again(text);
        ExpectSame(text, again.Text(), c.what);
    }
}

// As a figure from the library is read.
TEST(Blocks, ValuesForAllKeysReachChannelsThatHoldStill) {
    LoadedScene loaded(Channel("valueParm", "keys { static 1 k 0 5 }\nstaticValue 5"), kNewObjectsIO | kAllKeysIO);
    EXPECT_NE(Plain(loaded.Text()).find("static 1 k 0 5"), std::string::npos) << loaded.Text();
}

TEST(Blocks, ReadTextsOfAnyShape) {
    const std::string expected = LoadedScene(Box("bend 0\nendPoint 1 2 3")).Text();
    const auto withLineEnds = [](std::string text, const std::string& end) {
        for (size_t at = 0; (at = text.find('\n', at)) != std::string::npos; at += end.size()) text.replace(at, 1, end);
        return text;
    };
    const std::string plain = Box("bend 0\nendPoint 1 2 3");
    const struct {
        const char* what;
        std::string text;
        const char* complaint;
    } cases[] = {
        {"CR LF", withLineEnds(plain, "\r\n"), ""},
        {"CR", withLineEnds(plain, "\r"), ""},
        {"indented", withLineEnds(plain, "\n\t  "), ""},
        {"with a byte-order mark", "\xEF\xBB\xBF" + plain, ""},
        {"with comments", Box("# bend 1\n//off\n// { \nbend 0 // } off\nendPoint +1 2.0 3e0"), ""},
        {"with a block of a later version", Box("bend 0\nsparkle { bend 1 { off } }\nendPoint 1 2 3"), "sparkle"},
        {"with a brace in a name that is passed over", Box("bend 0\nsparkle\n{\nname a } b\n}\nendPoint 1 2 3"),
         "sparkle"},
        {"with words where numbers belong", Box("bend 0\nendPoint 1 2 3\nendPoint 7 8 north"), "north"},
        {"cut off at the end", plain.substr(0, plain.rfind('}')), "ends inside"},
    };
    for (const auto& c : cases) {
        LoadedScene loaded(c.text);
        ExpectSame(expected, loaded.Text(), c.what);
        EXPECT_TRUE(*c.complaint ? loaded.Complaints().find(c.complaint) != std::string::npos
                                 : loaded.Complaints().empty())
            << c.what << "\n"
            << loaded.Complaints();
    }
    EXPECT_NE(LoadedScene(Box("\n\nsparkle 1\n")).Complaints().find("line 14"), std::string::npos);
}

TEST(Blocks, ReadOldVersions) {
    const auto withVersion = [](const std::string& number, std::string text) {
        return text.replace(text.find("number 4"), 8, "number " + number);
    };
    LoadedScene old(withVersion("2.5", Scene("", "displayMode SHADED")));
    EXPECT_EQ(old.scene.displayStyle, kFlatShaded);
    LoadedScene newer(withVersion("4.5", Scene("")));
    EXPECT_EQ(newer.status, 0);

    // A figure then had one material, whatever its parts were called.
    const std::string person = Scene(
        "actor hip:1\n{\n}\nfigure\n{\n}\nactor hip:1\n{\n}\nfigure\n{\nroot hip:1\naddChild hip:1\nUNIVERSE\n"
        "material skin\n{ }\nmaterial eye\n{ KdColor 1 0.5 0.25 1 }\n}");
    for (const auto& [number, isShared] : {std::pair("2.5", true), std::pair("3", false)}) {
        const std::string text = Plain(LoadedScene(withVersion(number, person)).Text());
        EXPECT_EQ(text.find("material skin { KdColor 1 0.5 0.25 1") != std::string::npos, isShared) << number;
        EXPECT_NE(text.find("material eye { KdColor 1 0.5 0.25 1"), std::string::npos) << number;
    }
}

// Older versions wrote the names of figures in Macintosh letters, and on a Macintosh all of them.
TEST(Blocks, NamesKeepTheirAccents) {
    const auto scene = [](const std::string& figureName, const std::string& propName) {
        return Scene("prop box\n{\n}\nactor hip:1\n{\n}\nprop box\n{\nname " + propName + "\n}\nfigure\n{\nname " +
                         figureName + "\nroot hip:1\n}\n",
                     "addActor box");
    };
    std::string fromMac = scene("Ren\x8E", "B\x8Ar");
    std::ranges::replace(fromMac, '\n', '\r');
    const struct {
        const char* what;
        std::string text, figureName, propName;
    } cases[] = {
        {"this version", scene("\"Ale\x9A\"", "Ale\x9A"), "Ale\x9A", "Ale\x9A"},
        {"the one before", scene("Ren\xE9", "Ren\xE9"), "Ren\xE9", "Ren\xE9"},
        {"the same with other letters", scene("Ale\x9A \x96", "Ale\x9A"), "Ale\x9A \x96", "Ale\x9A"},
        {"an older one", scene("J\x9Arg", "J\xF6rg\norigin 1e-005 0 0"), "J\xF6rg", "J\xF6rg"},
        {"from a Macintosh", fromMac, "Ren\xE9", "B\xE4r"},
    };
    for (const auto& c : cases) {
        const std::string saved = LoadedScene(c.text).Text();
        LoadedScene loaded(saved);
        EXPECT_EQ(loaded.scene.figures.GetFirst()->displayName, c.figureName) << c.what;
        EXPECT_EQ(loaded.scene.FindActor("box")->displayName, c.propName) << c.what;
    }
}

TEST(Blocks, FilesAreFoundWhoseNamesAreInMacintoshLetters) {
    host::TemporaryFolder folder;
    folder.Write(
        "H\xC3\xB6"
        "cker.obj",
        "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    for (const char* letter : {"\x9A", "\xF6"}) {
        LoadedScene loaded(Box("objFileGeom 0 0 " + folder.Windows("H" + std::string(letter) + "cker.obj")));
        EXPECT_TRUE(loaded.scene.FindActor("box")->geometry) << loaded.Complaints();
    }
}

TEST(Blocks, EveryFigureHasARoot) {
    const std::string parts = "actor hip:1\n{\n}\nactor chest:1\n{\n}\n", empty = "figure\n{\n}\n",
                      links = "addChild hip:1\nUNIVERSE\naddChild chest:1\nhip:1\n}\n";
    for (const std::string start : {"figure\n{\nroot hip:1\n", "figure\n{\n"}) {
        LoadedScene loaded(Scene(parts + start + links + empty));
        ASSERT_EQ(loaded.scene.figures.GetCount(), 1) << start;
        EXPECT_EQ(loaded.scene.currentFigure, loaded.scene.figures.GetFirst());
        ASSERT_TRUE(loaded.scene.currentFigure->root) << start;
        EXPECT_TRUE(loaded.scene.currentFigure->root->HasBaseName("hip"));
    }
}

TEST(Blocks, RefuseWhatIsNoScene) {
    for (const char* text : {"", "Dear Sir or Madam", "{", "}", "\x89PNG\r\n\x1a\n"}) {
        LoadedScene loaded;
        loaded.Read(Scene("prop box\n{ }", "addActor box"));
        const std::string before = loaded.Text();
        EXPECT_NE(loaded.Read(text), 0) << text;
        EXPECT_EQ(loaded.Text(), before) << text;
    }
}

TEST(Blocks, DamagedTextureCornersAreTold) {
    const std::pair<const char*, bool> cases[] = {
        {"vt 0 0\nf 1/1 2/0 3/1", true}, {"f 1/1 2/1 3/1", true}, {"f 1//1 2//1 3//1", false}};
    for (const auto& [lines, isDamaged] : cases) {
        LoadedScene loaded(Box(std::string("geomCustom\n{\nv 0 0 0\nv 1 0 0\nv 1 1 0\n") + lines + "\n}"));
        EXPECT_EQ(!loaded.Complaints().empty(), isDamaged) << lines;
        EXPECT_TRUE(loaded.scene.FindActor("box")->geometry);
    }
}

}  // namespace
