#include <gmock/gmock.h>
#include <google/protobuf/descriptor.pb.h>
#include <proto_datas.pb.h>

using namespace std::string_literals;

namespace {

TEST(AnalysisMessages, AreRegisteredWithTheSchemaThatStoredRecordsRelyOn) {
    const auto* file =
        google::protobuf::DescriptorPool::generated_pool()->FindFileByName("proto_datas.proto");
    ASSERT_TRUE(file);
    google::protobuf::FileDescriptorProto schema;
    file->CopyTo(&schema);
    EXPECT_EQ(schema.ByteSizeLong(), 3133U);
    EXPECT_TRUE(file->pool()->FindMessageTypeByName("PbMsg_PanoVideoSectionInfo.View"));
}

TEST(AnalysisMessages, ReadLooseListsAndWriteThemPacked) {
    PbMsg_SampledModuleItem item;
    ASSERT_TRUE(item.ParseFromString("\x0A\x02\x01\x02\x15\0\0\0\x3F\x15\0\0\x80\x3E"s));
    EXPECT_THAT(item.scores(), testing::ElementsAre(0.5f, 0.25f));
    EXPECT_EQ(item.SerializeAsString(), "\x0A\x02\x01\x02\x12\x08\0\0\0\x3F\0\0\x80\x3E"s);
}

}  // namespace
