/*
 * Turns the dictionary of a Type 3 font into widths, characters and parsed glyphs. LoadKind reads
 * the matrix before the box and widths that it scales, and the encoding before the steps that
 * correct characters by glyph name. Glyphs are parsed when LoadGlyph first needs them; cache_ then
 * points to records owned by records_. Boxes and the em size rest on LoadGlyph, so asking for them
 * may parse content. The document's mutex guards this state and must be recursive, since GetEmSize
 * holds it while LoadGlyph takes it again.
 */
#include "pdf/font/fonts/type3_font.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "base/ascii.h"
#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form.h"
#include "pdf/page/form_object.h"

using pdf::kByteCodeCount;

namespace {

constexpr float kPerEm = pdf::kGlyphUnitsPerEm;
constexpr char16_t kFirstLigature = 0xFB00, kLastLigature = 0xFB04;  // ff, fi, fl, ffi, ffl

// Glyphs may show text in any Type 3 font, so the depth belongs to the thread.
thread_local int glyph_nesting = 0;

int Rounded(float value) { return pdf::ClampMetric(base::RoundToInt(value)); }
int Truncated(float value) { return pdf::ClampMetric(base::ToIntClamped(value)); }

// Browsers paint the colours of an emoji as patterns far larger than the glyph, through small clips.
CJXQ_FloatRect MeasureInk(const CJXQPDF_PageObjects& glyph) {
  CJXQ_FloatRect ink;
  for (const auto& object : glyph.GetObjects()) {
    const CJXQPDF_FormObject* const part = object->AsForm();
    // A nested form is measured by its own contents and brought into this glyph's space by its
    // matrix, so clips inside it count as well.
    CJXQ_FloatRect box =
        part && part->form ? part->matrix.TransformRect(MeasureInk(*part->form)) : object->GetPaintedBox();
    // Each box is cut before it joins the union: a pattern 1000 wide behind a clip 50 wide adds no
    // more than 50.
    if (object->clip_path) box.Intersect(object->clip_path.GetClipBox());
    ink.UnionNonEmpty(box);
  }
  return ink;
}

}  // namespace

CJXQPDF_Type3Glyph::CJXQPDF_Type3Glyph() = default;
CJXQPDF_Type3Glyph::~CJXQPDF_Type3Glyph() = default;

CJXQPDF_Type3Font::CJXQPDF_Type3Font(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary)
    : CJXQPDF_SimpleFont(FontKind::kType3, document, dictionary) {
  // A width of 0 means "not stated": GetCharAdvance then asks the glyph itself.
  widths_.fill(0);
}

CJXQPDF_Type3Font::~CJXQPDF_Type3Font() = default;

bool CJXQPDF_Type3Font::LoadKind() {
  if (!document_) return false;
  resources_ = dictionary_->GetDictFor("Resources");
  glyph_streams_ = dictionary_->GetDictFor("CharProcs");
  font_matrix_ = dictionary_->GetMatrixFor("FontMatrix");
  if (const CJXQPDF_Array* box = dictionary_->GetArrayFor("FontBBox")) {
    // Only the matrix's scales are applied, not its skew or offset. With a scale of 0.01, an edge
    // at 75 becomes 75 * 0.01 * 1000 = 750.
    const auto edge = [&](size_t index, float scale) {
      return Truncated(box->GetNumberAt(index) * scale * kPerEm);
    };
    // FontBBox lists left, bottom, right, top, while font_box_ takes the top second, hence the
    // indexes 0, 3, 2, 1.
    font_box_ = {edge(0, font_matrix_.a), edge(3, font_matrix_.d), edge(2, font_matrix_.a),
                 edge(1, font_matrix_.d)};
  }
  LoadScaledWidths();

  if (!dictionary_->GetDirectObjectFor("Encoding")) return true;
  LoadEncoding();
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const char* name = GetCodeGlyphName(code);
    const char16_t unit = name ? UnicodeOfName(name) : 0;
    // A code without a name, or with a name that has no Unicode value, stands for the character of
    // its own number: 65 for "A".
    unicodes_[code] = unit != 0 ? unit : static_cast<char16_t>(code);
  }
  // Both steps overwrite what the loop has set, so they must follow it. Numbered names come last
  // and win.
  NameTexLigatures();
  ReadNumberedNames();
  return true;
}

