/*
 * Picks the glyphs that draw an Arabic word with its letters properly joined, using only what an
 * embedded font still tells. The constructor reads the outline of each Arabic code in the
 * "ToUnicode" map, finds the stroke that glyphs share at their left edge, and files each code in
 * `forms_` under its letters and joints. `ShapeWord` works out from Unicode which joints each
 * letter of a word needs, and `FindCode` looks for a code that has them. After construction
 * `forms_` is only read.
 */
#include "pdf/writing/joined_letters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "base/text/presentation_forms.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "graphics/raster/path_data.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/pdf_font.h"

namespace {

using pdf::Joints;

// ---- What Unicode tells ----

// Returns the letters without what only some languages draw in another way.
std::u16string PlainLetters(std::u16string letters) {
  // U+0649 and U+064A both become U+06CC, so a font that lists a glyph as one and names it as the
  // other is not taken to contradict itself. This serves comparison only; the keys of `forms_`
  // keep their letters.
  constexpr std::pair<char16_t, char16_t> kAlike[] = {{u'\u0649', u'\u06CC'}, {u'\u064A', u'\u06CC'},
                                                      {u'\u0643', u'\u06A9'}, {u'\u06BE', u'\u0647'},
                                                      {u'\u06C1', u'\u0647'}, {u'\u06D5', u'\u0647'}};
  for (char16_t& letter : letters) {
    const auto* const alike = std::ranges::find(kAlike, letter, &std::pair<char16_t, char16_t>::first);
    if (alike != std::end(kAlike)) letter = alike->second;
  }
  return letters;
}

// Returns how a presentation form is joined.
Joints JointsOfForm(char16_t form) {
  // U+FE91, an initial beh, is joined behind only; the isolated U+FE8F has neither joint.
  const int type = u_getIntPropertyValue(form, UCHAR_DECOMPOSITION_TYPE);
  return {.before = type == U_DT_FINAL || type == U_DT_MEDIAL,
          .behind = type == U_DT_INITIAL || type == U_DT_MEDIAL};
}

// Text of a page may have a lam and the alef behind it as one character.
bool IsLamAlefInOne(char16_t letter) { return base::InRange(letter, 0xFEF5, 0xFEFC); }

// Returns nothing for marks, which stand on any letter, and for signs.
std::vector<std::optional<Joints>> JointsIn(std::u16string_view word) {
  std::vector<std::optional<Joints>> joints(word.size());
  std::optional<size_t> before;  // the last letter that joins the next one
  for (size_t i = 0; i < word.size(); ++i) {
    // The ligature ends in an alef, so it joins the letter before it but not the one behind.
    const int type =
        IsLamAlefInOne(word[i]) ? U_JT_RIGHT_JOINING : u_getIntPropertyValue(word[i], UCHAR_JOINING_TYPE);
    // `before` is left alone here, so letters join across a mark between them.
    if (type == U_JT_TRANSPARENT) continue;
    const bool joins_before =
        type == U_JT_DUAL_JOINING || type == U_JT_RIGHT_JOINING || type == U_JT_JOIN_CAUSING;
    if (base::MajorClassOf(word[i]) == base::MajorClass::Letter) joints[i].emplace();
    if (joins_before && before) {
      joints[i]->before = true;
      joints[*before]->behind = true;
    }
    // An alef joins only backwards and so breaks the chain. In beh, alef, beh the first beh gets
    // `behind`, the alef gets `before`, and the last beh gets neither.
    before = joints[i] && type != U_JT_RIGHT_JOINING && joins_before ? std::optional(i) : std::nullopt;
  }
  return joints;
}

bool IsLamAlef(std::u16string_view letters) {
  constexpr std::u16string_view kAlefs = u"\u0622\u0623\u0625\u0627";
  // At the end of a word the caller's pair has just one letter, hence the test of the size.
  return letters.size() == 2 && letters[0] == u'\u0644' && kAlefs.find(letters[1]) != kAlefs.npos;
}

// ---- What the glyphs tell ----

struct Stroke {  // in ems, where a vertical line cuts it
  float bottom = 0, top = 0;

