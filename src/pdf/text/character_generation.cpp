/*
 * Turns the placed texts of a page into character records and adds the spaces and line breaks that
 * their gaps call for. Each text is measured, checked for an "ActualText", compared with the text
 * before it, and then written as its replacement or glyph by glyph. Records gather in line_ until
 * the line is flushed to the page. The decisions depend on what earlier texts left behind:
 * anchor_, the text that gaps are measured from, the box of the current line, and whether a blank
 * was left out since. So the order of the texts matters.
 */
#include "pdf/text/character_generation.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/word_gaps.h"

namespace pdf {

namespace {

// A box narrower or lower than this counts as having no ink.
constexpr float kBlankSize = 0.01f;
constexpr char16_t kNoBreakSpace = 0xA0;

bool IsPrintable(char16_t unit) {
  constexpr char16_t kDelete = 0x7F, kPadding = 0x80;
  // Surrogates pass, so characters outside the basic plane keep both their units.
  return unit >= u' ' && unit != kDelete && unit != kPadding && unit < base::kReplacementCharacter;
}

// A zero-width space only tells where a line may end.
bool IsSeen(char16_t unit) { return IsPrintable(unit) && unit != u'\u200B'; }

// The page box of a glyph. One without height gets the font size, and one without width its
// advance, so that a space still covers an area. Both are filled in before the transformation,
// while width and height still follow the text.
CJXQ_FloatRect GlyphBoxOnPage(const MeasuredText& text, const TextItemInfo& item, const GlyphBox& glyph) {
  const float size = text.object->GetFontSize();
  CJXQ_FloatRect box{ScaleToFontSize(glyph.left, size), ScaleToFontSize(glyph.right, size),
                     ScaleToFontSize(glyph.bottom, size), ScaleToFontSize(glyph.top, size)};
  if (std::abs(box.Height()) < kBlankSize) box.top = box.bottom + size;
  if (std::abs(box.Width()) < kBlankSize)
    box.right = box.left + std::abs(text.object->GetCharAdvance(item.code));
  box.Translate(item.origin.x, item.origin.y);
  return text.to_page.TransformRect(box);
}

bool IsLeftOf(const MeasuredText& next, const MeasuredText& previous) {
  // The joiners of Persian words have no box, and stand anywhere.
  const bool has_places = next.box.Width() > 0 && previous.box.Width() > 0;
  // The first test holds for text that runs to the right and is turned by less than 45 degrees;
  // only there does a smaller x mean further left in the line.
  return next.to_page.a > std::abs(next.to_page.b) && next.box.right <= previous.box.left && has_places &&
         !next.IsOnlyMarks();
}

// Only the outer glyphs of the two texts are looked at, and one of the four is enough.
bool AreRightToLeft(const MeasuredText& previous, const MeasuredText& next) {
  const auto is_right_to_left = [](const MeasuredText& text) {
    return text.first.glyph->is_right_to_left || text.last.glyph->is_right_to_left;
  };
  return is_right_to_left(previous) || is_right_to_left(next);
}

PageCharRecord GeneratedAt(char16_t unicode, CJXQ_PointF origin, const CJXQ_Matrix& form_matrix) {
  return {.unicode = unicode,
          .flag = CharFlag::Generated,
          .origin = origin,
          .box = {origin.x, origin.x, origin.y, origin.y},
          .matrix = form_matrix};
}

}  // namespace

// line_ gets a callback that counts the letters when it asks for them. It reads texts_, which Emit
// therefore sets before anything reaches line_, and it holds `this`, so the generator must stay
// where it was built.
CharacterGenerator::CharacterGenerator(const TextPageOptions& options, std::optional<base::Axis> page_flow,
                                       GapRule gap_rule, PageCharacters& page, GlyphTables& glyph_tables,
                                       const AccentedLetters& accented)
    : options_(options),
      page_flow_(page_flow),
      gap_rule_(std::move(gap_rule)),
      line_(options, page, [this] { return CountLetters(); }),
      glyph_tables_(glyph_tables),
      accented_(accented) {}

void CharacterGenerator::Emit(std::span<const PlacedText> texts) {
  texts_ = texts;
  spaced_out_letters_ = FindSpacedOutLetters(texts, glyph_tables_);
  for (const PlacedText& text : texts) EmitTextObject(text);
  // No line break follows the last line, so nothing else would flush it.
  line_.FlushPendingLine();
}

// Counts over all texts given to Emit, also those still to come, by the first unit of each glyph.
base::LetterCounts CharacterGenerator::CountLetters() {
  base::LetterCounts counts;
  for (const PlacedText& text : texts_) {
    GlyphTable& glyphs = glyph_tables_.Of(*text.object->GetFont());
    for (const TextItem& item : text.object->GetItems()) {
      if (!item.IsKerning()) counts.Add(glyphs[item.code].text[0]);
    }
  }
  return counts;
}

void CharacterGenerator::EmitTextObject(const PlacedText& placed) {
  GlyphTable& glyphs = glyph_tables_.Of(*placed.object->GetFont());
  std::optional<MeasuredText> text = MeasuredText::Of(placed, glyphs, accented_.In(placed.object));
  if (!text) return;
  if (const auto letter = spaced_out_letters_.find(placed.object); letter != spaced_out_letters_.end())
    text->row_spacing = letter->second;

  // Comes before the test for blanks, as a blank object may still carry a replacement that has to
  // be written. It also has to see each measured object, since it remembers the replacement of the
  // last one.
  const std::optional<Replacement> replacement = CheckActualText(*text->object);
  if (options_.compact_mode && IsBlank(*text) && !replacement) {
    // The blank itself is not written and does not become the anchor. The next gap is measured
    // across it, and the gap rule learns that there was one.
    has_space_object_ |= text->first.glyph->text == u" " || text->first.glyph->text[0] == kNoBreakSpace;
    return;
  }

  // The glyph behind a tab may stand anywhere, also on the next line. What is left out shows in the gap.
  if (replacement && replacement->is_blank) {
    has_space_object_ = true;
    return;
  }

  // A text whose replacement was already written adds nothing, but still goes on to become the
  // anchor. The next gap is thus measured from the last object that the replacement covers.
  if (!replacement || !replacement->is_emitted) {
    if (!BridgeGap(*text)) return;
    replacement ? EmitActualText(*text, replacement->text) : EmitGlyphs(*text, glyphs);
  }
  has_space_object_ = false;
  // Marks alone become the anchor only if there is none, so gaps are measured from the letters
  // around them.
  if (!anchor_ || !text->IsOnlyMarks()) anchor_ = std::move(text);
}

// Some fonts call each blank a no-break space. Among right-to-left texts one that was painted by itself would
// hide on which side of each other its neighbours stand.
bool CharacterGenerator::IsBlank(const MeasuredText& text) {
  if (text.object->GetPaintedBox().Width() >= kBlankSize) return false;
  const char16_t first = text.first.glyph->text[0];
  const auto are_from_right = [&] {
    return (anchor_ && anchor_->last.glyph->is_right_to_left) || line_.IsPageFromTheRight();
  };
  // The direction is asked for only at a no-break space. Other glyphs without width, such as
  // joiners, are not blank.
  return first <= u' ' || (first == kNoBreakSpace && are_from_right());
}

// Returns nothing if the glyphs are to speak for themselves. Otherwise the last mark with an
// "ActualText" decides, and the text comes only with the first object it covers.
std::optional<CharacterGenerator::Replacement> CharacterGenerator::CheckActualText(
    const CJXQPDF_TextObject& object) {
  // Clearing it ends the run at an object without replacement. If objects 1, 2 and 4 share
  // properties from the resources and 3 has none, 1 writes the text, 2 is silent, and 4 writes it
  // again. Direct properties are remembered for good, so there 4 would be silent too.
  const CJXQPDF_Dictionary* const before = std::exchange(last_replacement_, nullptr);
  for (const CJXQPDF_MarkedContentItem& mark : std::views::reverse(object.content_marks.GetItems())) {
    const CJXQPDF_Dictionary* properties = mark.GetProperties();
    if (!properties || !properties->KeyExist("ActualText")) continue;
    // Properties from the resources may serve several sequences.
    const bool is_emitted = properties == before || emitted_replacements_.contains(properties);
    CJXQ_WideString text = is_emitted ? CJXQ_WideString() : properties->GetUnicodeTextFor("ActualText");
    if (!is_emitted && text.empty()) return std::nullopt;
    last_replacement_ = properties;
    if (mark.direct) emitted_replacements_.insert(properties);
    // Remembered because later objects of the sequence do not read the text again. A plain space
    // counts as seen, so " " is written, while a lone tab is blank.
    if (!is_emitted && std::ranges::none_of(text, IsSeen)) blank_replacements_.insert(properties);
    return Replacement{std::move(text), is_emitted, blank_replacements_.contains(properties)};
  }
  return std::nullopt;
}

// Writes what belongs between the anchor and the next text. Returns false if that text itself is
// to be left out.
bool CharacterGenerator::BridgeGap(const MeasuredText& next) {
  if (!anchor_) {
    line_box_ = next.box;
    return true;
  }
  const char16_t first = next.first.glyph->text[0];
  const GapInsert insert =
      gap_rule_({*anchor_, next, line_box_, page_flow_, line_.EndsWithJoinHyphen(first), has_space_object_});
  const bool ends_line = insert == GapInsert::LineBreak || insert == GapInsert::Hyphen;
  // Updated only after the gap rule has compared the next text with the line as it was.
  line_box_ = ends_line ? next.box : United(line_box_, next.box);

  // Tested before the space, as a step to the left in right-to-left text needs its own handling
  // whatever the rule inserts within a line.
  if (!ends_line && IsLeftOf(next, *anchor_) &&
      (AreRightToLeft(*anchor_, next) || line_.IsPageFromTheRight())) {
    GoOnToTheLeft(next.form_matrix);
  } else if (insert == GapInsert::Space) {
    if (const auto space = MakeGeneratedChar(u' ', next.form_matrix)) line_.Append(*space);
  } else if (insert == GapInsert::LineBreak) {
    BreakLine(next.form_matrix);
  } else if (insert == GapInsert::Hyphen && !options_.keep_hyphens) {
    // A text that is nothing but a hyphen is dropped here, and line_ is left as it is.
    if (next.object->CountItems() == 1 && IsHyphen(first)) return false;
    line_.MarkHyphen();
  }
  return true;
}

// As the cells of a right-to-left table do, and the text behind the number of an item.
void CharacterGenerator::GoOnToTheLeft(const CJXQ_Matrix& form_matrix) {
  // Made before the flush, so that it stands at the end of the record that is last now.
  const auto space = MakeGeneratedChar(u' ', form_matrix);
  if (space && line_.size() > 0 && line_.IsLabelFromTheRight()) return line_.GoOnToTheLeft(*space);
  line_.FlushPendingLine();  // these two are already in the order in which they are read
  // Goes straight to the page and so stays between the flushed run and the next one, out of the
  // order of the new line.
  if (space) line_.AppendToPage(*space);
}

void CharacterGenerator::BreakLine(const CJXQ_Matrix& form_matrix) {
  // The break has to follow the characters of its line, which may still be waiting.
  line_.FlushPendingLine();
  for (const char16_t unit : {u'\r', u'\n'}) {
    if (const auto record = MakeGeneratedChar(unit, form_matrix)) line_.AppendToPage(*record);
  }
}

// It stands where the last character ends.
std::optional<PageCharRecord> CharacterGenerator::MakeGeneratedChar(char16_t unicode,
                                                                    const CJXQ_Matrix& form_matrix) {
  // With no record yet there is no place to stand, and callers add nothing. A page thus does not
  // begin with a generated character.
  const PageCharRecord* last = line_.LastRecord();
  if (!last) return std::nullopt;
  CJXQ_PointF origin = last->origin;
  // Generated records, and all records in text-only mode, have no code and so no advance; the
  // origin is then taken as it is. That puts "\r" and "\n" on the same point.
  if (last->text_object && last->code != kNoCharCode) {
    const CJXQ_Matrix& m = last->matrix;
    const bool is_vertical = last->text_object->GetFont()->IsVerticalCIDFont();
    const CJXQ_PointF forwards = is_vertical ? CJXQ_PointF{m.c, m.d} : CJXQ_PointF{m.a, m.b};
    // Moves by the advance along the text's own direction on the page. With m.a = 2, m.b = 0 and
    // an advance of 6, an origin at x = 100 becomes 112.
    origin = origin + forwards * last->text_object->GetCharAdvance(last->code);
  }
  return GeneratedAt(unicode, origin, form_matrix);
}

void CharacterGenerator::EmitActualText(const MeasuredText& text, std::u16string_view replacement) {
  for (char16_t unit : replacement) {
    if (unit >= base::kReplacementCharacter) continue;
    // Control characters still part words: "a", tab, "b" becomes "a b".
    if (!IsPrintable(unit)) unit = u' ';
    // Nothing tells which glyph a unit belongs to, so each gets the origin and box of the whole
    // text. item_index stays 0 for all of them, which makes them one glyph to IsSameGlyph.
    line_.Append(
        {.text_object = text.object,
         .code = options_.text_only ? kNoCharCode : text.object->GetFont()->CharCodeFromUnicode(unit),
         .unicode = unit,
         .flag = CharFlag::Piece,
         .origin = {text.to_page.e, text.to_page.f},
         .box = text.box,
         .matrix = text.to_page});
  }
}

void CharacterGenerator::EmitGlyphs(const MeasuredText& text, GlyphTable& glyphs) {
  const std::span<const TextItem> items = text.object->GetItems();
  const size_t start = line_.size();
  for (const DrawnItem& item : FindWordGaps(text, glyphs)) {
    // The gap before the first glyph was already dealt with by BridgeGap, and a space that the
    // text has itself is not doubled.
    if (item.is_apart && line_.size() > start && line_.LastRecord()->unicode != u' ')
      EmitSpace(text, item.index);
    EmitGlyph(text, item.index, glyphs[items[item.index].code]);
  }

  // Under a mirroring matrix, right-to-left text is written in the order in which it is read.
  const CJXQ_Matrix& m = text.to_page;
  // A negative determinant means that the matrix mirrors. Only the records of this text are turned
  // round, and only if it has no visual order.
  if (text.visual_order.empty() && m.a * m.d - m.b * m.c < 0 && IsMostlyRightToLeft(line_.From(start)))
    ReverseGlyphs(line_.From(start));
}

void CharacterGenerator::EmitSpace(const MeasuredText& text, int item_index) {
  // The space takes the place of the glyph behind it. It has no code, so a character generated
  // after it would not move on by an advance.
  const CJXQ_PointF origin = text.object->GetItemInfo(item_index).origin;
  PageCharRecord space = GeneratedAt(u' ', text.to_page.Transform(origin), text.form_matrix);
  space.text_object = text.object;
  space.item_index = item_index;
  line_.Append(space);
}

void CharacterGenerator::EmitGlyph(const MeasuredText& text, int item_index, const GlyphFacts& glyph) {
  // A glyph without Unicode is marked as such, except where its text starts with 0: that one stays
  // Normal.
  PageCharRecord record{
      .text_object = text.object,
      .flag = glyph.has_unicode || glyph.text[0] == 0 ? CharFlag::Normal : CharFlag::NoUnicode,
      .matrix = text.to_page,
      .item_index = item_index};
  // In text-only mode the record keeps its defaults for code, origin, box and marker.
  if (!options_.text_only) {
    const TextItemInfo item = text.object->GetItemInfo(item_index);
    record.code = item.code;
    record.origin = text.to_page.Transform(item.origin);
    record.box = GlyphBoxOnPage(text, item, glyph.box);
    record.item_marker = text.object->GetItemAdjustment(item_index).flag;
  }
  std::u16string_view units = glyph.text;
  // A joined letter replaces the glyph's own text. For an accent that its letter already has, the
  // entry is empty, and the loop below writes no record.
  if (text.accented) {
    if (const auto letter = text.accented->find(item_index); letter != text.accented->end())
      units = letter->second;
  }
  // Each unit gets a record that differs only in its unicode, so the two letters of an "fi"
  // ligature share one box and one item.
  for (const char16_t unit : units) {
    record.unicode = unit;
    line_.Append(record);
  }
}

}  // namespace pdf
