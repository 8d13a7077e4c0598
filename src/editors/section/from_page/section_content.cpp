// A block of a page becomes the content of a section: what it says, and how its lines stand.

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/text/bidi_runs.h"
#include "base/text/line_direction.h"
#include "base/text/unicode_classes.h"
#include "editors/section/beside_pictures.h"
#include "editors/section/cell_lines.h"
#include "editors/section/column_gaps.h"
#include "editors/section/from_page/block_lines.h"
#include "editors/section/from_page/labels_and_leaders.h"
#include "editors/section/from_page/note_lines.h"
#include "editors/section/from_page/set_lines.h"
#include "editors/section/justified_text.h"
#include "editors/section/lone_lines.h"
#include "editors/section/page_content.h"
#include "editors/section/room_below/box_relations.h"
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
    if (paragraph.list_kind == 0) paragraph.list_kind = editors::ListKindOf(line.words);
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
  return std::ranges::any_of(editors::ContentOf(page), [&](const editors::PlacedObject& placed) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont() || text->CountItems() != 1) return false;
    const CJXQ_PointF at = placed.GetBoxIn(to_upright).Center();
    return std::abs(at.x - line.rect.right) < reach && std::abs(at.y - line.rect.Center().y) < reach &&
           text->GetFont()->UnicodeFromCharCode(text->GetCharCodes()[0]) == u" ";
  });
}

// ---- What else the page tells ----

// Returns whether the full lines of a page keep Korean words whole: all end with a written blank.
bool KeepsKoreanWords(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float line_height) {
  constexpr int kFewest = 4;
  constexpr float kFull = 4;  // in heights of a line: how far full lines may end before the longest
  struct End {
    CJXQ_PointF at;
    bool has_blank = false;
  };
  std::vector<End> ends;  // of Korean lines
  CJXQ_PointF last;
  char16_t letter = 0, character = 0;  // the last of the line, with and without blanks
  const auto end_line = [&] {
    if (GetUnicodeScript(letter) == base::Script::Hangul) ends.push_back({last, character == u' '});
  };
  for (const editors::PlacedObject& placed : editors::ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont() || text->GetCharCodes().empty()) continue;
    const CJXQ_PointF at = (placed.forms.ToPage() * to_upright).Transform(text->GetPosition());
    if (std::abs(at.y - last.y) > line_height / 2) {
      end_line();
      letter = 0;
    }
    last = {placed.GetBoxIn(to_upright).right, at.y};
    for (const uint32_t code : text->GetCharCodes()) {
      const auto shown = text->GetFont()->UnicodeFromCharCode(code);
      if (shown.empty()) continue;
      character = shown.back();
      if (character != u' ') letter = character;
    }
  }
  end_line();
  float longest = 0;
  for (const End& end : ends) longest = std::max(longest, end.at.x);
  std::erase_if(ends, [&](const End& end) { return end.at.x < longest - kFull * line_height; });
  return ends.size() >= kFewest && std::ranges::all_of(ends, &End::has_blank);
}

// Finds the texts of a page, but for those in the rows of the block, and the boxes to tick in these.
editors::AroundLines FindAroundLines(const TextBoxBlock& block, const CJXQPDF_Page& page,
                                     const CJXQ_Matrix& to_upright) {
  constexpr float kFarAway = 12, kSmallest = 0.6f, kLargest = 2;  // in heights of a line
  constexpr float kSquare = 1;
  editors::AroundLines around;
  const float line_height = block.lines.empty() ? 0 : block.lines[0].rect.Height(),
              reach = kFarAway * line_height;
  const auto is_tick_box = [&](const CJXQ_FloatRect& box) {
    return std::abs(box.Width() - box.Height()) < kSquare && box.Height() > kSmallest * line_height &&
           box.Height() < kLargest * line_height;
  };
  for (const editors::PlacedObject& placed : editors::ContentOf(page)) {
    const CJXQ_FloatRect box = placed.GetBoxIn(to_upright);
    const float middle = box.Center().y;
    const bool is_in_row = middle < block.rect.top && middle > block.rect.bottom;
    if (!placed.object->IsText()) {
      if (is_in_row && is_tick_box(box)) around.tick_boxes.push_back(box);
    } else if (!is_in_row && middle < block.rect.top + reach && middle > block.rect.bottom - reach) {
      around.texts.push_back(box);
    }
  }
  return around;
}