  bool IsLike(const Stroke& other) const {
    // Both ends must be this close: 0.100 to 0.160 is like 0.110 to 0.150.
    constexpr float kRounded = 0.015f;
    return std::abs(bottom - other.bottom) < kRounded && std::abs(top - other.top) < kRounded;
  }
};

std::vector<Stroke> StrokesAt(const CJXQ_PathData& outline, float x) {
  std::vector<float> edges;
  const std::span<const CJXQ_PathPoint> points = outline.points();
  for (size_t i = 1; i < points.size(); ++i) {
    const CJXQ_PathPoint &from = points[i - 1], &to = points[i];
    // A move starts a new contour and draws nothing. A point exactly at `x` counts as right of it,
    // so a corner there is not cut twice, and vertical segments drop out before the division
    // below.
    if (to.kind == pdf::PointKind::Move || (from.x < x) == (to.x < x)) continue;
    // From (0, 0.1) to (0.02, 0.3), a cut at 0.005 is a quarter of the way and gives 0.15.
    edges.push_back(from.y + (to.y - from.y) * (x - from.x) / (to.x - from.x));
  }
  std::ranges::sort(edges);
  std::vector<Stroke> strokes;
  // Sorted cuts enter and leave the ink in turn: 0, 0.1, 0.4 and 0.5 make one stroke from 0 to 0.1
  // and one from 0.4 to 0.5. An odd cut at the end is ignored.
  for (size_t i = 0; i + 1 < edges.size(); i += 2) strokes.push_back({edges[i], edges[i + 1]});
  return strokes;
}

struct Glyph {
  uint32_t code;
  std::u16string letters;
  std::vector<Stroke> left, right;  // that reach the neighbours
  char16_t name = 0;                // by the font's own list of characters; 0: it has none
};

std::optional<Glyph> ReadGlyph(const CJXQPDF_Font& font, uint32_t code, std::u16string_view letters) {
  constexpr float kEdge = 0.005f;  // strokes are cut so far within the glyph
  constexpr uint32_t kNoName = 0xFFFF;
  const pdf::FontGlyph drawn = font.GlyphForCharCode(code);
  // Glyph 0 stands for a missing character, and a glyph from another face says nothing about the
  // strokes of this one.
  if (drawn.index <= 0 || drawn.face != &font.GetFace()) return std::nullopt;
  const auto outline = drawn.face->LoadGlyphPath(drawn.index, 0);
  if (!outline) return std::nullopt;
  // The right cut is measured from the advance, not from the edge of the ink, because the next
  // glyph begins there.
  const float width = static_cast<float>(font.GetFaceAdvance(code)) / pdf::kGlyphUnitsPerEm;
  const uint32_t name = font.GetFirstFaceCode(drawn.index);
  return Glyph{.code = code,
               .letters = std::u16string(letters),
               .left = StrokesAt(*outline, kEdge),
               .right = StrokesAt(*outline, width - kEdge),
               .name = name < kNoName && IsArabicBlockChar(name) ? static_cast<char16_t>(name) : u'\0'};
}

// All joints of a font are alike: most letters have one on their left.
Stroke FindJoint(const std::vector<Glyph>& glyphs) {
  Stroke joint;
  // The count includes the glyph itself, so a stroke needs at least two glyphs to be chosen.
  // Otherwise the joint stays empty, from 0 to 0.
  int64_t most = 1;  // one alone is none
  for (const Glyph& glyph : glyphs) {
    for (const Stroke& stroke : glyph.left) {
      const auto has_stroke = [&](const Glyph& other) {
        return std::ranges::any_of(other.left, [&](const Stroke& s) { return s.IsLike(stroke); });
      };
      const int64_t count = std::ranges::count_if(glyphs, has_stroke);
      if (count > most) joint = stroke, most = count;
    }
  }
  return joint;
}

}  // namespace

