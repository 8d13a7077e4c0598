/*
 * Tests the loading of patterns, the colours of shading functions and the reading of packed
 * meshes. The fixture builds each pattern from dictionary text and stream bytes in a test
 * document, under a parent matrix that doubles. Mesh adds defaults with one byte per value, so
 * most mesh data can be read off byte by byte.
 */
#include "pdf/page/color/pattern.h"

#include <gmock/gmock.h>

#include "pdf/page/color/mesh_reader.h"
#include "testing/test_document.h"

namespace {

class PatternTest : public testing::Test {
 protected:
  std::shared_ptr<CJXQPDF_Pattern> Make(const std::string& entries, std::string_view data,
                                        pdf::PatternSource source) {
    return document_->LoadPattern(
        document_.Add(test::ParseStream("<<" + entries + ">>", data, document_.get())), source,
        {2, 0, 0, 2, 0, 0});
  }

  // A grey mesh with one byte for everything, unless `entries` say otherwise.
  const CJXQPDF_ShadingPattern& Mesh(const std::string& entries, std::string_view data) {
    // `entries` come last so that a repeated key replaces the default before it. The returned
    // reference is good until the next call, which replaces mesh_.
    mesh_ = Make(
        "/ColorSpace/DeviceGray/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8"
        "/Decode[0 255 0 255 0 1]" +
            entries,
        data, pdf::PatternSource::Shading);
    EXPECT_TRUE(mesh_->Load());
    return *mesh_->AsShading();
  }

  // Declared before mesh_ and so destroyed after it, as a pattern refers to its document.
  test::TestDocument document_;
  std::shared_ptr<CJXQPDF_Pattern> mesh_;
};

TEST_F(PatternTest, LoadsTiles) {
  const std::string tile = "/PatternType 1/PaintType 1/BBox[0 0 5 5]/Matrix[1 0 0 1 3 0]/YStep 5";
  const auto pattern = Make(tile + "/XStep -20", "0 0 1 1 re f", pdf::PatternSource::Pattern);
  ASSERT_TRUE(pattern->Load());
  EXPECT_EQ(pattern->AsTiling()->x_step(), 20);
  // The shift of 3 in "Matrix" is doubled by the parent to 6.
  EXPECT_EQ(pattern->pattern_matrix(), (CJXQ_Matrix{2, 0, 0, 2, 6, 0}));
  EXPECT_FALSE(Make(tile + "/XStep 0", "", pdf::PatternSource::Pattern)->Load());
  EXPECT_FALSE(Make("/PatternType 3", "", pdf::PatternSource::Pattern));
}

TEST_F(PatternTest, StringsTheFunctionsOfAShadingTogether) {
  const auto pattern = Make(
      "/PatternType 2/Shading<</ShadingType 2/ColorSpace/Pattern/Function["
      "<</FunctionType 2/Domain[0 1]/N 1>> <</FunctionType 2/Domain[0 1]/N 2>>]>>",
      "", pdf::PatternSource::Pattern);
  // The Pattern colour space makes the first Load fail. That the second succeeds shows that a
  // failure leaves the pattern unloaded and can be retried.
  EXPECT_FALSE(pattern->Load());
  pattern->AsShading()->shading_object()->GetDict()->SetNameFor("ColorSpace", "DeviceRGB");
  ASSERT_TRUE(pattern->Load());
  EXPECT_EQ(pdf::ToRgb8(pattern->AsShading()->ColorAt(std::array{0.5f})), (pdf::Rgb8{128, 64, 0}));
}

TEST_F(PatternTest, MeasuresWholeMeshRecordsOnly) {
  // A flag, 12 points of two bytes and 4 colours make 29 bytes; the joined patch has 8 points and
  // 2 colours.
  const std::string patch = '\0' + std::string(24, 10) + "cccc";
  const std::string joined_patch = '\1' + std::string(16, 20) + "cc";
  const struct {
    const char* entries;
    std::string data;
    CJXQ_FloatRect box;
  } cases[] = {
      {"/ShadingType 4", "\4\1\2c\4\5\6c\4\77", {1, 5, 2, 6}},
      {"/ShadingType 5/BitsPerFlag 0", "\1\2c\5\6c\77", {1, 5, 2, 6}},
      {"/ShadingType 6", patch + joined_patch + std::string(9, 0), {10, 20, 10, 20}},
      {"/ShadingType 7", patch, {}},
      {"/ShadingType 5/BitsPerCoordinate 32/Decode[0 1000 0 9 0 1]",
       std::string(9, '\xFF'),
       {1000, 1000, 9, 9}},
      {"/ShadingType 4/BitsPerCoordinate 33", std::string(99, 1), {}},
      {"/ShadingType 4/Decode[0 255 0 255 0]", std::string(99, 1), {}},
  };
  for (const auto& c : cases) EXPECT_EQ(GetMeshShadingBBox(Mesh(c.entries, c.data), {}), c.box) << c.entries;
}

TEST_F(PatternTest, ReadsVerticesFromByteBoundaries) {
  CJXQPDF_MeshStream mesh;
  ASSERT_TRUE(
      mesh.Load(Mesh("/ShadingType 4/BitsPerFlag 2/BitsPerCoordinate 4/BitsPerComponent 2"
                     "/Decode[0 15 0 15 0 1]/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>",
                     "\x01\x3F\x84\x90\xFF")));
  // A vertex takes 12 bits, and the four left over in its second byte are skipped.
  ASSERT_TRUE(mesh.ReadVertex({}));
  const std::optional<pdf::MeshVertex> second = mesh.ReadVertex({1, 0, 0, 1, 100, 0});
  ASSERT_TRUE(second);
  EXPECT_EQ(second->flag, 2);
  EXPECT_EQ(second->position, (CJXQ_PointF{101, 2}));
  // The colour bits are 01, which decode to 1/3; the function inverts this to 2/3, or 170 of 255.
  EXPECT_EQ(pdf::ChannelToByte(second->color.red), 170);
  // One byte is left, fewer than the 12 bits needed.
  EXPECT_FALSE(mesh.ReadVertex({}));
}

}  // namespace