// Some programs call a glyph by the decimal number of its ASCII character: "L" is "/76".
void CJXQPDF_Type3Font::ReadNumberedNames() {
  constexpr int kFirst = ' ', kLast = '~';
  // The numbers are gathered apart because a single name of another kind ends the method, and
  // unicodes_ must then be untouched.
  pdf::EncodingTable numbers{};
  for (uint32_t code = 0; code < differences_.size(); ++code) {
    const std::string& name = differences_[code];
    if (name.empty() || name == ".notdef") continue;
    int number = 0;
    const char* const end = name.data() + name.size();
    // The whole name has to be digits, so "7a" fails as its end is not reached. A number too large
    // for an int leaves `number` at 0, which is below kFirst and fails too.
    if (std::from_chars(name.data(), end, number).ptr != end || number < kFirst || number > kLast) return;
    numbers[code] = static_cast<char16_t>(number);
  }
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    if (numbers[code] == 0) continue;
    unicodes_[code] = numbers[code];
    has_numbered_names_ = true;
  }
}

// Some programs name the glyphs of TeX's text fonts by their codes alone: "A", but also a control character
// for the ligature "fi". TeX's fonts for formulas have Greek letters there, and no punctuation where ASCII
// has it.
void CJXQPDF_Type3Font::NameTexLigatures() {
  constexpr int kFirst = 11, kLast = 15;
  constexpr int kFewestLetters = 8;
  const auto is_named_by_code = [this](int code) {
    const std::string_view name = GetCodeGlyphName(code) ? GetCodeGlyphName(code) : "";
    // Old files have such names as "#0C".
    const char escaped[] = {'#', base::kUpperHexDigits[code / 16], base::kUpperHexDigits[code % 16]};
    // For code 12 the escaped form is "#0C", as 12 / 16 is 0 and 12 % 16 is 12. The plain form is
    // the single character with that code.
    return name == std::string_view(escaped, 3) || (name.size() == 1 && name[0] == code);
  };
  int letters = 0;
  for (int letter = 'a'; letter <= 'z'; ++letter) letters += is_named_by_code(letter);
  // Eight of the 26 letters are enough, because a subset font may hold only those that its text
  // uses.
  if (letters < kFewestLetters || !(is_named_by_code(',') || is_named_by_code('.'))) return;
  // Code 12 becomes 0xFB00 + 12 - 11 = 0xFB01, the ligature "fi". The comparison needs widths_, so
  // LoadScaledWidths must have run before.
  for (int code = kFirst; code <= kLast; ++code) {
    // In typewriter fonts all are as wide as an "i", and none is a ligature.
    if (is_named_by_code(code) && widths_[code] > widths_['i'])
      unicodes_[code] = static_cast<char16_t>(kFirstLigature + code - kFirst);
  }
}

void CJXQPDF_Type3Font::LoadScaledWidths() {
  const CJXQPDF_Array* widths = dictionary_->GetArrayFor("Widths");
  // A negative FirstChar turns into a huge unsigned number, so the loop below ends before its
  // first round. Widths for codes past the table are ignored.
  const size_t first = static_cast<uint32_t>(dictionary_->GetIntegerFor("FirstChar"));
  for (size_t i = 0; widths && i < widths->size() && first + i < kByteCodeCount; ++i) {
    widths_[first + i] = Rounded(widths->GetNumberAt(i) * font_matrix_.a * kPerEm);
  }
}

void CJXQPDF_Type3Font::SetFallbackResources(CJXQPDF_Dictionary* resources) {
  const std::lock_guard lock(document_->GetMutex());
  // Glyphs parsed before this call without any resources are not final: LoadGlyph parses them
  // again once it finds some.
  fallback_resources_ = resources;
}

CJXQPDF_Type3Glyph* CJXQPDF_Type3Font::LoadGlyph(uint32_t code) const {
  if (code >= kByteCodeCount) return nullptr;
  const std::lock_guard lock(document_->GetMutex());
  CachedGlyph& cached = cache_[code];
  // A glyph is final if it was parsed with resources, or as long as there are still none to parse
  // it with.
  const bool is_final = cached.glyph && (cached.had_resources || !GetResources());
  // A glyph whose content shows its own code gets here while it is loading. It receives the older
  // record or null, and the recursion ends.
  if (is_final || cached.is_loading) return cached.glyph;

  cached.is_loading = true;
  std::unique_ptr<CJXQPDF_Type3Glyph> glyph = ParseGlyph(code, true);
  cached.is_loading = false;
  // A failed parse is not remembered, so the next call tries again, and an earlier record stays in
  // use.
  if (glyph) {
    cached.had_resources = GetResources() != nullptr;
    // Records are only appended and each is held by its own pointer, so growth of the vector does
    // not move a glyph that a caller holds.
    cached.glyph = records_.emplace_back(std::move(glyph)).get();  // the record it replaces may be in use
  }
  return cached.glyph;
}

