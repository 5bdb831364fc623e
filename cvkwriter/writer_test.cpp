#include "cvkwriter/writer.h"

#include <gmock/gmock.h>

#include <bit>

#include "cvkwriter/cvk_object.h"
#include "cvkwriter/factory.h"
#include "cvkwriter/object_builder.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/testing/program_side.h"
#include "cvkwriter/testing/record_reader.h"
#include "platform/modules.h"
#include "platform/paths.h"

using namespace kvo;
using testing::ElementsAre;

namespace {

struct Writer : testing::Test {
    ICvkFactory* factory = StaticCvkFactory;
    Ref<ICvkWriter> writer = factory->CreateWriter();
    ProgramTexture skin;

    Ref<ICvkObject> Textured(ICvkTexture* texture, int squares = 6) {
        const Ref<ICvkObjectBuilder> builder = factory->CreateObjectBuilder();
        const Sheet sheet(squares);
        sheet.Give(*builder);
        builder->SetTextureCoords(sheet.texCoords.data(), sheet.Vertices());
        builder->SetTexture(texture);
        builder->SetFlag21();
        return builder->Build(nullptr);
    }
    std::vector<uint8_t> Write(const std::vector<ICvkObject*>& objects) {
        ProgramStream stream;
        ProgramList list;
        list.objects = objects;
        EXPECT_EQ(writer->Write(&stream, &list), 0);
        EXPECT_EQ(stream.calls, 1) << "the file comes in one piece";
        return stream.bytes;
    }
};

ReadRecord OuterGroup(const std::vector<uint8_t>& file) {
    MemBitStream stream;
    stream.Reset(BitStream::kWrite);
    stream.PutFrom(file.data(), 0, file.size() * 8);
    stream.Reset(BitStream::kRead);
    const ReadRecord top = ReadFramed(stream);
    EXPECT_EQ(top.name, "cvk");
    EXPECT_EQ(stream.BitsLeft(), 0u);
    const auto body = top.Open();
    EXPECT_EQ(body->GetVarUInt(), 0u);
    EXPECT_EQ(body->GetVarUInt(), 1u);
    return ReadFramed(*body);
}

std::vector<std::string> Names(const ReadRecord& group) {
    std::vector<std::string> names;
    for (const ReadRecord& child : group.children) names.push_back(child.name);
    return names;
}

std::vector<float> Floats(const ReadRecord& record) {
    std::vector<float> floats(record.bits / 32);
    const auto body = record.Open();
    for (float& value : floats) value = body->GetFloat();
    return floats;
}

// An object that the program implements itself: all of the library's but its identity.
struct ForeignObject : CCvkObject {
    using CCvkObject::CCvkObject;
    void* QueryInterface(const CvkIdentifier*) override { return nullptr; }
};

}  // namespace

TEST_F(Writer, WritesMeshesEachWithTheTexturesThatAreNew) {
    const Ref<ICvkObject> first = Textured(&skin);
    const Ref<ICvkObject> second = Textured(first->GetTexture(), 3);
    const ReadRecord outer = OuterGroup(Write({first.get(), nullptr, second.get()}));
    ASSERT_THAT(Names(outer), ElementsAre("bsphe", "bbox", "gp"));
    EXPECT_THAT(Floats(outer.children[1]), ElementsAre(0, 0, 0, 6, 6, testing::FloatEq(1.2f)));
    const std::vector<float> sphere = Floats(outer.children[0]);
    EXPECT_FLOAT_EQ(sphere[0], (3 + 1.5f) / 2);
    EXPECT_GT(sphere[3], 4.5f);

    const ReadRecord& inner = outer.children[2];
    EXPECT_EQ(inner.groupMode, 1);
    ASSERT_THAT(Names(inner), ElementsAre("umf", "txm", "umf"));
    EXPECT_GT(inner.children[0].bits, inner.children[2].bits);

    const auto texture = inner.children[1].Open();
    EXPECT_EQ(texture->GetBits(6), 0b110001u) << "flags";
    EXPECT_EQ(texture->GetVarUInt(), 0u) << "its number";
    EXPECT_EQ(texture->GetVarUInt(), 85u);
    EXPECT_EQ(ReadString(*texture, true), "skin");
    const ReadRecord picture = ReadFramed(*texture);
    EXPECT_EQ(picture.name, "jpeg");
    EXPECT_EQ(picture.body[0], 0xFF);
    EXPECT_EQ(picture.body.back(), 0xD9);
}

TEST_F(Writer, WritesAFileWithoutMeshes) {
    const ReadRecord outer = OuterGroup(Write({}));
    ASSERT_THAT(Names(outer), ElementsAre("bsphe", "bbox", "gp"));
    const std::vector<float> sphere = Floats(outer.children[0]), box = Floats(outer.children[1]);
    EXPECT_EQ(std::bit_cast<uint32_t>(sphere[0]), 0xFFC00000) << "no number";
    EXPECT_EQ(sphere[3], 0);
    EXPECT_THAT(box, ElementsAre(FLT_MAX, FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX, -FLT_MAX));
    EXPECT_TRUE(outer.children[2].children.empty());
}

TEST_F(Writer, WritesTheSameBytesEveryTime) {
    const auto write = [&] { return Write({Textured(&skin, 12).get()}); };
    const std::vector<uint8_t> once = write();
    const std::vector<char> between(100000);  // moves what comes next to other addresses
    EXPECT_EQ(write(), once);
}

TEST_F(Writer, RebuildsObjectsOfTheProgram) {
    irefobj_del<CCvkObjectBuilder> builder;
    Sheet(6).Give(builder);
    const Ref<ICvkObject> foreign = new irefobj_del<ForeignObject>(builder.BuildMesh(nullptr));
    const ReadRecord outer = OuterGroup(Write({foreign.get()}));
    EXPECT_THAT(Names(outer.children.at(2)), ElementsAre("umf"));
}

TEST_F(Writer, LeavesNothingBehindWhenItFails) {
    struct Failing : ProgramList {
        ICvkObject* GetItem(int32_t) override { throw std::bad_alloc(); }
    } list;
    list.objects = {nullptr};
    ProgramStream stream;
    EXPECT_EQ(writer->Write(&stream, &list), kCvkWriteFailed);
    EXPECT_EQ(stream.calls, 0);
    EXPECT_EQ(list.references, 0);
    EXPECT_EQ(writer->Write(nullptr, &list), 0);
    EXPECT_EQ(list.references, 0);
}

TEST_F(Writer, IsReachedThroughTheLibrary) {
    const std::vector<uint8_t> direct = Write({Textured(&skin).get()});
    const host::HMODULE library = host::LoadLibraryA(host::WindowsPath(CVKWRITER_LIBRARY).c_str());
    ASSERT_TRUE(library);
    factory = *static_cast<ICvkFactory**>(host::GetProcAddress(library, "StaticCvkFactory"));
    ASSERT_NE(factory, StaticCvkFactory);
    writer = factory->CreateWriter();
    EXPECT_EQ(Write({Textured(&skin).get()}), direct);
    writer = nullptr;
    EXPECT_TRUE(host::FreeLibrary(library));
    EXPECT_EQ(host::GetModuleHandleA("CvkWriter.dll"), nullptr);
}