// Long Latin names don't turn a Hebrew paragraph, though they may have most of its letters. One that runs to
// the right may begin with a Hebrew name.
CJXQPDF_Text_Layout::Paragraph DirectionOfMixed(const std::vector<std::u16string>& lines,
                                                const TextBoxBlock& block,
                                                base::FunctionRef<base::LetterCounts()> letters_of_page) {
  using enum CJXQPDF_Text_Layout::Paragraph;
  std::u32string shown;
  for (const std::u16string& line : lines) shown.append(line.begin(), line.end()) += U' ';
  if (std::ranges::none_of(
          shown, [](char32_t c) { return base::DirectionOf(c) == base::BidiDirection::RightToLeft; }))
    return ByFirstLetter;
  base::LetterCounts letters = letters_of_page();
  for (const char32_t c : shown) letters.Add(c);
  // The last line is shorter than the others, and begins where they do.
  const CJXQ_FloatRect &last = block.lines.back().rect, &all = block.rect;
  const bool ends_on_the_left = last.left - all.left > all.right - last.right + last.Height();
  const base::TextAround around{.is_from_left = letters.AreMostlyFromLeft(),
                                .is_from_right = letters.AreMostlyFromRight(),
                                .is_leftward = ends_on_the_left};
  return base::ReadsFromRight(shown, around) ? RightToLeft : LeftToRight;
}

// Whether lines begin at one place, and each ends at another. If they have Latin words, they run to the
// right, however many Hebrew ones they have. On a page from the right, centred lines may happen to stand so;
// there, one has to be plainly shorter.
bool IsMixedFromLeft(const std::vector<std::u16string>& lines, const TextBoxBlock& block,
                     bool is_page_from_right) {
  constexpr float kSamePlace = 0.1f, kPlainlyShorter = 3;  // in font sizes
  const auto has_latin = [](const std::u16string& line) {
    return std::ranges::any_of(line, [](char16_t c) { return GetUnicodeBidiClass(c) == base::BidiClass::L; });
  };
  if (lines.size() < 2 || std::ranges::none_of(lines, has_latin)) return false;
  const float size = block.lines.front().average_font_size;
  std::vector<float> ends;
  for (const TextBoxLine& line : block.lines) {
    if (line.rect.left - block.rect.left > kSamePlace * size) return false;
    ends.push_back(line.rect.right);
  }
  std::ranges::sort(ends);
  if (is_page_from_right && ends.back() - ends.front() < kPlainlyShorter * size) return false;
  return std::ranges::adjacent_find(ends, [&](float a, float b) { return b - a < kSamePlace * size; }) ==
         ends.end();
}

bool ComesFromEditor(const TextBoxBlock& block) {
  if (block.lines.empty() || block.lines[0].objects.empty()) return true;
  const CJXQPDF_TextObject* const text = block.lines[0].objects[0]->object;
  return !text || !text->GetFont() || text->GetFont()->HasFamilyMarker();
}

// ---- Where the lines stand ----

LineExtent ExtentOf(const std::vector<SetLine>& lines) {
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
      picture.left = std::min(picture.left, line.extent.start - plate.start);
      picture.right = std::min(picture.right, plate.end - line.extent.end);
    }
  }
  for (SetLine& line : lines) line.beside = pdf::RoomBeside(line.middle, pictures);
}

