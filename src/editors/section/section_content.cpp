// A block of a page becomes the content of a section: what it says, and how its lines stand.

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/text/bidi_runs.h"
#include "base/text/line_direction.h"
#include "base/text/unicode_classes.h"
#include "editors/section/beside_pictures.h"
#include "editors/section/block_lines.h"
#include "editors/section/cell_lines.h"
#include "editors/section/column_gaps.h"
#include "editors/section/justified_text.h"
#include "editors/section/labels_and_leaders.h"
#include "editors/section/lone_lines.h"
#include "editors/section/note_lines.h"
#include "editors/section/room_below.h"
#include "editors/section/set_lines.h"
#include "editors/section/word_order.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/text_object_merge.h"

using Converter = CJXQPDF_SectionTextConverter;
using editors::LineExtent;
using editors::SectionContent;
using editors::SetLine;
using editors::TextSource;

namespace {

using Words = Converter::Words;

// A kind counts only as long as all paragraphs have it.
void FindListKinds(const std::vector<SetLine>& lines, std::vector<CJXQPVT_SecProps>& paragraphs) {
  for (const SetLine& line : lines) {
    CJXQPVT_SecProps& paragraph = paragraphs[line.paragraph];
    // Further lines of a paragraph are asked only while its kind is still 0, so the first marked
    // line decides and lines without a mark don't clear it.
    if (paragraph.list_kind == 0) paragraph.list_kind = editors::ListKindOf(line.words);
    // The first paragraph is the measure for the others. Once a mismatch has set it to 0, a later
    // paragraph of some kind differs from it as well and is cleared in turn.
    if (paragraphs[0].list_kind != paragraph.list_kind) paragraphs[0].list_kind = paragraph.list_kind = 0;
  }
}

// ---- Lines that end within a word ----

bool EndsWithHangul(std::span<const CJXQPVT_Word> line) {
  return !line.empty() && GetUnicodeScript(line.back().code_point) == base::Script::Hangul;
}

bool EndsWithBlank(std::span<const CJXQPVT_Word> line) {
  return !line.empty() && line.back().character == u' ';
}

// Some programs write each blank by itself. Those at the end of a line belong to no text box.
bool HasLoneBlankBehind(const TextBoxLine& line, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright) {
  constexpr float kNear = 0.5f;  // in heights of the line
  const float reach = kNear * line.rect.Height();
  return std::ranges::any_of(page.GetObjects(), [&](const auto& object) {
    const CJXQPDF_TextObject* const text = object->AsText();
    // Exactly one code makes it a blank by itself, and keeps the look at the first code below
    // within bounds.
    if (!text || !text->GetFont() || text->CountItems() != 1) return false;
    const CJXQ_PointF at = to_upright.TransformRect(object->GetPaintedBox()).Center();
    return std::abs(at.x - line.rect.right) < reach && std::abs(at.y - line.rect.Center().y) < reach &&
           text->GetFont()->UnicodeFromCharCode(text->GetCharCodes()[0]) == u" ";
  });
}

// ---- What else the page tells ----

// Where the texts of a page stand, but for those in the rows of the block.
std::vector<CJXQ_FloatRect> FindTextsAround(const TextBoxBlock& block, const CJXQPDF_Page& page,
                                            const CJXQ_Matrix& to_upright) {
  constexpr float kFarAway = 12;  // in heights of a line
  std::vector<CJXQ_FloatRect> texts;
  const float reach = block.lines.empty() ? 0 : kFarAway * block.lines[0].rect.Height();
  for (const auto& object : page.GetObjects()) {
    if (!object->IsText()) continue;
    const CJXQ_FloatRect text = to_upright.TransformRect(object->GetPaintedBox());
    const float middle = text.Center().y;
    // The middle of a text decides, so one that only touches the rows from above or below still
    // counts as around them. The texts of the block itself drop out here too.
    const bool is_in_row = middle < block.rect.top && middle > block.rect.bottom;
    if (!is_in_row && middle < block.rect.top + reach && middle > block.rect.bottom - reach)
      texts.push_back(text);
  }
  return texts;
}

// Long Latin names don't turn a Hebrew paragraph, though they may have most of its letters.
bool ReadsFromRight(const std::vector<std::u16string>& lines, const TextBoxBlock& block,
                    base::FunctionRef<base::LetterCounts()> letters_of_page) {
  // Letters are weighed in three steps: without one that runs from the right the answer is no, and
  // the page isn't counted at all; then the letters of page and block are added up; then the place
  // of the last line is looked at. A letter can only come from a line, so `block.lines` isn't
  // empty when its last one is taken.
  std::u32string shown;
  // The blank keeps the last word of a line apart from the first one of the next.
  for (const std::u16string& line : lines) shown.append(line.begin(), line.end()) += U' ';
  if (std::ranges::none_of(
          shown, [](char32_t c) { return base::DirectionOf(c) == base::BidiDirection::RightToLeft; }))
    return false;
  base::LetterCounts letters = letters_of_page();
  // This adds to a copy, so the counts that LettersOn keeps for the page don't change.
  for (const char32_t c : shown) letters.Add(c);
  // The last line is shorter than the others, and begins where they do.
  const CJXQ_FloatRect &last = block.lines.back().rect, &all = block.rect;
  const bool ends_on_the_left = last.left - all.left > all.right - last.right + last.Height();
  return base::ReadsFromRight(shown, {.is_from_left = letters.AreMostlyFromLeft(),
                                      .is_from_right = letters.AreMostlyFromRight(),
                                      .is_leftward = ends_on_the_left});
}

// Only the first object of the first line is asked. Where nothing can be told, for want of a line,
// an object or a font, the answer is yes, and BuildContent leaves the order of the lines as it is.
bool ComesFromEditor(const TextBoxBlock& block) {
  if (block.lines.empty() || block.lines[0].objects.empty()) return true;
  const CJXQPDF_TextObject* const text = block.lines[0].objects[0]->object;
  return !text || !text->GetFont() || text->GetFont()->HasFamilyMarker();
}

// What the words stand for leaves the page, the highlights below them first.
struct ReplacedObjects {
  // Two lists, since highlights of later lines must still come before the texts of earlier ones
  // when BuildContent hands them over.
  std::vector<CJXQPDF_PageObject*> highlights, others;

