// Loads a font of some kind and asks it everything. The input: a byte that chooses the kind, then
// dictionary entries, a CMap and a font program, parted by "\n%%\n".

#include <string>

#include "host/own_host.h"
#include "pdf/font/fonts/cid_font.h"
#include "testing/test_document.h"

namespace {

// Object 3 is the CMap, 4 the program. The input's entries replace the "@".
constexpr std::string_view kFonts[] = {
    "<</Subtype/Type1/FontDescriptor<</Flags 4/FontFile 4 0 R>>/ToUnicode 3 0 R @>>",
    "<</Subtype/Type1/FontDescriptor<</Flags 32/FontFile3 4 0 R @>> @>>",
    "<</Subtype/TrueType/FontDescriptor<</Flags 4/FontFile2 4 0 R>> @>>",
    "<</Subtype/TrueType/FontDescriptor<</FontFile2 4 0 R>>/Encoding/WinAnsiEncoding/ToUnicode 3 0 R @>>",
    "<</Subtype/Type0/Encoding 3 0 R/DescendantFonts[<</FontDescriptor<</FontFile2 4 0 R>> @>>]>>",
    "<</Subtype/Type0/Encoding/UniJIS-UCS2-V/DescendantFonts[<</FontDescriptor<</FontFile2 4 0 R>> @>>]>>",
    "<</Subtype/Type0/Encoding/Identity-V/ToUnicode 3 0 R"
    "/DescendantFonts[<</Subtype/CIDFontType0/FontDescriptor<</FontFile3 4 0 R>> @>>] @>>",
    "<</Subtype/Type3/Encoding<</Differences[65/A/B]>>/CharProcs<</A 3 0 R/B 4 0 R>>"
    "/Resources<</Font<</F 5 0 R>>>> @>>",
};

// Returns the text before the separator and leaves what follows it in `input`: "ab\n%%\ncd" gives
// "ab" and leaves "cd". Without a separator the whole input is the part, and the minimum keeps the
// removal within its size.
std::string_view CutPart(std::string_view& input) {
  constexpr std::string_view kSeparator = "\n%%\n";
  const std::string_view part = input.substr(0, input.find(kSeparator));
  input.remove_prefix(std::min(input.size(), part.size() + kSeparator.size()));
  return part;
}

void AskEverything(CJXQPDF_Font& font, std::string_view text) {
  font.EnsureFontBox();
  font.GetDisplayFontName(pdf::FontNameVariant::kBaseNameFirst);
  font.CountCharCodes(text);
  // Short cuts bound the work of decoding and encoding again, however long the text is.
  font.EncodeText(font.DecodeText(text.substr(0, 8)).Left(8));
  font.IsUnicodeMissing(u'A');
  // The loop ends only because ReadNextCharCode moves the offset forward on each call.
  for (size_t offset = 0; offset < text.size();) {
    const uint32_t code = font.ReadNextCharCode(text, offset);
    font.UnicodeFromCharCode(code);
    font.GetCharAdvance(code);
    font.GetFaceAdvance(code);
    font.GetCharBox(code);
    if (const CJXQPDF_CIDFont* cid = font.AsCIDFont()) cid->GetVertOrigin(cid->CIDFromCharCode(code));
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  host::InstallOwnHost();
  std::string_view input = base::AsText({data + 1, size - 1});
  const std::string_view entries = CutPart(input);
  std::string dictionary;
  // The remainder maps every byte to one of the eight fonts: 10 picks the third. Where a font has
  // two "@", the entries go into both.
  for (const char c : kFonts[data[0] % std::size(kFonts)])
    dictionary += c == '@' ? entries : std::string_view(&c, 1);

  test::TestDocument document;
  const std::string_view cmap = CutPart(input);
  // The order of the three additions fixes the object numbers. The dictionary comes last as object
  // 5, so the Type 3 font names itself in its own resources.
  document.Add(NewPdfStream(base::ToBytes(base::AsBytes(cmap))));
  document.Add(NewPdfStream(base::ToBytes(base::AsBytes(input))));
  CJXQPDF_Object* object = nullptr;
  try {
    object = document.Add(dictionary);
  } catch (const std::exception&) {
    // To libFuzzer, -1 means that the input is not to be kept in the corpus.
    return -1;
  }
  if (const auto font = document->LoadFont(object->GetDict())) {
    using namespace std::literals;
    // The literal is a string view because a plain C string would end at its first zero byte. The
    // start of the CMap follows, so the input also shapes the text.
    AskEverything(*font, std::string("\0A\0\3AB\x30\x0C\x81\xFF"sv).append(cmap.substr(0, 16)));
  }
  return 0;
}