// How far lines that may be typed on reach at most: to the edge of the page.
float EndOfFreeLines(const CJXQPDF_PageSectionEdit& section) {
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

base::LetterCounts Converter::LettersOn(const CJXQPDF_Page& page) {
  if (counted_page_ == page.GetDict()) return page_letters_;
  counted_page_ = page.GetDict();
  page_letters_ = {};
  for (const editors::PlacedObject& placed : editors::ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont()) continue;
    for (const uint32_t code : text->GetCharCodes()) {
      if (const CJXQ_WideString letter = text->GetFont()->UnicodeFromCharCode(code); !letter.empty())
        page_letters_.Add(letter[0]);
    }
  }
  return page_letters_;
}

// Reads one block. The steps build on each other: their order matters.
class Converter::BlockReader {
 public:
  BlockReader(Converter& converter, TextBoxBlock& block, Section& section, TextSource source,
              SectionContent& content)
      : converter_(converter),
        block_(block),
        section_(section),
        page_(*section.GetPDFPage()),
        to_upright_(MakeRectCenterRotationMatrix(page_.GetBBox(), section.GetAngle(), /*reverse=*/true)),
        source_(source),
        is_note_(source == TextSource::FreeText),
        is_in_rows_(!is_note_ && !section.IsVertical()),
        content_(content) {}

  // `note_text` is what a note says. Returns false if the block has no text.
  bool Read(std::u16string_view note_text) {
    AssembleLines(note_text);
    FindLayout();
    FindWrittenBlanks();
    SetLines();
    if (lines_.empty()) return false;
    if (IsEachLineAParagraph()) MarkNumbersOfRows();
    FindPlate();
    KeepAlignment();
    FillContent();
    GiveToSection();
    return true;
  }

 private:
  // What the words stand for leaves the page, the highlights below them first.
  struct ReplacedObjects {
    std::vector<CJXQPDF_PageObject*> highlights, others;

    void AddLine(const std::vector<CJXQPDF_PageObject*>& texts,
                 const std::vector<MergePathRect>& decorations) {
      others.insert(others.end(), texts.begin(), texts.end());
      for (const MergePathRect& decoration : decorations) {
        if (!decoration.path) continue;
        (decoration.kind == pdf::Decoration::Highlight ? highlights : others).push_back(decoration.path);
      }
    }
  };

  // ---- What do the lines say? ----

  void AssembleLines(std::u16string_view note_text) {
    std::vector<std::u16string> shown;
    for (const TextBoxLine& line : block_.lines) {
      assembled_.push_back(converter_.AssembleLineWords(section_, line, source_, /*always_spaces=*/false));
      replaced_.AddLine(assembled_.back().objects, line.decorations);
      shown.push_back(editors::TextOf(assembled_.back().words));
    }
    if (is_note_) joints_ = editors::FindJoints(shown, note_text);
    joints_.resize(block_.lines.size());
    std::erase(shown, std::u16string());
    parts_latin_ = !is_note_ && editors::PartsLatinWords(shown);
    direction_ = FindDirection(shown);
    runs_left_ = direction_ == CJXQPDF_Text_Layout::Paragraph::RightToLeft;
    if (is_in_rows_ && !runs_left_) {
      for (Line& line : assembled_) editors::RemoveBlanksBeforeLabel(line.words);
    }
  }

  CJXQPDF_Text_Layout::Paragraph FindDirection(const std::vector<std::u16string>& shown) {
    const CJXQPDF_Text_Layout::Paragraph direction =
        CJXQPDF_Text_Layout::DirectionOf(shown, /*turns_brackets=*/true);
    if (is_note_) return direction;
    if (direction == CJXQPDF_Text_Layout::Paragraph::RightToLeft) {
      const bool is_from_right = converter_.LettersOn(page_).AreMostlyFromRight();
      if (!is_in_rows_ || !IsMixedFromLeft(shown, block_, is_from_right)) return direction;
      block_.SetAlignment(pdf::BlockAlignment::Left);
      return CJXQPDF_Text_Layout::Paragraph::LeftToRight;
    }
    return DirectionOfMixed(shown, block_, [&] { return converter_.LettersOn(page_); });
  }

  // ---- Which lines go on in the next one? ----