  void AddLine(const std::vector<CJXQPDF_PageObject*>& texts, const std::vector<MergePathRect>& decorations) {
    others.insert(others.end(), texts.begin(), texts.end());
    for (const MergePathRect& decoration : decorations) {
      if (!decoration.path) continue;
      (decoration.kind == pdf::Decoration::Highlight ? highlights : others).push_back(decoration.path);
    }
  }
};

// ---- Where the lines stand ----

LineExtent ExtentOf(const std::vector<SetLine>& lines) {
  // Needs at least one line. BuildContent returns before this if no line had words.
  LineExtent plate = lines[0].extent;
  for (const SetLine& line : lines) {
    plate.start = std::min(plate.start, line.extent.start);
    plate.end = std::max(plate.end, line.extent.end);
  }
  return plate;
}

// Lines take a little more room than their ink, on which the room for the pictures was measured.
void FitBesidePictures(const LineExtent& plate, std::vector<SetLine>& lines,
                       std::vector<pdf::RoomForPicture>& pictures) {
  for (pdf::RoomForPicture& picture : pictures) {
    for (const SetLine& line : lines) {
      if (line.middle < picture.top || line.middle > picture.bottom) continue;
      // If the room at the left was 50 wide, but a line beside the picture begins 48 behind the
      // start of the plate, 48 remain. Otherwise that line would no longer fit where it stands.
      picture.left = std::min(picture.left, line.extent.start - plate.start);
      picture.right = std::min(picture.right, plate.end - line.extent.end);
    }
  }
  // Only now, as the room of a line depends on the pictures after all lines have narrowed them.
  for (SetLine& line : lines) line.beside = pdf::RoomBeside(line.middle, pictures);
}

// How far lines that may be typed on reach at most: to the edge of the page.
float EndOfFreeLines(const CJXQPDF_PageSectionEdit& section) {
  // The page is turned upright first, so that its right edge lies in the direction of the lines
  // even if the section is rotated.
  constexpr float kPageMargin = 3;
  const CJXQ_FloatRect& page = section.GetPDFPage()->GetBBox();
  return MakeRectCenterRotationMatrix(page, section.GetAngle(), /*reverse=*/true).TransformRect(page).right -
         kPageMargin;
}

// Full lines of a block that counts as centred or set to one side: what is typed there goes on from where its
// text begins. A centred block without other lines is the head of a column.
void AlignFullLines(const std::vector<SetLine>& lines, const LineExtent& plate, pdf::TextAlignment begin,
                    std::vector<CJXQPVT_SecProps>& paragraphs) {
  constexpr float kFlush = 1;
  // A paragraph counts as full until one of its lines begins more than kFlush behind the plate:
  // with a plate from 50, a line at 50.8 is flush and one at 52 isn't. An empty paragraph of a
  // note has no line that could clear its flag.
  std::vector<bool> is_full(paragraphs.size(), lines.size() > 1);
  for (const SetLine& line : lines)
    if (line.Room().start - plate.start > kFlush) is_full[line.paragraph] = false;
  const auto is_centred = [](const CJXQPVT_SecProps& paragraph) {
    return paragraph.alignment == pdf::TextAlignment::Centre;
  };
  if (std::ranges::all_of(is_full, std::identity()) && std::ranges::all_of(paragraphs, is_centred)) return;
  for (size_t i = 0; i < is_full.size(); ++i)
    if (is_full[i]) paragraphs[i].alignment = begin;
}

bool StartsRight(const CJXQPVT_SecProps& paragraph) {
  return paragraph.alignment == pdf::TextAlignment::Right;
}

// Mirrored, a line from 10 to 90 becomes one from -90 to -10, so text that begins at the right can
// be measured as if it began at the left. The result points to the words in `lines`, which must
// stay as they are while it is in use.
std::vector<editors::LineOnPage> OnPage(std::vector<SetLine>& lines, bool mirrored) {
  const auto extent_of = [&](const LineExtent& extent) {
    return mirrored ? LineExtent{-extent.end, -extent.start} : extent;
  };
  std::vector<editors::LineOnPage> on_page;
  for (size_t i = 0; i < lines.size(); ++i) {
    const bool ends = i + 1 == lines.size() || lines[i + 1].paragraph != lines[i].paragraph;
    on_page.push_back({&lines[i].words, extent_of(lines[i].extent), extent_of(lines[i].Room()), ends});
  }
  return on_page;
}

}  // namespace

