/*
 * Reads images that stand in the content itself and finds where their data end.
 * ReadInlineDictionary takes the entries up to "ID" and writes abbreviations out, so that the
 * later steps look for full names only. ReadInlineStream then computes the size of the samples.
 * Unfiltered data are cut to that size, while filtered data are decoded to learn how many bytes
 * the filter consumes. In both cases the search for "EI" starts behind the data, because samples
 * may contain those letters. If an image fails, the lexer still moves past the next "EI", so that
 * the content after it is executed.
 */
#include "pdf/page/content/inline_image.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "base/limits.h"
#include "pdf/core/filters/decode_stream.h"
#include "services/host_module.h"

namespace {

using Abbreviation = std::pair<std::string_view, std::string_view>;

constexpr Abbreviation kKeyAbbreviations[] = {
    {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
    {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
    {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"},
};

// Kept apart from the keys because a word can mean something else here: "I" is Interpolate as a
// key but Indexed as a value.
constexpr Abbreviation kValueAbbreviations[] = {
    {"G", "DeviceGray"},       {"RGB", "DeviceRGB"},      {"CMYK", "DeviceCMYK"}, {"I", "Indexed"},
    {"AHx", "ASCIIHexDecode"}, {"A85", "ASCII85Decode"},  {"LZW", "LZWDecode"},   {"Fl", "FlateDecode"},
    {"RL", "RunLengthDecode"}, {"CCF", "CCITTFaxDecode"}, {"DCT", "DCTDecode"},
};

// A word that is not in the table is returned as it is, so full names pass through unchanged.
std::string_view WriteOut(std::span<const Abbreviation> table, std::string_view word) {
  const auto found = std::ranges::find(table, word, &Abbreviation::first);
  return found == table.end() ? word : found->second;
}

// The lexer has bounded the depth.
void ExpandInlineAbbreviations(CJXQPDF_Object& value) {
  if (value.IsName()) {
    value.SetString(std::string(WriteOut(kValueAbbreviations, value.GetConstString())));
  } else if (const CJXQPDF_Array* array = value.AsArray()) {
    for (const pdf::ObjectPtr& element : *array) ExpandInlineAbbreviations(*element);
  } else if (CJXQPDF_Dictionary* dictionary = value.AsDictionary()) {
    for (const auto& entry : *dictionary) ExpandInlineAbbreviations(*entry.value);
    // The keys are replaced in a loop over the table, after the one over the entries, so that the
    // dictionary is not changed while it is being iterated.
    for (const auto& [brief, full] : kKeyAbbreviations) {
      if (dictionary->KeyExist(brief)) dictionary->ReplaceKey(brief, full);
    }
  }
}

struct Filter {
  std::string_view name;  // empty for none
  const CJXQPDF_Dictionary* parameters = nullptr;
};

// The result points into the image's dictionary, so it must not be used after RemoveFirstFilter.
// An array of filters is matched with an array of parameters by position.
Filter FirstFilter(const CJXQPDF_Dictionary& image) {
  const CJXQPDF_Array* names = image.GetArrayFor("Filter");
  const CJXQPDF_Array* parameters = image.GetArrayFor("DecodeParms");
  return {names ? names->GetConstStringAt(0) : image.GetConstStringFor("Filter"),
          parameters ? parameters->GetDictAt(0) : image.GetDictFor("DecodeParms")};
}

// Takes the same position out of both lists so that they stay aligned: [/ASCIIHexDecode
// /RunLengthDecode] becomes [/RunLengthDecode], which describes the data once the hex digits are
// undone.
void RemoveFirstFilter(CJXQPDF_Dictionary& image) {
  for (const std::string_view key : {"Filter", "DecodeParms"}) {
    if (CJXQPDF_Array* list = image.GetArrayFor(key)) {
      list->RemoveAt(0);
    } else {
      image.RemoveFor(key);
    }
  }
}

std::optional<size_t> SizeOfSamples(const CJXQPDF_Dictionary& image, int bits_per_pixel) {
  const int width = image.GetIntegerFor("Width");
  const int height = image.GetIntegerFor("Height");
  if (width < 0 || height < 0 || bits_per_pixel < 0) return std::nullopt;
  // Each row is filled up to whole bytes before the height counts: 9 pixels of 1 bit take 2 bytes,
  // and 3 such rows take 6. A width of 2000000000 at 24 bits overflows and gives nothing.
  const std::optional<int> row_bits = (CheckedInt32(width) * bits_per_pixel).Value();
  if (!row_bits) return std::nullopt;
  return (CheckedInt32(base::DivideRoundingUp(*row_bits, CHAR_BIT)) * height).Value();
}

// The data are all the rest of the content, not only the image's, so each decoder has to stop by
// itself and report what it has consumed.
std::optional<pdf::Decoded> DecodeInlineImageData(base::ByteSpan data, const CJXQPDF_Dictionary& image,
                                                  size_t expected_size) {
  const auto [name, parameters] = FirstFilter(image);
  if (name == "FlateDecode") return FlateOrLzwDecode(parameters, /*lzw=*/false, data, expected_size);
  if (name == "LZWDecode") return FlateOrLzwDecode(parameters, /*lzw=*/true, data);
  if (name == "ASCII85Decode") return A85Decode(data);
  if (name == "ASCIIHexDecode") return HexDecode(data);
  if (name == "RunLengthDecode") return RunLengthDecode(data);

  const int width = image.GetIntegerFor("Width");
  const int height = image.GetIntegerFor("Height");
  if (name == "CCITTFaxDecode") return GatherScanlines(CreateFaxDecoder(data, width, height, parameters));
  if (name != "DCTDecode") return std::nullopt;
  const bool color_transform = !parameters || parameters->GetIntegerForOr("ColorTransform", 1) != 0;
  return GatherScanlines(host::Codecs().dct.CreateDecoder(data, width, height, 0, color_transform));
}

// Leaves the lexer behind "EI" unless it fails.
std::optional<base::Bytes> ReadImageData(CJXQPDF_ContentLexer& lexer, CJXQPDF_Dictionary& image,
                                         size_t expected_size, bool decode, pdf::ContentSession& session) {
  const size_t start = lexer.GetPosition();
  const base::ByteSpan rest = base::AsBytes(lexer.GetRest());
  if (FirstFilter(image).name.empty()) {
    // Content that ends too early gives fewer samples than expected, but never a read past its
    // end.
    const base::ByteSpan samples = rest.first(std::min(expected_size, rest.size()));
    lexer.SetPosition(start + samples.size());
    lexer.SkipPastKeyword("EI");
    return base::ToBytes(samples);
  }

  if (!session.MayDecodeImages()) {
    session.NoteLostContent();
    return std::nullopt;
  }
  // The lexer has not moved yet, so after a failure the caller can search for "EI" from the start
  // of the data.
  std::optional<pdf::Decoded> decoded = DecodeInlineImageData(rest, image, expected_size);
  if (!decoded) {
    session.NoteUndecodableImage();
    return std::nullopt;
  }
  // The decoded size is charged, as few bytes can unfold into many.
  session.SpendContent(decoded->data.size());
  lexer.SetPosition(start + decoded->consumed);
  std::optional<size_t> end = lexer.SkipPastKeyword("EI");
  if (!end) {  // damaged data seem to go on to the end of the page
    lexer.SetPosition(start);
    end = lexer.SkipPastKeyword("EI");
  }
  // Without decoding, the filter entries stay, since the encoded bytes still need them.
  if (!decode) return base::ToBytes(rest.first(end.value_or(lexer.GetPosition()) - start));
  RemoveFirstFilter(image);
  return std::move(decoded->data);
}

}  // namespace

std::unique_ptr<CJXQPDF_Dictionary> pdf::ReadInlineDictionary(CJXQPDF_ContentLexer& lexer) {
  const size_t start = lexer.GetPosition();
  std::unique_ptr<CJXQPDF_Dictionary> dictionary = NewPdfDictionary();
  Token token = lexer.NextWord();
  for (; token.kind == TokenKind::Name; token = lexer.NextWord()) {
    ObjectPtr value = lexer.ReadObject();
    // A lone "/" has no key to store under, but its value has been read, which keeps names and
    // values in step.
    if (token.text.size() > 1) dictionary->SetFor(token.text.substr(1), std::move(value));
  }
  // In "BI /W 4 n" the "n" ends the entries, so the lexer goes back and the words are read again
  // as ordinary content.
  if (token.kind == TokenKind::Keyword && token.text != "ID") {
    lexer.SetPosition(start);
    return nullptr;
  }
  ExpandInlineAbbreviations(*dictionary);
  return dictionary;
}

// An overflow gives -1, which SizeOfSamples refuses.
int pdf::BitsPerPixel(const CJXQPDF_Dictionary& image, int components) {
  return (CheckedInt32(image.GetIntegerFor("BitsPerComponent")) * components).Value().value_or(-1);
}

std::unique_ptr<CJXQPDF_Stream> ReadInlineStream(CJXQPDF_ContentLexer& lexer,
                                                 std::unique_ptr<CJXQPDF_Dictionary> dictionary,
                                                 int bits_per_pixel, bool decode,
                                                 pdf::ContentSession& session) {
  if (lexer.GetRest().empty()) return nullptr;
  // Only one white-space character separates "ID" from the data. A second one may already be a
  // sample.
  if (pdf::IsWhiteSpace(lexer.GetRest().front())) lexer.SetPosition(lexer.GetPosition() + 1);

  const std::optional<size_t> size = SizeOfSamples(*dictionary, bits_per_pixel);
  std::optional<base::Bytes> data =
      size ? ReadImageData(lexer, *dictionary, *size, decode, session) : std::nullopt;
  if (data) return NewPdfStream(std::move(*data), std::move(dictionary));
  lexer.SkipPastKeyword("EI");
  return nullptr;
}

std::optional<pdf::Decoded> GatherScanlines(std::unique_ptr<IJXQ_HostScanlineDecoder> decoder) {
  if (!decoder || decoder->GetHeight() <= 0) return std::nullopt;
  const size_t pitch = decoder->Layout().RowSize();
  const auto rows = static_cast<size_t>(decoder->GetHeight());
  // Dividing avoids the overflow that pitch * rows could have, and rows is above 0 after the first
  // check.
  if (pitch > base::limits::kMaxGatheredImageSize / rows) return std::nullopt;

  base::Bytes samples;
  for (int row = 0; row < decoder->GetHeight(); ++row) {
    const base::ByteSpan line = decoder->GetScanline(row);
    if (line.size() < pitch) break;
    base::Append(samples, line.first(pitch));
  }
  // Fills up with zeros after an early end: with 3 rows of 2 bytes and only the first one decoded,
  // 4 zero bytes follow.
  samples.resize(rows * pitch);
  return pdf::Decoded{std::move(samples), decoder->GetConsumedSize()};
}