pdf::JoinedLetters::JoinedLetters(const CJXQPDF_Font& font) {
  const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
  // `forms_` then stays empty, and `ShapeWord` finds nothing for any letter.
  if (!texts || !font.IsEmbedded() || font.AsType3Font()) return;
  std::vector<Glyph> glyphs;
  for (const uint32_t code : texts->GetCodes()) {
    const CJXQ_WideString letters = texts->Lookup(code);
    if (letters.empty() || !IsArabicBlockChar(letters[0])) continue;
    std::optional<Glyph> glyph = ReadGlyph(font, code, letters);
    if (!glyph) continue;
    // Here the text itself tells the form. The letters are stored decomposed, U+FE91 as U+0628,
    // since words are looked up by plain letters.
    if (letters.size() == 1 && base::IsPresentationForm(letters[0])) {
      glyph->name = letters[0];
      glyph->letters = DecomposeUnicodeChar(letters[0]);
    }
    glyphs.push_back(std::move(*glyph));
  }
  const Stroke joint = FindJoint(glyphs);
  const auto has_joint = [&](const std::vector<Stroke>& strokes) {
    // An empty joint means that none was found; without this test, strokes close to 0 would match
    // it.
    return joint.top > joint.bottom &&
           std::ranges::any_of(strokes, [&](const Stroke& stroke) { return stroke.IsLike(joint); });
  };
  for (const Glyph& glyph : glyphs) {
    // Some files say of a glyph that it is another letter.
    const bool is_other =
        glyph.name != 0 && PlainLetters(DecomposeUnicodeChar(glyph.name)) != PlainLetters(glyph.letters);
    if (is_other) continue;
    // A name that is a presentation form settles the joints; strokes decide only without one.
    // Arabic runs from right to left, so the letter before touches the right edge.
    const Joints joints = base::IsPresentationForm(glyph.name)
                              ? JointsOfForm(glyph.name)
                              : Joints{.before = has_joint(glyph.right), .behind = has_joint(glyph.left)};
    forms_[glyph.letters].push_back({glyph.code, joints});
  }
}

std::optional<uint32_t> pdf::JoinedLetters::FindCode(std::u16string_view letters,
                                                     std::optional<Joints> joints, uint32_t present) const {
  const auto known = forms_.find(std::u16string(letters));
  if (known == forms_.end()) return std::nullopt;
  std::optional<uint32_t> found;
  for (const Form& form : known->second) {
    // Without `joints`, as for marks, any form will do.
    if (joints && form.joints != *joints) continue;
    // With equal forms 5 and 9, a present 9 stays, while a present 7 gives 5, the first one filed.
    if (form.code == present) return present;
    if (!found) found = form.code;
  }
  return found;
}

std::vector<pdf::JoinedGlyph> pdf::JoinedLetters::ShapeWord(std::u16string_view word,
                                                            const std::vector<uint32_t>& codes) const {
  // `joints` and `codes` are both indexed by the characters of `word`, so `codes` needs an entry
  // for each of them.
  const std::vector<std::optional<Joints>> joints = JointsIn(word);
  std::vector<JoinedGlyph> glyphs;
  for (size_t i = 0; i < word.size();) {
    const std::u16string_view pair = word.substr(i, 2);
    const int count = IsLamAlef(pair) ? 2 : 1;
    std::optional<Joints> wanted = joints[i];
    // Lam is a letter, so `wanted` has a value. Its `behind` meant the alef, which is now inside
    // the same glyph.
    if (count == 2) wanted->behind = false;
    // A ligature that is one character is looked up by its two letters, yet `count` stays 1, as it
    // fills one place in `word`.
    const std::u16string letters =
        IsLamAlefInOne(word[i]) ? DecomposeUnicodeChar(word[i]) : std::u16string(word.substr(i, count));
    const std::optional<uint32_t> code = FindCode(letters, wanted, codes[i]);
    // One missing form gives up the whole word, so the caller never gets part of it.
    if (!code) return {};
    glyphs.push_back({*code, count});
    i += count;
  }
  return glyphs;
}
