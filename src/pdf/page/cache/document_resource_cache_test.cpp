/*
 * Tests how the cache resolves colour space names, shares equal resources, reuses standard fonts
 * and frees patterns. Each test makes its own document and so starts with an empty cache.
 * Lifetimes are watched through weak pointers, since a shared one would keep alive the very object
 * whose end is checked.
 */
#include "pdf/page/cache/document_resource_cache.h"

#include <gtest/gtest.h>

#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/color/color_space.h"
#include "testing/test_document.h"

namespace {

constexpr pdf::PatternSource kPattern = pdf::PatternSource::Pattern;

TEST(ResourceCache, ResolvesColorSpaceNames) {
  test::TestDocument document;
  const auto resources =
      test::ParseDictionary("<</ColorSpace<</DefaultRGB[/Lab<<>>]/DefaultGray/G/Ink/CMYK/Loop/Loop>>>>");
  const std::pair<const char*, ColorSpaceFamily> cases[] = {
      {"/DeviceRGB", ColorSpaceFamily::Lab},
      {"[/DeviceRGB]", ColorSpaceFamily::Lab},
      {"/DeviceGray", ColorSpaceFamily::DeviceGray},
      {"/Ink", ColorSpaceFamily::DeviceCMYK},
      {"/Loop", ColorSpaceFamily::None},
      {"/Unknown", ColorSpaceFamily::None},
  };
  for (const auto& [text, family] : cases) {
    const pdf::ColorSpacePtr space = document->LoadColorSpace(document.Add(text), resources.get());
    EXPECT_EQ(space ? space->family() : ColorSpaceFamily::None, family) << text;
  }
}

TEST(ResourceCache, SharesWhatIsTheSame) {
  test::TestDocument document;
  CJXQPDF_DocPageData& cache = document->GetDocPageData();
  // Adds a new stream at each call, so equal results can only come from equal data, not from the
  // stream's address.
  const auto profile = [&](const char* data) {
    return cache.GetIccProfile(document.Add(test::ParseStream("<<>>", data)));
  };
  EXPECT_EQ(profile("one"), profile("one"));
  EXPECT_NE(profile("one"), profile("two"));

  CJXQPDF_Object* pattern = document.Add("<</PatternType 2>>");
  EXPECT_EQ(cache.GetPattern(pattern, kPattern, {}), cache.GetPattern(pattern, kPattern, {}));
  // The shift by 7 makes another key, so the pattern made above for the other matrix must not come
  // back.
  EXPECT_EQ(cache.GetPattern(pattern, kPattern, {1, 0, 0, 1, 7, 0})->pattern_matrix().e, 7);
}

TEST(ResourceCache, AddsEachStandardFontOnce) {
  test::TestDocument document;
  // The Widths entry, though empty, makes this font unfit for reuse as a plain one.
  const auto with_widths =
      document->LoadFont(document.Add("<</Subtype/Type1/BaseFont/Helvetica/Widths[]>>")->GetDict());
  const pdf::EncodingTable* mac = PredefinedEncodingTable(*EncodingFromName("MacRomanEncoding"));
  const auto font = document->AddStandardFont("Arial", mac);
  ASSERT_TRUE(font);
  EXPECT_NE(font, with_widths);
  EXPECT_EQ(font->GetFontDict()->GetStringFor("Encoding"), "MacRomanEncoding");
  // Arial is turned into its standard name first, so both names lead to the same font.
  EXPECT_EQ(document->AddStandardFont("Helvetica", mac), font);
  EXPECT_NE(
      document->AddStandardFont("Helvetica", PredefinedEncodingTable(*EncodingFromName("WinAnsiEncoding"))),
      font);
  EXPECT_FALSE(document->AddStandardFont("Garamond", nullptr));
}

TEST(ResourceCache, LetsGoOfWhatNobodyUses) {
  test::TestDocument document;
  const auto load_new = [&] {
    return document->LoadPattern(document.Add("<</PatternType 2>>"), kPattern, {});
  };
  const std::shared_ptr<CJXQPDF_Pattern> held = load_new();
  const std::weak_ptr<CJXQPDF_Pattern> forgotten = load_new();
  const std::weak_ptr<CJXQPDF_Pattern> on_every_page = load_new();
  // A thousand new patterns go far beyond the 64 spare ones. The lookup in each round keeps
  // `on_every_page` among the most recent, while `forgotten` falls behind and is trimmed.
  for (int page = 0; page < 1000; ++page) {
    load_new();
    ASSERT_FALSE(on_every_page.expired());
    CJXQPDF_Object* object = on_every_page.lock()->pattern_object();
    document->LoadPattern(object, kPattern, {});
  }
  EXPECT_TRUE(forgotten.expired());
  // Nothing looked this pattern up during the loop, so only its holder kept it in the table.
  EXPECT_EQ(document->LoadPattern(held->pattern_object(), kPattern, {}), held);
}

TEST(ResourceCache, FreesAPatternThatPaintsWithItself) {
  std::weak_ptr<CJXQPDF_Pattern> pattern;
  {
    test::TestDocument document;
    // 3 0 R must be the number that this very stream receives, so adding another object before it
    // would break the circle.
    CJXQPDF_Object* tile = document.Add(test::ParseStream(
        "<</PatternType 1/PaintType 1/XStep 1/YStep 1/BBox[0 0 1 1]/Resources<</Pattern<</P 3 0 R>>>>>>",
        "/Pattern cs /P scn 0 0 1 1 re f", document.get()));
    pattern = document->LoadPattern(tile, kPattern, {});
    ASSERT_TRUE(pattern.lock()->Load());
    // Makes sure that the circle exists: the cache is one holder and the loaded content another.
    ASSERT_GT(pattern.use_count(), 1);
  }
  EXPECT_TRUE(pattern.expired());
}

}  // namespace