  // What the lines are on their page: entries, rows, lines beside pictures or by themselves.
  void FindLayout() {
    const bool is_left = std::ranges::all_of(
        block_.lines, [](const TextBoxLine& line) { return line.alignment == pdf::BlockAlignment::Left; });
    const auto are_entries = [&] {
      return pdf::AreEntries(block_.lines) ||
             (pdf::AreSentences(block_.lines) && !editors::HasFullLinesInColumn(block_, page_, to_upright_));
    };
    has_entries_ =
        is_in_rows_ && is_left && are_entries() && !editors::WrapInCell(block_, page_, to_upright_);
    if (is_in_rows_) editors::AlignByPage(block_, page_, to_upright_);
    least_distance_ = pdf::LeastLineDistance(block_);
    gaps_.resize(assembled_.size());
    are_lone_.resize(assembled_.size());
    if (!is_in_rows_) return;
    pictures_ = editors::FindRoomForPictures(block_, page_, to_upright_);
    FindGaps();
    are_lone_ = editors::FindLoneLines(block_, page_, to_upright_);
    if (!pictures_.empty()) without_pictures_ = editors::WithoutPictures(block_, pictures_);
  }

  void FindGaps() {
    std::vector<Words*> words;
    std::vector<bool> have_leaders;  // found first, since the gap before a leader is none of a row
    for (Line& line : assembled_) {
      words.push_back(&line.words);
      have_leaders.push_back(editors::MarkLeader(line.words));
    }
    gaps_ = editors::FindWideGaps(words, [&] { return FindAroundLines(block_, page_, to_upright_); });
    // The entries of a table of contents end at their page numbers, and may begin at several places: as if
    // they were set to the right.
    int entries = 0;
    for (size_t i = 0; i < assembled_.size(); ++i) entries += have_leaders[i] || !gaps_[i].empty();
    if (!runs_left_ && 2 * entries > std::ssize(assembled_)) block_.SetAlignment(pdf::BlockAlignment::Left);
  }

  // Korean lines may end anywhere. Where some end with a written blank, the others end within a word.
  void FindWrittenBlanks() {
    have_blanks_.resize(assembled_.size());
    if (is_note_) return;
    for (size_t i = 0; i < assembled_.size(); ++i) {
      const Words& words = assembled_[i].words;
      have_blanks_[i] = EndsWithBlank(words) ||
                        (EndsWithHangul(words) && HasLoneBlankBehind(block_.lines[i], page_, to_upright_));
    }
  }

  // Joins the lines to paragraphs, and fixes the places of their words.
  void SetLines() {
    content_ = {};
    if (!is_note_) content_.direction = direction_;
    const bool parts_korean_words = std::ranges::any_of(have_blanks_, std::identity());
    bool ended = true;
    for (size_t i = 0; i < block_.lines.size(); ++i) {
      Words& words = assembled_[i].words;
      if (words.empty()) continue;
      const bool leads = FindTextToTheRight(i);
      const bool ends = leads || EndsParagraph(i);
      const int empty_before = std::exchange(ended, ends) ? BeginParagraph(i) : 0;
      // A line with gaps always ends its paragraph: `gaps_` points to its words, which thus stay in place.
      if (!ends && i + 1 < block_.lines.size()) JoinToNext(i, parts_korean_words);
      const editors::LineBox box = editors::MeasureLine(section_, words);
      const LineExtent extent =
          editors::FixPlaces(section_.GetEdit().GetVariableText(), box, direction_, words);
      KeepGaps(gaps_[i], {StartOfParagraph(extent), extent.end});
      editors::MirrorRtlRuns(words, direction_);
      if (is_note_) editors::ReadAs(joints_[i].line, words);
      const float middle = block_.lines[0].rect.top - block_.lines[i].rect.Center().y;
      lines_.push_back({std::move(words), box, extent, content_.paragraphs.size() - 1, empty_before, middle});
    }
  }

