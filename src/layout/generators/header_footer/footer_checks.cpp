/*
 * Judges what stands at the foot of a page along two routes. For a page label, the tests only read
 * a BandFacts: the pixels of the thumbnail give the shape, the text elements give the characters.
 * For a grey pattern, the search itself is changed: paths move from `contents` to
 * `footer_elements`, found in the last row band or, failing that, in a strip along the lower edge
 * of the contents. The search is assigned to only after the last test of a route has passed.
 */
#include "layout/generators/header_footer/footer_checks.h"

#include <set>

#include "base/text/unicode_classes.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/characters/numerals.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/page_numbers.h"

namespace layout {
namespace {

// Matches a single character, the simplified or the traditional sign for "page", so the text has
// to be passed in one character at a time.
constexpr bool IsPageWord(std::u16string_view text) { return text == u"\u9875" || text == u"\u9801"; }

// Empty text fails, so a character that yields no text counts among the other characters of a
// label.
bool IsAllDigits(std::u16string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char16_t c) { return IsNumberChar(c); });
}

// Bold text at the foot is a heading, unless it is a bare number.
bool IsBareNumber(std::u16string_view text) {
  // Digits and Roman numerals may each stand among leader characters, but not together. Leader
  // characters alone pass too; the caller has by then found a page number in the band.
  bool has_digit = false, has_numeral = false;
  for (const char16_t c : text) {
    const bool is_digit = IsNumberChar(c), is_numeral = !is_digit && RomanNumeralDigitValue(c);
    if (!is_digit && !is_numeral && !IsLeaderChar(c)) return false;
    has_digit |= is_digit;
    has_numeral |= is_numeral;
  }
  return !text.empty() && !(has_digit && has_numeral);
}

// The set compares whole values, so greys that differ only in the top byte count as two colours.
// Of the one colour left, the three low bytes must be equal and at least 127: C0C0C0 passes,
// C0C0C1 and 7E7E7E fail.
bool HasSingleLightGreyColor(ElementSpan elements) {
  constexpr Argb kDarkestGrey = 127;
  std::set<Argb> colors;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const auto* path = AsPathElement(element);
    if (!path) continue;
    // A path that is both filled and stroked adds two entries. A colour that cannot be read goes
    // in as 0, which is too dark alone and a second colour beside any grey.
    if (path->IsFilledPath()) colors.insert(GetPathFillColor(*path->link()).value_or(0));
    if (path->IsStrokedPath()) colors.insert(GetPathStrokeColor(*path->link()).value_or(0));
  }
  if (colors.size() != 1) return false;
  const Argb color = *colors.begin(), blue = color & 0xFF;
  return (color >> 16 & 0xFF) == blue && (color >> 8 & 0xFF) == blue && blue >= kDarkestGrey;
}

}  // namespace

bool IsSingleTextLineBand(const BandFacts& band) {
  constexpr int kThin = 3, kFewTexts = 3;
  constexpr float kHalf = 0.5f;
  if (band.rows.Length() < kThin ||
      std::ranges::count_if(band.elements, &CJXQDFLR_ContentElement::IsText) < kFewTexts) {
    return true;
  }
  const PixelRect rows = band.search.picture.Rows(band.rows);
  const KeyBitmap& bitmap = band.bitmap();
  // Gaps between words do not count towards the width: in a picture 100 pixels wide, text may
  // cover 50 columns, however far apart they lie.
  return static_cast<float>(bitmap.Project<IsTextPixel>(rows, Axis::X).TotalLength()) <=
             kHalf * static_cast<float>(bitmap.width()) &&
         bitmap.Project<IsTextPixel>(rows, Axis::Y).Count() == 1;
}

bool IsChoiceOptionText(const CJXQDFLR_TextElement& text) {
  constexpr int kTextsBefore = 30;
  bool is_option = false;
  int looked_at = 0;
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int i = range.begin; i < range.end && looked_at < 2; ++i) {
    const char32_t c = text.GetCharCodePoint(i);
    // Entries without a character code and spaces do not use up the two looks, so "(B" still shows
    // its letter.
    if (text.GetCharCode(i) == -1 || IsSpaceChar(c)) continue;
    ++looked_at;
    is_option |= base::InRange(c, 'A', 'D') || base::InRange(c, 'a', 'd');
  }
  if (!is_option || !text.GetOwner()) return false;

  ElementList before = GetContentElementsDeep(*text.GetOwner());
  std::erase_if(before, [&](const CJXQDFLR_ContentElement* element) {
    // The text itself stays in the list, so the last option, "D", can supply its own letter.
    return !element->IsText() || element->GetPageObjectIndex() > text.GetPageObjectIndex();
  });
  if (before.size() > kTextsBefore) {
    // Only the set of the last 30 texts matters, not their order, as the test below asks just
    // whether each letter occurs. A partial sort is therefore enough.
    std::ranges::nth_element(before, before.end() - kTextsBefore, ElementContentOrderLess);
    before.erase(before.begin(), before.end() - kTextsBefore);
  }
  const CJXQ_WideString all = TextOf(before);
  return std::ranges::all_of(std::u16string_view(u"ABCD"), [&](char16_t c) { return all.FindChar(c) >= 0; });
}