// Counts are kept for one page, known by its dictionary, and made anew when another page is asked
// for.
base::LetterCounts Converter::LettersOn(const CJXQPDF_Page& page) {
  if (counted_page_ == page.GetDict()) return page_letters_;
  counted_page_ = page.GetDict();
  page_letters_ = {};
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont()) continue;
    for (const uint32_t code : text->GetCharCodes()) {
      // A code may stand for several letters, as a ligature does. Only the first one counts.
      if (const CJXQ_WideString letter = text->GetFont()->UnicodeFromCharCode(code); !letter.empty())
        page_letters_.Add(letter[0]);
    }
  }
  return page_letters_;
}

// Lines become words first, then the direction is found, then which lines go on in the next one,
// and last where they stand. Returns false without a page or if no line has words; the section
// gets its plate, its pictures and the objects to replace only after that. The alignment and the
// order of the lines in `block` may have changed by then.
bool Converter::BuildContent(TextBoxBlock& block, Section& section, TextSource source,
                             SectionContent& content, std::u16string_view note_text) {
  CJXQPDF_Page* const page = section.GetPDFPage();
  if (!page) return false;
  const bool is_note = source == TextSource::FreeText;
  // Lines must be sorted before anything else, because the words, joints, gaps and lone lines
  // found below are all looked up by the index of a line in the block.
  if (is_note || (!pdf::RunsInEditor() && !ComesFromEditor(block))) editors::SortLines(block);
  last_word_ = {};
  glyphs_ = {};

  std::vector<Line> assembled;
  std::vector<std::u16string> shown;
  ReplacedObjects replaced;
  for (const TextBoxLine& line : block.lines) {
    assembled.push_back(AssembleLineWords(section, line, source, /*always_spaces=*/false));
    replaced.AddLine(assembled.back().objects, line.decorations);
    shown.push_back(editors::TextOf(assembled.back().words));
  }
  std::vector<editors::LineJoint> joints =
      is_note ? editors::FindJoints(shown, note_text) : std::vector<editors::LineJoint>();
  // A joint is read for whichever line has words, so there must be as many as lines. FindJoints
  // has to see the empty lines as well, which is why they leave `shown` only afterwards.
  joints.resize(block.lines.size());
  std::erase(shown, std::u16string());
  CJXQPDF_Text_Layout::Paragraph direction = CJXQPDF_Text_Layout::DirectionOf(shown, /*turns_brackets=*/true);
  // The page is asked only if the text itself leaves its direction open, and its letters are
  // counted only if ReadsFromRight gets that far.
  if (direction == CJXQPDF_Text_Layout::Paragraph::ByFirstLetter && !is_note &&
      ReadsFromRight(shown, block, [&] { return LettersOn(*page); }))
    direction = CJXQPDF_Text_Layout::Paragraph::RightToLeft;

  if (!is_note && !section.IsVertical() && direction != CJXQPDF_Text_Layout::Paragraph::RightToLeft) {
    for (Line& line : assembled) editors::RemoveBlanksBeforeLabel(line.words);
  }

  const CJXQ_Matrix to_upright =
      MakeRectCenterRotationMatrix(page->GetBBox(), section.GetAngle(), /*reverse=*/true);

  // ---- Which lines go on in the next one? ----
  const bool is_left = std::ranges::all_of(
      block.lines, [](const TextBoxLine& line) { return line.alignment == pdf::BlockAlignment::Left; });
  const bool has_entries = !is_note && is_left && !section.IsVertical() && pdf::AreEntries(block.lines) &&
                           !editors::WrapInCell(block, *page, to_upright);
  if (!is_note && !section.IsVertical()) editors::AlignByPage(block, *page, to_upright);
  const float least_distance = pdf::LeastLineDistance(block);
  std::vector<pdf::RoomForPicture> pictures;
  std::vector<std::vector<editors::WideGap>> gaps(assembled.size());
  std::vector<bool> are_lone(assembled.size());
  if (!is_note && !section.IsVertical()) {
    pictures = editors::FindRoomForPictures(block, *page, to_upright);
    std::vector<Words*> words;
    std::vector<bool> have_leaders;  // found first, since the gap before a leader is none of a row
    for (Line& line : assembled) {
      words.push_back(&line.words);
      have_leaders.push_back(editors::MarkLeader(line.words));
    }
    gaps = editors::FindWideGaps(words, [&] { return FindTextsAround(block, *page, to_upright); });
    // The entries of a table of contents end at their page numbers, and may begin at several places: as if
    // they were set to the right.
    int entries = 0;
    // A line counts once, even with both a leader and a gap. Of five lines, three are enough, as 6
    // > 5, but two are not.
    for (size_t i = 0; i < assembled.size(); ++i) entries += have_leaders[i] || !gaps[i].empty();
    if (direction != CJXQPDF_Text_Layout::Paragraph::RightToLeft && 2 * entries > std::ssize(assembled))
      block.SetAlignment(pdf::BlockAlignment::Left);
    are_lone = editors::FindLoneLines(block, *page, to_upright);
  }
  const TextBoxBlock whole = pictures.empty() ? TextBoxBlock() : editors::WithoutPictures(block, pictures);
  // EndsParagraph gets the index of a line in `block`, so the block without pictures must have the
  // same lines in the same order.
  const TextBoxBlock& full = pictures.empty() ? block : whole;
  // Korean lines may end anywhere. Where some end with a written blank, the others end within a word.
  std::vector<bool> have_blanks(assembled.size());
  for (size_t i = 0; i < assembled.size() && !is_note; ++i) {
    // The search through the objects of the page is only made for lines that end with Hangul and
    // have no blank of their own.
    have_blanks[i] =
        EndsWithBlank(assembled[i].words) ||
        (EndsWithHangul(assembled[i].words) && HasLoneBlankBehind(block.lines[i], *page, to_upright));
  }
  const bool parts_words = std::ranges::any_of(have_blanks, std::identity());
  const bool parts_latin = !is_note && editors::PartsLatinWords(shown);
  int ends_between_words = 0, ends_within_words = 0;
  std::vector<SetLine> lines;
  content = {};
  if (!is_note) content.direction = direction;
  // Starts as true, so that the first line with words opens a paragraph.
  bool ended = true, has_leader = false, are_rows = true;  // with a text before a column
  bool ends_with_column = false;
  for (size_t i = 0; i < block.lines.size(); ++i) {
    Words& words = assembled[i].words;
    // An empty line leaves no trace, not even in `ended`. From here on, an index into `lines` may
    // therefore differ from one into the block.
    if (words.empty()) continue;
    const bool leads = !gaps[i].empty() || (!is_note && editors::MarkLeader(words));
    // A leader without a wide gap before it gets one here, so that its width is kept below like
    // that of the others.
    if (leads && gaps[i].empty()) {
      if (CJXQPVT_Word* const gap = editors::FindGapBeforeLeader(words)) gaps[i].push_back({gap});
    }
    const bool is_before_column = !gaps[i].empty() && gaps[i].back().is_before_column;
    has_leader |= leads && !is_before_column;
    are_rows &= is_before_column;
    ends_with_column |= is_before_column && i + 1 == block.lines.size();
    const bool ends = is_note ? joints[i].breaks > 0
                              : leads || has_entries || are_lone[i] ||
                                    editors::EndsParagraph(full, i, least_distance) ||
                                    IsOpeningPunctuation(words.back().character);
    int empty_before = 0;
    // Tells whether the line before ended its paragraph, and keeps for the next round whether this
    // one does.
    if (std::exchange(ended, ends)) {
      // Three breaks in a note make two empty paragraphs. Since `lines` has an entry, there is a
      // line before this one, and `i - 1` is in range.
      if (is_note && !lines.empty()) empty_before = std::max(joints[i - 1].breaks - 1, 0);
      content.paragraphs.resize(content.paragraphs.size() + static_cast<size_t>(empty_before));
      content.paragraphs.push_back({.alignment = static_cast<pdf::TextAlignment>(block.lines[i].alignment)});
    }
    if (!ended && i + 1 < block.lines.size()) {
      // A blank at the end is left out by subtracting 1 for it, so that the letter before it is
      // judged. The two counts decide below whether Korean words are kept whole.
      if (EndsWithHangul(std::span(words).first(words.size() - EndsWithBlank(words))))
        ++(have_blanks[i] ? ends_between_words : ends_within_words);
      if (!is_note) editors::RemoveBlankBehindHyphen(words, assembled[i + 1].words);
      const Words& next = assembled[i + 1].words;
      const bool parts_scripts =
          !next.empty() && editors::IsIdeographBeforeLatin(words.back().character, next[0].character);
      // Where some lines of the block end with a written blank, one that ends with Hangul and has
      // none stops within a word, and must not be joined like the others.
      if (is_note ? joints[i].has_blank : !parts_words || have_blanks[i] || !EndsWithHangul(words))
        JoinToNextLine(words, direction, parts_latin && parts_scripts);
      if (!is_note) hyphens_.Mark(*page, words, assembled[i + 1].words);
    }
    const editors::LineBox box = editors::MeasureLine(section, words);
    const LineExtent extent = editors::FixPlaces(section.GetEdit().GetVariableText(), box, direction, words);
    for (const editors::WideGap& gap : gaps[i]) {
      const float end = &gap == &gaps[i].back() ? extent.end : gap.behind.end;
      // In a line from 50 with a text from 200 to 260 behind the gap, the width is 150 before a
      // column, up to where that text begins, and otherwise 210, up to where it ends. Lines with
      // gaps end their paragraph, so the joining above has passed them by and `gap.blank` still
      // points into their words.
      gap.blank->props.page_line_width = (gap.is_before_column ? gap.behind.start : end) - extent.start;
      if (gap.is_before_column) gap.blank->props.style_flags |= pdf::word_style::kBeforeColumn;
    }
    editors::MirrorRtlRuns(words, direction);
    if (is_note) editors::ReadAs(joints[i].line, words);
    // Measured downwards from the top of the first line, as are the pictures: with that top at
    // 700, a line around 680 has its middle at 20.
    const float middle = block.lines[0].rect.top - block.lines[i].rect.Center().y;
    // The words move out of `assembled` here, so the loop may look ahead to the next line but not
    // back.
    lines.push_back({std::move(words), box, extent, content.paragraphs.size() - 1, empty_before, middle});
  }
  if (lines.empty()) return false;
  // Equal numbers mean that each paragraph is a single line and none is empty.
  if (lines.size() == content.paragraphs.size()) {
    std::vector<Words*> rows;
    for (SetLine& line : lines) rows.push_back(&line.words);
    editors::MarkTextBehindNumbers(rows);
  }

  // ---- Where do they stand? ----
  LineExtent plate = ExtentOf(lines);
  FitBesidePictures(plate, lines, pictures);
  if (is_note && section.HasBoxOfItsOwn() && section.GetAnnot())
    editors::AlignInBox(section, lines, content.paragraphs, plate);
  const bool starts_left = std::ranges::all_of(content.paragraphs, editors::StartsLeft);
  const bool stand_alone =
      lines.size() == content.paragraphs.size() && (lines.size() == 1 || !section.IsVertical());
  const bool has_free_lines = !is_note && starts_left && !has_leader && (stand_alone || are_rows);
  // The plate only grows: lines that already reach beyond the page margin keep their width.
  if (has_free_lines) plate.end = std::max(plate.end, EndOfFreeLines(section));
  plate.end += editors::kRoundedPlaces;
  // Must be read before AlignFullLines, which may replace the alignment of the first paragraph.
  const bool was_justified = content.paragraphs[0].alignment == pdf::TextAlignment::JustifySpaces;
  const bool runs_left = direction == CJXQPDF_Text_Layout::Paragraph::RightToLeft;
  if (!stand_alone) {
    AlignFullLines(lines, plate, runs_left ? pdf::TextAlignment::Right : pdf::TextAlignment::Left,
                   content.paragraphs);
  }
  // Nobody stretches the last line of a justified text. Where it has a gap, as before the boxes of a form,
  // what is behind that stays in place, which justified lines can't do.
  const bool may_be_justified = !has_leader && (was_justified || !ends_with_column);
  if (!is_note && !has_free_lines && may_be_justified && !section.IsVertical()) {
    if (std::ranges::all_of(content.paragraphs, runs_left ? StartsRight : editors::StartsLeft)) {
      // For mirrored lines the far side is the negated start: a plate from 50 to 300 ends at -50.
      editors::KeepJustified(OnPage(lines, runs_left), runs_left ? -plate.start : plate.end, was_justified,
                             runs_left, content.paragraphs);
    }
  }
  // A single line may end between words by chance. Justified ones would need wide blanks to do so always.
  const bool is_justified = content.paragraphs[0].on_page.blank_width > 0;
  const int fewest = is_justified ? 4 : 2;
  // One line that ends within a word rules this out for the whole block. With three ends between
  // words and none within, the words of ragged text are kept whole, those of justified text
  // aren't.
  for (CJXQPVT_SecProps& paragraph : content.paragraphs)
    paragraph.keeps_korean_words = !is_note && ends_within_words == 0 && ends_between_words >= fewest;

  constexpr int kListsAreMarked = 1;
  // The lines are still read for list kinds and inner spacing, so they must come out of this with
  // their words.
  editors::AppendLines(section, lines, plate, content);
  if (block.flags == kListsAreMarked && !is_note) FindListKinds(lines, content.paragraphs);
  if (!is_note) editors::SetInnerSpacing(lines, *page, to_upright, content);
  if (!is_note && !section.IsVertical() && block.lines.size() == 1 && lines[0].box.Height() > 0) {
    const editors::LineBox& box = lines[0].box;
    // A lone line has no neighbour in its block to take a distance from, so the page is asked. A
    // distance of 18 at a height of 12 gives a spacing of 0.5; the check of the height above keeps
    // the division valid.
    const std::optional<float> distance =
        editors::FindEvenDistance(block.lines[0], box.top - box.ascent, *page, to_upright);
    if (distance) content.paragraphs[0].spacing_below = *distance / box.Height() - 1;
  }
  if (has_entries && content.paragraphs.size() > 1)
    content.paragraphs[0].line_spacing = content.paragraphs[1].line_spacing;

  section.SetPlateRect({plate.start, plate.end, lines.back().box.Bottom(), lines[0].box.top},
                       /*refresh=*/false);
  // The room was measured from the top of the first line in the block, but the plate begins at the
  // top of its box. If that is 2 higher, a picture at 30 moves to 32. The lines were compared with
  // the pictures in the old measure, so this can't come earlier.
  for (pdf::RoomForPicture& picture : pictures) {
    picture.top += lines[0].box.top - block.lines[0].rect.top;
    picture.bottom += lines[0].box.top - block.lines[0].rect.top;
  }
  section.GetEdit().GetVariableText().SetRoomForPictures(std::move(pictures));
  // Free lines may run on to the edge of the page, while others wrap their words within the plate.
  // A note keeps the setting it has.
  if (!is_note && starts_left)
    section.SetRunsOn(has_free_lines ? Section::RunsOn::Lines : Section::RunsOn::Words);
  if (!is_note && !starts_left) {
    const bool is_one_to_the_right =
        lines.size() == 1 && content.paragraphs[0].alignment == pdf::TextAlignment::Right;
    section.SetRunsOn(is_one_to_the_right ? Section::RunsOn::LinesToTheLeft : Section::RunsOn::LinesInCell);
  }
  // Stands behind the last failing return, so a block that gives no content takes no objects from
  // the page.
  section.AddReplacedObjects(replaced.highlights);
  section.AddReplacedObjects(replaced.others);
  return true;
}