std::unique_ptr<CJXQPDF_Type3Glyph> CJXQPDF_Type3Font::ParseGlyph(uint32_t code,
                                                                  bool trust_stated_box) const {
  // Glyphs nested deeper than the limit count as missing: `level` is then false and no stream is
  // looked up.
  const base::DepthGuard level(glyph_nesting, base::limits::kMaxType3Nesting);
  const char* name = GetCodeGlyphName(code);
  CJXQPDF_Stream* stream = level && name && glyph_streams_ ? glyph_streams_->GetStreamFor(name) : nullptr;
  if (!stream) return nullptr;

  pdf::Type3GlyphMetrics stated;
  auto form = std::make_unique<CJXQPDF_Form>(document_, stream, pdf::FormResources{.page = GetResources()});
  form->ParseContent({.glyph = &stated});

  CJXQ_FloatRect box{stated.left / kPerEm, stated.right / kPerEm, stated.bottom / kPerEm,
                     stated.top / kPerEm};
  // A glyph that begins with d0 states no box, so its ink is measured. Callers that distrust the
  // stated box force the same with `trust_stated_box` false.
  if (!trust_stated_box || box.IsEmpty()) box = MeasureInk(*form);
  // Stated and measured boxes are both in glyph space up to here; the matrix takes either to text
  // space.
  box.Transform(font_matrix_);

  auto glyph = std::make_unique<CJXQPDF_Type3Glyph>();
  glyph->is_colored = stated.colored;
  glyph->width = Rounded(static_cast<float>(stated.width) * font_matrix_.GetXUnit());
  glyph->box = {Rounded(box.left * kPerEm), Rounded(box.top * kPerEm), Rounded(box.right * kPerEm),
                Rounded(box.bottom * kPerEm)};
  glyph->charge = form->charge;
  // A glyph that draws nothing, such as a space, keeps its width and charge but has no form.
  if (form->CountObjects() > 0) glyph->form = std::move(form);
  return glyph;
}

std::optional<CJXQ_FloatRect> CJXQPDF_Type3Font::MeasureGlyphInkBox(uint32_t code) const {
  const std::lock_guard lock(document_->GetMutex());
  // The cache is passed by: the content is parsed afresh on each call and dropped afterwards, so
  // the cached record keeps its stated box.
  const std::unique_ptr<CJXQPDF_Type3Glyph> glyph = ParseGlyph(code, false);
  if (!glyph) return std::nullopt;
  return CJXQ_FloatRect::FromIntRect({glyph->box.left, glyph->box.bottom, glyph->box.right, glyph->box.top});
}

float CJXQPDF_Type3Font::GetEmSize() const {
  const std::lock_guard lock(document_->GetMutex());
  // 0 can mark "not measured" because MeasureEmSize never returns it: an em of 0 comes back as 1
  // in size.
  if (em_size_ == 0) em_size_ = MeasureEmSize();
  return em_size_;
}

bool CJXQPDF_Type3Font::IsEmSizeKnown() const {
  // Called for its side effect: the measurement also sets is_em_size_known_.
  GetEmSize();
  return is_em_size_known_;
}

// Some programs number the glyphs as they are used. What has the code of a tall letter may be a small one
// then, and many glyphs are taller.
bool CJXQPDF_Type3Font::AreTallGlyphs(std::vector<int> heights) const {
  constexpr float kMuchTaller = 1.3f, kMostTaller = 0.1f;  // of all glyphs
  // Letters that hang from the baseline have negative heights, so the order goes by magnitude. The
  // caller must pass at least one height, or there is no median.
  std::ranges::sort(heights, {}, [](int height) { return std::abs(height); });
  // With a median of 700 the limit is about 910, and of 40 glyphs that have a height no more than
  // 4 may exceed it.
  const float limit = kMuchTaller * static_cast<float>(std::abs(heights[heights.size() / 2]));
  int all = 0, taller = 0;
  for (uint32_t code = 0; code < kByteCodeCount; ++code) {
    const pdf::GlyphBox box = GetCharBox(code);
    if (box.top == box.bottom) continue;
    ++all;
    taller += static_cast<float>(std::max(std::abs(box.top), std::abs(box.bottom))) > limit;
  }
  return static_cast<float>(taller) <= kMostTaller * static_cast<float>(all);
}