  // Returns whether dots or a gap lead to text at the right: an amount, the number of a page, another column.
  bool FindTextToTheRight(size_t i) {
    Words& words = assembled_[i].words;
    std::vector<editors::WideGap>& gaps = gaps_[i];
    const bool leads = !gaps.empty() || (!is_note_ && editors::MarkLeader(words));
    if (leads && gaps.empty()) {
      if (CJXQPVT_Word* const gap = editors::FindGapBeforeLeader(words)) gaps.push_back({gap});
    }
    const bool is_before_column = !gaps.empty() && gaps.back().is_before_column;
    leads_to_end_ |= leads && !is_before_column;
    are_rows_ &= is_before_column;
    ends_with_column_ |= is_before_column && i + 1 == block_.lines.size();
    return leads;
  }

  bool EndsParagraph(size_t i) const {
    if (is_note_) return joints_[i].breaks > 0;
    const TextBoxBlock& whole = pictures_.empty() ? block_ : without_pictures_;
    return has_entries_ || are_lone_[i] || editors::EndsParagraph(whole, i, least_distance_) ||
           IsOpeningPunctuation(assembled_[i].words.back().character);
  }

  // Returns how many empty paragraphs come before it, which only notes have.
  int BeginParagraph(size_t i) {
    const int empty_before = is_note_ && !lines_.empty() ? std::max(joints_[i - 1].breaks - 1, 0) : 0;
    content_.paragraphs.resize(content_.paragraphs.size() + static_cast<size_t>(empty_before));
    content_.paragraphs.push_back({.alignment = static_cast<pdf::TextAlignment>(block_.lines[i].alignment)});
    return empty_before;
  }

  // Puts a blank between the words that meet at the end of the line, where their script has one.
  void JoinToNext(size_t i, bool parts_korean_words) {
    Words &words = assembled_[i].words, &next = assembled_[i + 1].words;
    if (EndsWithHangul(std::span(words).first(words.size() - EndsWithBlank(words))))
      ++(have_blanks_[i] ? ends_between_words_ : ends_within_words_);
    if (!is_note_) editors::RemoveBlankBehindHyphen(words, next);
    const bool parts_scripts =
        !next.empty() && editors::IsIdeographBeforeLatin(words.back().character, next[0].character);
    const bool ends_within_word = parts_korean_words && !have_blanks_[i] && EndsWithHangul(words);
    if (is_note_ ? joints_[i].has_blank : !ends_within_word)
      converter_.JoinToNextLine(words, direction_, parts_latin_ && parts_scripts);
    if (!is_note_) converter_.hyphens_.Mark(page_, words, next);
  }

  // A line with gaps may be the last one of an item, and begin behind the item's label.
  float StartOfParagraph(const LineExtent& line) const {
    const bool is_first = lines_.empty() || lines_.back().paragraph + 1 != content_.paragraphs.size();
    if (is_first || !editors::StartsLeft(content_.paragraphs.back())) return line.start;
    return std::ranges::find(lines_, lines_.back().paragraph, &SetLine::paragraph)->extent.start;
  }

  // What stands behind a gap stays where it is while the text before it changes.
  static void KeepGaps(std::span<const editors::WideGap> gaps, const LineExtent& line) {
    for (const editors::WideGap& gap : gaps) {
      pdf::WordOnPage& blank = gap.blank->props.on_page;
      if (gap.is_before_column) {
        blank.next_begin = gap.behind.start - line.start;
      } else {
        blank.next_end = (&gap == &gaps.back() ? line.end : gap.behind.end) - line.start;
      }
      blank.is_before_lone_text = gap.is_before_lone_text;
    }
  }

  void MarkNumbersOfRows() {
    std::vector<Words*> rows;
    for (SetLine& line : lines_) rows.push_back(&line.words);
    editors::MarkTextBehindNumbers(rows);
  }

  // ---- Where do they stand? ----

  bool IsEachLineAParagraph() const { return lines_.size() == content_.paragraphs.size(); }