bool IsPageLabelFooterBand(const BandFacts& band) {
  constexpr float kRule = 0.75f;
  constexpr size_t kMaxElements = 100, kFewElements = 3;
  constexpr int kMaxOtherChars = 10, kNarrow = 10;
  constexpr Editions kLooksForChoices = kFullOnly, kLooksAtWeight = kFullOnly;
  if (!band.rows.HasLength()) return true;
  const KeyBitmap& bitmap = band.bitmap();
  const PixelRect first_row = bitmap.Line(Axis::X, band.rows.begin);
  // A rule over more than three quarters of the first row settles the matter before any text is
  // read.
  if (static_cast<float>(bitmap.Count<IsRulePixel>(first_row)) > kRule * static_cast<float>(bitmap.width())) {
    return true;
  }
  if (band.elements.size() > kMaxElements) return false;

  bool has_page_word = false, has_page_number = false;
  int other_chars = 0;
  CJXQ_WideString band_text;
  for (const CJXQDFLR_ContentElement* element : band.elements) {
    const auto* text = AsTextElement(element);
    if (!text) continue;
    if (kLooksForChoices[band.edition()] && IsChoiceOptionText(*text)) return false;
    for (int i = text->GetCharIntRange().begin; i < text->GetCharIntRange().end; ++i) {
      if (text->GetCharCode(i) == -1) continue;
      const CJXQ_WideString character = text->GetCharText(i);
      const bool is_page_word = IsPageWord(character);
      has_page_word |= is_page_word;
      // Letters of "page" count here, digits do not. "Page 12 of 340" has six letters and at most
      // three spaces, nine in all, and stays within the limit of ten.
      other_chars += !is_page_word && !IsAllDigits(character);
    }
    CJXQ_WideString lower = text->GetAllText();
    lower.MakeLower();
    has_page_word |= lower.starts_with(u"page");
    has_page_number |= IsPageNumberText(lower);
    band_text += lower;
  }
  if (!has_page_number || other_chars > kMaxOtherChars) return false;
  if (kLooksAtWeight[band.edition()] && AllTextElementsBold(band.elements) && !IsBareNumber(band_text)) {
    return false;
  }
  // Without a page word the band must also be small: less the rows of the lower rule, three rows
  // for up to three elements, two for more. A band of four rows with one row of rule passes with
  // three elements but not with four.
  const int most_rows = band.elements.size() <= kFewElements ? 3 : 2;
  return has_page_word || (band.rows.Length() - band.search.rows_of_lower_rule <= most_rows &&
                           bitmap.Runs<IsMarkedPixel>(Axis::X, band.rows.begin).TotalLength() <= kNarrow);
}

// ---- Grey patterns

bool IsGreyPatternFooterBand(ElementSpan elements, float line_height) {
  constexpr size_t kFewest = 50;
  if (elements.size() < kFewest || !std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsPath) ||
      GroupElementsByExactIndexRuns(elements).size() != 1) {
    return false;
  }
  const float height = BoxOf(elements).Height();
  return height >= 0.5f * line_height && height <= 2 * line_height && HasSingleLightGreyColor(elements);
}

bool FindGreyPatternFooter(BandSearch& search) {
  constexpr int kRows = 3;
  constexpr float kMostlyGraphics = 0.8f, kNearlyAll = 0.95f, kMostOfWidth = 0.75f;
  constexpr size_t kFewestInStrip = 60, kFewest = 50;
  const KeyBitmap& bitmap = search.picture.bitmap;
  // One pixel of the picture is taken as half a line, which sets the scale for the heights below.
  const float line_height = 2 * search.pixel_size();
  if (search.contents.empty() || bitmap.height() < kRows) return false;
  const PixelRect last_rows{0, bitmap.height() - kRows, bitmap.width(), kRows};
  if (static_cast<float>(bitmap.Count<IsGraphicPixel>(last_rows)) >
      kMostlyGraphics * static_cast<float>(last_rows.Area())) {
    return false;
  }
  const CJXQDFLR_IntRange band = search.row_bands.Back();
  // When a thin band fails the pattern test, the search goes on to the strip. A taller band gets
  // there only if the last three rows hold text, since the pattern may then share its band with a
  // footer line.
  if (band.Length() <= kRows) {
    BandSplit split = SplitByBand(search.picture, search.contents, band, BandSide::kFooter, search.edition());
    if (IsGreyPatternFooterBand(split.inside, line_height)) {
      search.contents = std::move(split.outside);
      search.footer_elements = std::move(split.inside);
      return true;
    }
  } else if (!bitmap.Any<IsTextPixel>(last_rows)) {
    return false;
  }

  const CJXQDFLR_Rect whole = BoxOf(search.contents);
  CJXQDFLR_Rect strip = whole;
  strip.top = strip.bottom + 3 * line_height;
  ElementList strokes, others, outside;
  for (CJXQDFLR_ContentElement* element : search.contents) {
    const bool is_in_strip = strip.Contains(BoxOf(*element));
    (!is_in_strip ? outside : element->IsPath() ? strokes : others).push_back(element);
  }
  if (others.empty() || strokes.size() < kFewestInStrip) return false;
  ElementGroups groups = GroupElementsByExactIndexRuns(strokes);
  const auto pattern = std::ranges::max_element(groups, {}, &ElementList::size);
  const CJXQDFLR_Rect box = BoxOf(*pattern);
  // The largest run must make up nearly all strokes in the strip: 57 of 60. Its box must also span
  // three quarters of the contents' width.
  if (pattern->size() < kFewest ||
      static_cast<float>(pattern->size()) < kNearlyAll * static_cast<float>(strokes.size()) ||
      box.Width() < kMostOfWidth * whole.Width() || box.Height() < 0.5f * line_height ||
      box.Height() > 2 * line_height || !HasSingleLightGreyColor(*pattern)) {
    return false;
  }
  search.footer_elements = std::move(*pattern);
  // The emptied group goes first, then the strokes outside the pattern return to the contents with
  // the other elements of the strip. They are appended at the end, so the contents do not keep
  // their former order.
  groups.erase(pattern);
  for (const ElementList& group : groups) others.insert(others.end(), group.begin(), group.end());
  search.contents = std::move(outside);
  search.contents.insert(search.contents.end(), others.begin(), others.end());
  return true;
}

}  // namespace layout
