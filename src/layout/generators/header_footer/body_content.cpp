/*
 * Decides whether a band reads as part of the body by putting its text through a table of
 * independent rules. IsBodyContentBand groups the elements into lines, takes the text of each line
 * and hands both to the rules as one BandText, so that the grouping is shared. The rules look at
 * wording, punctuation, font sizes, bold type and, through the bitmap, at rules drawn in the band.
 * TopLineIsNotTableCaption does its own grouping, since the edition decides there whether text in
 * graphics takes part.
 */
#include "layout/generators/header_footer/body_content.h"

#include <map>

#include "base/text/unicode_classes.h"
#include "layout/basics/range_places.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_shapes.h"
#include "layout/generators/header_footer/framing_rules.h"

namespace layout {
namespace {

// `texts` skips lines without text, so its indices need not match those of `lines`. No entry is
// empty, which the rules rely on when they read `back()` or `line[0]`. The band is held by
// reference and must outlive this.
struct BandText {
  const BandFacts& band;
  std::vector<ElementList> lines;
  std::vector<CJXQ_WideString> texts;  // of the lines that have any
};

bool AnyText(const BandText& text, auto test) { return std::ranges::any_of(text.texts, test); }

// ---- The rules

bool IsTableCaption(const BandText& text) {
  return !TopLineIsNotTableCaption(text.band.elements, text.band.edition());
}

// One extra row is allowed, since text rarely begins and ends on the borders of pixels: for a band
// of 2 rows, a height of 3 pixels still fits and 4 reaches beyond.
bool ReachesBeyondBand(const BandText& text) {
  CJXQDFLR_Rect box;
  for (const ElementList& line : text.lines) box.Union(BoxOf(line));
  const std::optional<PixelRect> pixels = text.band.search.picture.PixelBox(box);
  return pixels && pixels->height > text.band.rows.Length() + 1;
}

// Applies to a band with a single line of text. An opening title mark counts from the second
// character on, if no closing one follows anywhere; more than two colons, as in "Name: A Date: B
// Place: C", suggest a form to fill in.
bool IsUnfinishedLine(const BandText& text) {
  constexpr int kManyColons = 2;
  if (text.texts.size() != 1) return false;
  const CJXQ_WideString& line = text.texts[0];
  const char16_t last = line.back();
  if (IsColonChar(last) || last == '%' || last == '.' || last == u'\u201D') return true;
  if (line.FindChar(u'\u300A') >= 1 && line.FindChar(u'\u300B') < 0) return true;
  return std::ranges::count_if(line, [](char16_t c) { return IsColonChar(c); }) > kManyColons;
}

bool IsNumberedNote(const BandText& text) {
  return text.band.side == BandSide::kFooter && text.texts.size() <= 3 &&
         AnyText(text, [](const CJXQ_WideString& line) { return base::InRange(line[0], 0x2460, 0x24FF); });
}

// Counts how many dots or dashes a character draws, so that leaders made of different characters
// can be added up. In the default case the comparison turns into 1 for a single dot and 0 for
// anything else.
int LeaderWeight(char16_t c) {
  switch (c) {
    case u'\u2025':
      return 2;
    case u'\u2026':
    case u'\u2505':
      return 3;
    case u'\u2509':
      return 4;
    default: {
      constexpr std::u16string_view kDots =
          u".\u2022\u2024\u2027\u2219\u00B7\uFE52\uFF0E\uFF65\uFBB2\uFBB3\u30FB";
      return kDots.find(c) != std::u16string_view::npos;
    }
  }
}

bool HasLeader(const CJXQ_WideString& line) {
  constexpr int kShortestLine = 5, kLeader = 8;  // characters
  if (line.GetLength() < kShortestLine) return false;
  int weight = 0;
  for (const char16_t c : line) {
    const int more = LeaderWeight(c);
    if (more == 0 && weight >= kLeader) return true;
    weight = more == 0 ? 0 : weight + more;
  }
  return weight >= kLeader;
}

bool HasLeaderOrSentence(const BandText& text) {
  constexpr size_t kFewLines = 3;
  constexpr int kShortestLine = 5;  // characters
  // Leaders count in a band of any length, but an ideographic full stop only where there are one
  // or two lines of text.
  return AnyText(text, [&](const CJXQ_WideString& line) {
    return HasLeader(line) || (text.texts.size() < kFewLines && line.GetLength() >= kShortestLine &&
                               line.FindChar(u'\u3002') >= 0);
  });
}

bool HasLargeOrMixedText(const BandText& text) {
  constexpr float kLarge = 35, kMixed = 4;  // points
  ElementList texts(text.band.elements.begin(), text.band.elements.end());
  KeepIf(texts, [](const CJXQDFLR_ContentElement* element) { return element->IsText(); });
  const std::vector<float> sizes = CollectElementFontSizes(texts);
  // minmax must not be given an empty range. After it, sizes 9 and 14 count as mixed with a
  // difference of 5, while 10 and 14 do not, as 4 is the limit.
  if (sizes.empty()) return false;
  const auto [smallest, largest] = std::ranges::minmax(sizes);
  return largest > kLarge || largest - smallest > kMixed;
}

// Text on a coloured box may be bold and yet a running head.
bool HasBoldLine(const BandText& text) {
  // One text inside one coloured box switches the rule off for the whole band, even for bold lines
  // outside that box.
  for (const CJXQDFLR_ContentElement* box : text.band.elements) {
    if (box->IsOrCarriesText() || !GetPathElementArgb(*box)) continue;
    for (const CJXQDFLR_ContentElement* element : text.band.elements) {
      if (element->IsOrCarriesText() && BoxOf(*box).Contains(BoxOf(*element))) return false;
    }
  }
  return std::ranges::any_of(text.lines, AllTextElementsBold);
}

bool EndsInLongBracket(const BandText& text) {
  constexpr int kShortestLine = 3, kLong = 4;  // characters
  return text.texts.size() <= 3 && AnyText(text, [](const CJXQ_WideString& line) {
           if (line.GetLength() < kShortestLine) return false;
           for (const auto& [opening, closing] : {std::pair{u'(', u')'}, std::pair{u'\uFF08', u'\uFF09'}}) {
             // The length runs from the last opening bracket to the end of the line, both brackets
             // included: "(abc)" has 5 and counts, "(12)" has 4 and does not, so a short number in
             // brackets passes. Both brackets must be of the same width form.
             const int open = line.ReverseFind(opening);
             if (line.back() == closing && open >= 0 && line.GetLength() - open > kLong) return true;
           }
           return false;
         });
}

bool BeginsWithNoteSeparator(const BandText& text) {
  constexpr float kShortest = 0.2f, kLongest = 0.5f;
  if (text.band.side != BandSide::kFooter) return false;
  const KeyBitmap& bitmap = text.band.bitmap();
  // The first row of the footer must hold rule pixels and neither text nor graphics. In a picture
  // 80 pixels wide, 17 to 39 of them make a separator; a longer rule may just as well belong to a
  // running foot.
  const PixelRect row = bitmap.Line(Axis::X, text.band.rows.begin);
  if (bitmap.Any<IsTextPixel>(row) || bitmap.Any<IsGraphicPixel>(row)) return false;
  const int ruled = bitmap.Count<IsRulePixel>(row);
  const auto width = static_cast<float>(bitmap.width());
  return ruled > static_cast<int>(kShortest * width) && ruled < static_cast<int>(kLongest * width);
}

bool HasUnderlinedText(const BandText& text) {
  // Passes kFooter for headers as well, so that text in any row above the rule counts, and so does
  // text longer than the rule.
  return RuleUnderTextTest(text.band.bitmap(), text.band.rows, BandSide::kFooter, text.band.edition());
}

// The tests neither change the text nor build on one another's answers, so a new one may stand at
// any place in the table.
constexpr Rule<bool(const BandText&)> kIsBodyContent[] = {
    {"caption of a table", IsTableCaption},
    {"text reaches beyond the band", ReachesBeyondBand},
    {"a line that wants to go on", IsUnfinishedLine},
    {"a numbered note", IsNumberedNote},
    {"leaders or a sentence", HasLeaderOrSentence},
    {"large or mixed text", HasLargeOrMixedText},
    {"a bold line", HasBoldLine},
    {"a remark in brackets", EndsInLongBracket},
    {"a separator of notes", BeginsWithNoteSeparator},
    {"underlined text", HasUnderlinedText},
};

}  // namespace

std::vector<ElementList> GroupElementsIntoLines(ElementSpan elements, bool with_graphics) {
  constexpr float kSlack = 0.1f;  // points
  ElementList texts;
  CJXQDFLR_RangeList rows;
  // All extents have to be in `rows` before any element is placed, because a tall element that
  // comes late can still join two rows into one.
  for (CJXQDFLR_ContentElement* element : elements) {
    if (!(with_graphics ? element->IsOrCarriesText() : element->IsText())) continue;
    texts.push_back(element);
    rows.InsertRange(BoxOf(*element, Measure::kFontClipped).Vertical());
  }
  std::map<int, ElementList> by_row;
  for (CJXQDFLR_ContentElement* element : texts) {
    const CJXQDFLR_FloatRange extent = BoxOf(*element, Measure::kFontClipped).Vertical();
    // The extent is trimmed by 0.1 points at both ends, so that rounding at the border of a row
    // does not keep an element out. One that still finds no row is dropped.
    const int row = IndexOfRangeHolding(rows, extent.Deflate(kSlack, kSlack));
    if (row >= 0) by_row[row].push_back(element);
  }
  std::vector<ElementList> lines;
  for (auto& [row, line] : by_row) {
    std::ranges::stable_sort(line, {}, [](const CJXQDFLR_ContentElement* element) {
      return BoxOf(*element, Measure::kFontClipped).Horizontal().Center();
    });
    lines.push_back(std::move(line));
  }
  return lines;
}

bool TopLineIsNotTableCaption(ElementSpan elements, Edition edition) {
  constexpr Editions kReadsGraphics = kFullOnly, kKnowsContinuedTables = kFullOnly;
  std::vector<ElementList> lines = GroupElementsIntoLines(elements, kReadsGraphics[edition]);
  if (lines.empty()) return true;
  // Text in graphics is removed after the grouping, not before. If the top line consists of
  // nothing else, its text becomes empty and matches no caption, instead of the line below being
  // taken for the top one.
  KeepIf(lines.back(), [](const CJXQDFLR_ContentElement* element) { return element->IsText(); });
  CJXQ_WideString text = TextOf(lines.back());
  text.MakeLower();
  text.Remove(u' ');
  const auto has_number_after = [&](std::u16string_view word, char16_t one) {
    return text.starts_with(word) && text.size() > word.size() &&
           base::InRange(text[word.size()], one, one + 8);
  };
  if (IsNumberedCaption(text)) return false;
  return !(has_number_after(u"\u8868", u'1') || has_number_after(u"\u8868", u'\uFF11') ||
           (kKnowsContinuedTables[edition] && text.starts_with(u"\u7EED\u8868")));
}

bool AllTextElementsBold(ElementSpan elements) {
  bool has_text = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const auto* text = AsTextElement(element);
    if (!text) continue;
    has_text = true;
    CJXQDFLR_FontUtils& fonts = element->GetFontUtils();
    // Either source is enough, the name of the font or its data; a text element that neither calls
    // bold settles the answer.
    if (!fonts.IsBoldFont(text->GetTextObject(), StyleBy::kName) &&
        !fonts.IsBoldFont(text->GetTextObject(), StyleBy::kFontData)) {
      return false;
    }
  }
  return has_text;
}

bool IsBodyContentBand(const BandFacts& band) {
  if (!band.rows.HasLength() || band.elements.empty()) return false;
  BandText text{band, GroupElementsIntoLines(band.elements), {}};
  if (text.lines.empty()) return false;
  for (const ElementList& line : text.lines) {
    CJXQ_WideString line_text = TextOf(line);
    if (!line_text.IsEmpty()) text.texts.push_back(std::move(line_text));
  }
  return AnyOf(band.search.context(), kIsBodyContent, text);
}

}  // namespace layout