  // The room that all lines share.
  void FindPlate() {
    plate_ = ExtentOf(lines_);
    FitBesidePictures(plate_, lines_, pictures_);
    if (is_note_ && section_.GetAnnot()) editors::AlignInBox(section_, lines_, content_.paragraphs, plate_);
    starts_left_ = std::ranges::all_of(content_.paragraphs, editors::StartsLeft);
    stand_alone_ = IsEachLineAParagraph() && (lines_.size() == 1 || !section_.IsVertical());
    has_free_lines_ = !is_note_ && starts_left_ && !leads_to_end_ && (stand_alone_ || are_rows_);
    if (has_free_lines_) plate_.end = std::max(plate_.end, EndOfFreeLines(section_));
    plate_.end += editors::kRoundedPlaces;
  }

  void KeepAlignment() {
    std::vector<CJXQPVT_SecProps>& paragraphs = content_.paragraphs;
    const bool was_justified = paragraphs[0].alignment == pdf::TextAlignment::JustifySpaces;
    if (!stand_alone_) {
      AlignFullLines(lines_, plate_, runs_left_ ? pdf::TextAlignment::Right : pdf::TextAlignment::Left,
                     paragraphs);
    }
    // Nobody stretches the last line of a justified text. Where it has a gap, as before the boxes of a form,
    // what is behind that stays in place, which justified lines can't do.
    const bool may_be_justified = !leads_to_end_ && (was_justified || !ends_with_column_);
    if (is_in_rows_ && !has_free_lines_ && may_be_justified &&
        std::ranges::all_of(paragraphs, runs_left_ ? StartsRight : editors::StartsLeft)) {
      const auto find_column = [&](float end, float unstretched) {
        return runs_left_ ? std::nullopt
                          : editors::FindJustifiedColumn(block_, end, unstretched, page_, to_upright_);
      };
      editors::KeepJustified(OnPage(lines_, runs_left_), runs_left_ ? -plate_.start : plate_.end,
                             was_justified, runs_left_, find_column, paragraphs);
    }
    // A single line may end between words by chance. Justified ones would need wide blanks to do so always.
    const bool is_justified = paragraphs[0].on_page.blank_width > 0;
    const int fewest = is_justified ? 4 : 2;
    const bool keeps_words = !is_note_ && ends_within_words_ == 0 &&
                             (ends_between_words_ >= fewest ||
                              (ends_between_words_ > 0 && !is_justified &&
                               KeepsKoreanWords(page_, to_upright_, block_.lines[0].rect.Height())));
    for (CJXQPVT_SecProps& paragraph : paragraphs) paragraph.keeps_korean_words = keeps_words;
  }

  // ---- What the section gets ----

  void FillContent() {
    editors::AppendLines(section_, lines_, plate_, content_);
    constexpr int kListsAreMarked = 1;
    if (block_.flags == kListsAreMarked && !is_note_) FindListKinds(lines_, content_.paragraphs);
    if (!is_note_) editors::SetInnerSpacing(lines_, page_, to_upright_, content_);
    const editors::LineBox& first = lines_[0].box;
    if (is_in_rows_ && block_.lines.size() == 1 && first.Height() > 0) {
      const std::optional<float> distance =
          editors::FindEvenDistance(block_.lines[0], first.top - first.ascent, page_, to_upright_);
      if (distance) content_.paragraphs[0].spacing_below = *distance / first.Height() - 1;
    }
    if (has_entries_ && content_.paragraphs.size() > 1)
      content_.paragraphs[0].line_spacing = content_.paragraphs[1].line_spacing;
  }

