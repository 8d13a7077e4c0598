/*
 * Runs strings through predefined, embedded and hand-built packaged CMaps and compares the CIDs or
 * text that come out. The predefined cases also write the codes back, which must restore the input
 * bytes. The package test builds a file byte by byte and cuts it at each length to see that
 * loading falls back to codes that are their own CIDs.
 */
#include "pdf/font/cmaps/cmap.h"

#include <gmock/gmock.h>

#include "pdf/font/cmaps/cid_to_unicode.h"
#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/cmaps/package_format.h"
#include "services/host_module.h"
#include "testing/files.h"

namespace {

using namespace std::literals;
using testing::ElementsAreArray;

// The loop relies on GetNextChar() advancing at each call. The count is checked here too, so each
// string tests that both ways of cutting agree.
std::vector<uint32_t> CodesOf(const CJXQPDF_CMap& cmap, std::string_view bytes) {
  std::vector<uint32_t> codes;
  for (size_t offset = 0; offset < bytes.size();) codes.push_back(cmap.GetNextChar(bytes, offset));
  EXPECT_EQ(cmap.CountChar(bytes), codes.size());
  return codes;
}

TEST(CMap, PredefinedOnesLeadFromBytesToTextAndBack) {
  struct Case {
    const char* name;
    std::string_view bytes;
    std::u16string_view text;
  };
  // In GBK-EUC-H, 0x41 is no lead byte and stands alone, while 0xD6 and 0xCE each take a second
  // byte: five bytes make three codes. The literal with a zero byte needs its "sv", or it would
  // end there. The split literal keeps "A" from being read as another hex digit.
  const Case cases[] = {
      {"GBK-EUC-H", "A\xD6\xD0\xCE\xC4", u"A中文"},
      {"UniGB-UTF16-H", "\x4E\x2D\0A"sv, u"中A"},
      {"ETenms-B5-V",
       "\xA4\xA4"
       "A",
       u"中A"},  // two CMaps further on
      {"90ms-RKSJ-V", "\x93\xFA\xB1\x81\x75", u"日ｱ「"},
      {"H", "\x46\x7C", u"日"},
      {"KSCms-UHC-H", "\xC7\xD1\x81\x41", u"한갂"},
  };
  CJXQPDF_CMapRegistry registry;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const auto cmap = registry.GetPredefinedCMap(c.name);
    std::u16string text;
    std::string written;
    for (const uint32_t code : CodesOf(*cmap, c.bytes)) {
      text += registry.GetCIDToUnicodeMap(cmap->GetCharset())->Lookup(cmap->CIDFromCharCode(code));
      cmap->WriteCode(code, written);
    }
    EXPECT_EQ(text, c.text);
    EXPECT_EQ(written, c.bytes);
  }
  EXPECT_EQ(registry.GetPredefinedCMap("90ms-RKSJ-V")->CIDFromCharCode(0x8175), 7911);  // the turned bracket
  EXPECT_EQ(registry.GetPredefinedCMap("Unheard-Of-H")->CIDFromCharCode(0x1234), 0x1234);
}

TEST(CMap, EmbeddedOnesCutAndMap) {
  struct Case {
    const char* what;
    std::string_view program, bytes;
    std::vector<uint32_t> cids;
  };
  // In the mixed case 0x81 0x40 is one code, 0x41 another, and the last 0x81 is completed with a 0
  // to 0x8100, CID 9. In the four-byte case 0x41 lies above 0x39, so 0x81 0x41 can only be the
  // two-byte code. The broken ranges are all dropped, which leaves two-byte codes.
  const Case cases[] = {
      {"one byte",
       "begincodespacerange <00> <ff> endcodespacerange begincidrange <20> <7e> 1 endcidrange",
       " ~\x7F",
       {1, 95, 0}},
      {"mixed, and cut short",
       "begincodespacerange <00> <80> <8100> <9ffc> endcodespacerange "
       "begincidchar <8140> 7 <41> 8 <8100> 9 endcidchar",
       "\x81\x40\x41\x81",
       {7, 8, 9}},
      {"four bytes that start as two do",
       "begincodespacerange <81308130> <fe39fe39> <8140> <fefe> endcodespacerange "
       "begincidrange <81308130> <81308139> 100 <8140> <8141> 5 endcidrange",
       "\x81\x30\x81\x32\x81\x41",
       {102, 6}},
      {"based on another",
       "/90ms-RKSJ-H usecmap begincidchar <41> 9 endcidchar",
       "AB\x88\x9F",
       {9, 265, 1125}},
      {"broken ranges", "begincodespacerange <00> <ffff> <0000000000> <ffffffffff> <", "\0\1"sv, {0}},
  };
  CJXQPDF_CMapRegistry registry;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    CJXQPDF_CMap cmap;
    cmap.LoadEmbedded(registry, c.program);
    // Holds the codes at first; the loop below replaces them with their CIDs in place.
    std::vector<uint32_t> cids = CodesOf(cmap, c.bytes);
    for (uint32_t& code : cids) code = cmap.CIDFromCharCode(code);
    EXPECT_THAT(cids, ElementsAreArray(c.cids));
  }
}

// Writes the low byte first, as the package format wants: 11 in two bytes becomes 0B 00.
std::string Numbers(std::initializer_list<size_t> values, size_t size = 4) {
  std::string bytes;
  for (const size_t value : values) {
    for (size_t i = 0; i < size; ++i) bytes += static_cast<char>(value >> (8 * i));
  }
  return bytes;
}

TEST(FontPackage, ReadsACompressedRunThatUsesItselfAndSurvivesTruncation) {
  // A run of two codes from 0xFFFE on, whose CIDs 11 and 12 start at byte 24. The name behind them
  // is the entry's own, so loading it asks for itself.
  const std::string entry =
      "JXQM" + Numbers({0, 0xFFFE, 0, 2, 24}) + Numbers({11, 12}, 2) + Numbers({6}) + "Loop-H";
  const std::string stored(base::AsText(GetFlateModule(&host::Module())->Encode(base::AsBytes(entry))));
  std::string name = "LOOP-H";
  name.resize(pdf::package::kNameSize);
  // The single record starts at 16 and has 73 bytes, so the data start at 89. The stored name is
  // in capitals to test that letter case is ignored.
  const std::string file =
      "JXQP" + Numbers({1, 73, 16}) + name + Numbers({89, stored.size()}) + "\1" + stored;

  const test::ScratchFolder folder;
  for (size_t size = 1; size <= file.size(); ++size) {
    test::WriteFile(folder.Path("package"), file.substr(0, size));
    // A new registry for each size keeps a result from an earlier size out of the test.
    const auto cmap = CJXQPDF_CMapRegistry(folder.Path("package")).GetPredefinedCMap("Loop-H");
    EXPECT_EQ(cmap->CIDFromCharCode(0xFFFF), size == file.size() ? 12 : 0xFFFF);
    EXPECT_EQ(cmap->CIDFromCharCode(5), size == file.size() ? 0 : 5);
  }
}

}  // namespace