float CJXQPDF_Type3Font::MeasureEmSize() const {
  constexpr std::u16string_view kTall = u"HEITLdhklbBDFMNPRAKUVWXYZ1452";
  constexpr float kTallLetter = 0.69f, kUsualSign = 0.65f;  // of an em
  constexpr size_t kEnough = 5;
  std::vector<int> heights;  // below 0 for letters that hang from their baseline
  const auto add = [&](const pdf::GlyphBox& box) {
    // The edge farther from the baseline counts, with its sign: a box from -10 down to -700 adds
    // -700.
    heights.push_back(std::abs(box.top) < std::abs(box.bottom) ? box.bottom : box.top);
  };
  for (const char16_t letter : kTall) {
    const uint32_t code = CharCodeFromUnicode(letter);
    const pdf::GlyphBox box = code == pdf::kNoCharCode ? pdf::GlyphBox{} : GetCharBox(code);
    if (box.top != box.bottom) add(box);
    if (heights.size() == kEnough) break;
  }
  const bool has_letters = !heights.empty() && AreTallGlyphs(heights);
  is_em_size_known_ = has_letters;
  // Letters that fail the test are dropped, and every glyph that is not flat is measured instead.
  if (!has_letters) heights.clear();
  for (uint32_t code = 0; !has_letters && code < kByteCodeCount; ++code) {
    const pdf::GlyphBox box = GetCharBox(code);
    // A box 600 wide and up to 300 high is flat, like a dash. So is an empty box, as 0 <= 0, which
    // keeps codes without a glyph out.
    const bool is_flat = 2 * std::abs(box.top - box.bottom) <= box.right - box.left;
    if (!is_flat) add(box);
  }
  if (heights.empty()) return 1;
  std::ranges::sort(heights);
  // Letters with a median of 690 give 690 / 1000 / 0.69 = 1. A median of 7590 gives 11, as in a
  // font drawn in pixels.
  const float em =
      static_cast<float>(heights[heights.size() / 2]) / kPerEm / (has_letters ? kTallLetter : kUsualSign);
  // Letters may be large or small on their em, and a few signs even more so.
  const float most_usual = has_letters ? 2 : 8;
  // Between 1/2 and 2 for letters, or 1/8 and 8 for signs, the size is taken as exactly 1 and only
  // the sign is kept: 1.2 becomes 1, but 11 stays.
  const bool is_usual = std::abs(em) < most_usual && std::abs(em) > 1 / most_usual;
  return em == 0 || is_usual ? std::copysign(1.0f, em) : em;
}

void CJXQPDF_Type3Font::ReleaseGlyphs() {
  // The cache points into records_, so both are emptied together. Every pointer that LoadGlyph has
  // handed out ends here.
  cache_ = {};
  records_.clear();
}

int CJXQPDF_Type3Font::GetCharAdvance(uint32_t code) const {
  // A code out of range gets the advance of code 0, whereas GetCharBox gives it an empty box.
  if (code >= kByteCodeCount) code = 0;
  if (widths_[code] != 0) return widths_[code];
  const CJXQPDF_Type3Glyph* glyph = LoadGlyph(code);
  return glyph ? glyph->width : 0;
}

pdf::GlyphBox CJXQPDF_Type3Font::GetCharBox(uint32_t code) const {
  const CJXQPDF_Type3Glyph* glyph = LoadGlyph(code);
  return glyph ? glyph->box : pdf::GlyphBox{};
}

bool CJXQPDF_Type3Font::HasUnicodeFor(uint32_t code) const {
  // Besides ToUnicode, a meaningful or numbered name will do. The last test accepts the ligatures
  // set by NameTexLigatures, whose names may say nothing.
  return !ToUnicodeText(code).empty() ||
         (DifferenceName(code) && (has_numbered_names_ || UnicodeOfName(DifferenceName(code)) != 0)) ||
         (code < kByteCodeCount && unicodes_[code] >= kFirstLigature && unicodes_[code] <= kLastLigature);
}

// Codes whose glyphs have meaningless names count as the characters of the same number. Where the font says
// which characters it has, those are others.
uint32_t CJXQPDF_Type3Font::FindCodeInEncoding(char16_t unit) const {
  const uint32_t code = CJXQPDF_SimpleFont::FindCodeInEncoding(unit);
  if (code == pdf::kNoCharCode || !GetToUnicodeMap()) return code;
  // With a ToUnicode map, code 65 is refused for "A" if its own text is "g".
  return HasUnicodeFor(code) && UnicodeFromCharCode(code).starts_with(unit) ? code : pdf::kNoCharCode;
}

bool CJXQPDF_Type3Font::IsUnicodeMissing(char16_t unit) const {
  // A character also counts as missing when it has a code but the font holds no glyph stream for
  // it.
  return !LoadGlyph(CharCodeFromUnicode(unit));
}