  // The margin of ragged text lies between the end of its longest line and where the next words would end.
  // Typed letters may need a little more room than kerned ones.
  float RoomBeforeMargin() const {
    constexpr float kMost = 0.1f;  // in font sizes
    const bool is_ragged = std::ranges::all_of(content_.paragraphs, [](const CJXQPVT_SecProps& paragraph) {
      return paragraph.alignment == pdf::TextAlignment::Left && paragraph.on_page.blank_width == 0;
    });
    if (is_note_ || runs_left_ || has_free_lines_ || !is_ragged) return 0;
    std::optional<float> room;  // a single line has no margin
    for (size_t i = 1; i < lines_.size(); ++i) {
      if (lines_[i].paragraph != lines_[i - 1].paragraph) continue;
      const Words& words = lines_[i].words;
      const auto word_end = std::ranges::adjacent_find(words, CanBreakBetween, &CJXQPVT_Word::code_point);
      const CJXQPVT_Word& last = word_end == words.end() ? words.back() : *word_end;
      const float next_end = lines_[i - 1].extent.end + last.x + last.width - words[0].x;
      const float most = kMost * lines_[0].words[0].font_size;
      room = std::min(room.value_or(most), std::max((next_end - plate_.end) / 2, 0.0f));
    }
    return room.value_or(0);
  }

  void GiveToSection() {
    const float top = lines_[0].box.top;
    section_.SetPlateRect({plate_.start, plate_.end + RoomBeforeMargin(), lines_.back().box.Bottom(), top},
                          /*refresh=*/false);
    for (pdf::RoomForPicture& picture : pictures_) {
      picture.top += top - block_.lines[0].rect.top;
      picture.bottom += top - block_.lines[0].rect.top;
    }
    section_.GetEdit().GetVariableText().SetRoomForPictures(std::move(pictures_));
    if (!is_note_) section_.SetRunsOn(HowTextRunsOn());
    section_.AddReplacedObjects(replaced_.highlights);
    section_.AddReplacedObjects(replaced_.others);
  }

  Section::RunsOn HowTextRunsOn() const {
    if (starts_left_) return has_free_lines_ ? Section::RunsOn::Lines : Section::RunsOn::Words;
    const bool is_one_to_the_right =
        lines_.size() == 1 && content_.paragraphs[0].alignment == pdf::TextAlignment::Right;
    return is_one_to_the_right ? Section::RunsOn::LinesToTheLeft : Section::RunsOn::LinesInCell;
  }

  Converter& converter_;
  TextBoxBlock& block_;
  Section& section_;
  CJXQPDF_Page& page_;
  const CJXQ_Matrix to_upright_;  // from the page to the axes of the block
  const TextSource source_;
  const bool is_note_;
  const bool is_in_rows_;  // text of the page that does not run down
  SectionContent& content_;

  // By the lines of the block.
  std::vector<Line> assembled_;
  std::vector<editors::LineJoint> joints_;  // of notes
  std::vector<std::vector<editors::WideGap>> gaps_;
  std::vector<bool> are_lone_;     // those that stand for themselves
  std::vector<bool> have_blanks_;  // at their end, written on the page

  ReplacedObjects replaced_;
  CJXQPDF_Text_Layout::Paragraph direction_{};
  bool runs_left_ = false;
  bool parts_latin_ = false;  // by blanks, from ideographs
  bool has_entries_ = false;  // as a list of short lines
  float least_distance_ = 0;  // from line to line
  std::vector<pdf::RoomForPicture> pictures_;
  TextBoxBlock without_pictures_;  // as the lines would stand then; empty if there are none

  std::vector<SetLine> lines_;                          // those that have words
  int ends_between_words_ = 0, ends_within_words_ = 0;  // of Korean lines
  bool leads_to_end_ = false;                           // a line has dots or a gap before its last text
  bool are_rows_ = true;                                // all lines have a text before a column
  bool ends_with_column_ = false;                       // the last line has one

  LineExtent plate_;
  bool starts_left_ = false;
  bool stand_alone_ = false;     // the lines, each as a paragraph
  bool has_free_lines_ = false;  // which may get longer, up to the edge of the page
};

bool Converter::BuildContent(TextBoxBlock& block, Section& section, TextSource source,
                             SectionContent& content, std::u16string_view note_text) {
  if (!section.GetPDFPage()) return false;
  const bool is_note = source == TextSource::FreeText;
  if (is_note || (!pdf::RunsInEditor() && !ComesFromEditor(block))) editors::SortLines(block);
  last_word_ = {};
  glyphs_ = {};
  return BlockReader(*this, block, section, source, content).Read(note_text);
}
