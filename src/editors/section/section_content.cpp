// A block of a page becomes the content of a section: what it says, and how its lines stand.

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <numeric>

#include "base/ascii.h"
#include "base/numbers.h"
#include "base/text/bidi_runs.h"
#include "base/text/line_direction.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "editors/section/beside_pictures.h"
#include "editors/section/block_lines.h"
#include "editors/section/cell_lines.h"
#include "editors/section/column_gaps.h"
#include "editors/section/justified_text.h"
#include "editors/section/lone_lines.h"
#include "editors/section/typing_properties.h"
#include "editors/section/word_order.h"
#include "editors/section/word_runs.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/edit/list_labels.h"
#include "pdf/edit/text/drop_cap.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/text_object_merge.h"

using Converter = CJXQPDF_SectionTextConverter;
using editors::LineExtent;
using editors::SectionContent;
using editors::TextSource;

namespace {

using Words = Converter::Words;

// ---- Lists ----

// Bullets, then digits, small and capital letters with a full stop or a bracket; 0 for none.
int ListKindOf(const Words& line) {
  constexpr int kWithStop = 13, kWithBracket = 16;
  if (line.empty()) return 0;
  constexpr int kPlainBullet = 9, kFirstBullet = 2, kLastBullet = 10;
  if (line[0].character == u'\u2022') return kPlainBullet;
  for (int kind = kFirstBullet; kind <= kLastBullet; ++kind) {
    if (GetBulletSigns(kind).find(line[0].character) != std::u16string::npos) return kind;
  }
  std::array<int, 3> counts{};
  for (int i = 0; i < std::ssize(line); ++i) {
    const char16_t c = line[i].character;
    if (c == u'.' || c == u')') {
      const auto uniform = std::ranges::find(counts, i);
      if (uniform == counts.end()) return 0;
      return (c == u'.' ? kWithStop : kWithBracket) + static_cast<int>(uniform - counts.begin());
    }
    if (c >= '1' && c <= '9') {
      ++counts[0];
    } else if (base::IsAsciiLower(c)) {
      ++counts[1];
    } else if (base::IsAsciiUpper(c)) {
      ++counts[2];
    } else {
      return 0;
    }
  }
  return 0;
}

// Blanks before a label, as by a tab, only bring it to its place. New items begin with one, too.
void RemoveBlanksBeforeLabel(Words& line) {
  const auto is_blank = [](const CJXQPVT_Word& word) { return word.character == u' '; };
  const auto begin = std::ranges::find_if_not(line, is_blank);
  std::u16string first;
  for (auto word = begin; word != line.end() && !is_blank(*word); ++word) first += word->character;
  const bool is_number = !first.empty() && std::ranges::all_of(first, base::IsAsciiDigit);
  if (is_number || base::IsListLabel(first) || base::IsSectionNumber(first)) line.erase(line.begin(), begin);
}

// ---- Lines as the edit engine will set them ----

struct LineBox {
  float top = 0, ascent = 0, descent = 0;
  float Height() const { return ascent - descent; }
  float Bottom() const { return top - Height(); }
};

// The height on which most words stand. Raised and lowered ones do not make their line another one.
float BaselineOf(const Words& words) {
  constexpr float kSame = 0.1f;
  float baseline = 0;
  size_t most = 0;
  std::map<int, size_t> counts;  // by tenths of a unit
  for (const CJXQPVT_Word& word : words) {
    if (!editors::HasOwnGlyph(word)) continue;
    const size_t count = ++counts[base::RoundToInt(word.y / kSame)];
    if (count <= most) continue;
    most = count;
    baseline = word.y;
  }
  return baseline;
}

LineBox MeasureLine(const CJXQPDF_PageSectionEdit& section, const Words& words) {
  LineBox box;
  std::vector<pdf::FirstLetter> letters;
  for (const CJXQPVT_Word& word : words) letters.push_back({word.font_size, -word.y, word.character == u' '});
  for (CJXQPVT_Word word : std::span(words).subspan(pdf::FindTextBesideDropCap(letters))) {
    if (!editors::HasOwnGlyph(word)) continue;
    word.props.script_kind = pdf::ScriptKind::Normal;
    const auto [ascent, descent] = section.GetWordAscentDescent(word);
    box.ascent = std::max(box.ascent, ascent);
    box.descent = std::min(box.descent, descent);
  }
  box.top = BaselineOf(words) + box.ascent;
  return box;
}

// How far the next word would be set behind this one.
float NaturalWidth(const CJXQPDF_VariableText& text, const Words& words, size_t index) {
  CJXQPVT_Word measured = words[index];
  const bool has_parts = index + 1 < words.size() &&
                         (words[index + 1].continues_cluster || !editors::HasOwnGlyph(words[index + 1]));
  if (has_parts) measured.props.char_space = 0;
  return text.GetWordWidth(measured);
}

// The words keep their places on the page by what they have beyond their natural advance, and by their height
// against the middle of the line. Returns where the line begins and ends.
LineExtent FixPlaces(const CJXQPDF_VariableText& text, const LineBox& box,
                     CJXQPDF_Text_Layout::Paragraph direction, Words& words) {
  constexpr float kOffTheBaseline = 1e-6f;  // 0 would be the line's baseline
  std::vector<size_t> drawn;
  for (size_t i = 0; i < words.size(); ++i) {
    CJXQPVT_WordProps& props = words[i].props;
    props.baseline_offset = box.top - box.Height() / 2 - words[i].y;
    if (std::abs(props.baseline_offset) < kOffTheBaseline) props.baseline_offset = kOffTheBaseline;
    props.extra_advance = 0;
    if (editors::HasOwnGlyph(words[i])) drawn.push_back(i);
  }
  if (drawn.empty()) return {};
  for (size_t i = 0; i + 1 < drawn.size(); ++i) {
    CJXQPVT_Word& word = words[drawn[i]];
    word.props.extra_advance = words[drawn[i + 1]].x - word.x - NaturalWidth(text, words, drawn[i]);
  }

  // A last blank without a glyph, or a small one that joins two lines, gets its width for the day when text
  // follows it on its line.
  CJXQPVT_Word& last = words[drawn.back()];
  const float last_width = NaturalWidth(text, words, drawn.back());
  if (last.character == u' ') {
    const float size_before = drawn.size() > 1 ? words[drawn[drawn.size() - 2]].font_size : 0;
    const float growth = last.font_size > 0 ? std::max(size_before / last.font_size, 1.0f) : 1;
    last.props.extra_advance =
        last.props.char_code == pdf::kNoCharCode ? last.width * growth : last_width * (growth - 1);
  }
  // Blanks at the end of a line hang over, also those that a font names tabs.
  const auto is_text = [](const CJXQPVT_Word& word) {
    return word.character != u' ' && word.character != u'\t';
  };
  const auto first = std::ranges::find_if(words, editors::HasOwnGlyph);
  const auto text_begin = std::ranges::find_if(words, is_text);
  if (text_begin == words.end()) return {first->x, first->x};
  if (editors::RunsToTheLeft(words, direction)) return {text_begin->x, last.x + last_width};
  const auto behind_text = std::find_if(words.rbegin(), words.rend(), is_text).base();
  return {first->x, behind_text == words.end() ? last.x + last_width : behind_text->x};
}

// The spacing that all lines of a paragraph have, or 0. Only the first line of a text has none by nature.
float CommonSpacing(const std::vector<float>& spacings, bool is_first_paragraph) {
  constexpr float kSame = 0.005f;
  if (spacings.empty()) return 0;
  if (spacings.size() == 1) return spacings[0];
  const std::span<const float> compared = std::span(spacings).subspan(is_first_paragraph ? 1 : 0);
  const bool is_uniform =
      std::ranges::all_of(compared, [&](float spacing) { return std::abs(spacing - compared[0]) <= kSame; });
  if (!is_uniform) return 0;
  // The mean, lest differences add up from line to line.
  return std::accumulate(compared.begin(), compared.end(), 0.0f) / static_cast<float>(compared.size());
}

// Dots that lead to the end of a line, or to a number there, may become fewer. Returns whether there are any.
bool MarkLeader(Words& line) {
  constexpr int kLeastDots = 6, kLongestNumber = 12;
  const auto is_part = [](const CJXQPVT_Word& word) {
    return word.character == u'.' || word.character == u' ';
  };
  const auto is_dot = [](const CJXQPVT_Word& word) { return word.character == u'.'; };
  for (auto end = line.rbegin(); end != line.rend() && end - line.rbegin() <= kLongestNumber; ++end) {
    const auto begin = std::find_if_not(end, line.rend(), is_part);
    if (begin == line.rend() || std::count_if(end, begin, is_dot) < kLeastDots) continue;
    for (CJXQPVT_Word& word : std::ranges::subrange(end, begin))
      word.props.style_flags |= pdf::word_style::kLeader;
    return true;
  }
  return false;
}

// The blank before a leader grows when the text gets shorter, so that all behind it stays where it was.
CJXQPVT_Word* FindGapBeforeLeader(Words& line) {
  const auto first = std::ranges::find_if(
      line, [](const CJXQPVT_Word& word) { return word.props.HasStyle(pdf::word_style::kLeader); });
  if (first == line.end() || first->character != u' ') return nullptr;
  first->props.style_flags &= ~pdf::word_style::kLeader;
  return &*first;
}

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
    const bool is_in_row = middle < block.rect.top && middle > block.rect.bottom;
    if (!is_in_row && middle < block.rect.top + reach && middle > block.rect.bottom - reach)
      texts.push_back(text);
  }
  return texts;
}

// ---- Line ends that the edit engine would choose otherwise ----

float HeightOfEmptyLine(CJXQPDF_PageSectionEdit& section) {
  const CJXQPDF_VariableText& text = section.GetEdit().GetVariableText();
  const int font = section.GetFontMap()->DefaultFontIndex();
  return text.GetFontAscent(font, text.GetFontSize()) - text.GetFontDescent(font, text.GetFontSize());
}

// What is typed behind it looks like the text before, without its lines and marks.
void AppendBreakLike(Words& words, std::u16string_view end) {
  CJXQPVT_Word look;
  if (!words.empty()) look.props = words.back().props;
  look.props.style_flags = 0;
  pdf::AppendBreak(words, end, look);
}

// For each paragraph, how many words have been read at the end of each line.
std::vector<std::vector<int>> LineEndsOf(CJXQ_Edit& edit) {
  std::vector<std::vector<int>> paragraphs(edit.GetSectionCount());
  CJXQPDF_VariableText_Iterator it = edit.GetVariableText().GetIterator();
  do {
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    if (line) paragraphs[line->line_place.section].push_back(line->line_end.word + 1);
  } while (it.NextLine());
  return paragraphs;
}

// Makes paragraphs end where words would come to another line than they stand on. False if all is well.
bool EndParagraphsAtWrongLines(const std::vector<std::vector<int>>& present, bool all_lines,
                               SectionContent& content) {
  Words words;
  std::vector<CJXQPVT_SecProps> paragraphs;
  size_t paragraph = 0, line = 0;
  int read = 0;
  bool was_mended = false, changed = false;
  for (size_t i = 0; i < content.words.size(); ++i) {
    const bool ends_line = pdf::IsBreakAt(content.words, i, pdf::kLineEnd);
    if (!ends_line && !pdf::IsBreakAt(content.words, i, pdf::kParagraphEnd)) {
      words.push_back(content.words[i]);
      ++read;
      continue;
    }
    words.push_back(content.words[i]);
    words.push_back(content.words[++i]);
    if (!ends_line) {
      paragraphs.push_back(content.paragraphs[paragraph++]);
      line = 0;
      read = 0;
      was_mended = false;
      continue;
    }
    const std::vector<int>* const ends = paragraph < present.size() ? &present[paragraph] : nullptr;
    const bool is_last =
        i + 1 == content.words.size() || pdf::IsBreakAt(content.words, i + 1, pdf::kParagraphEnd);
    const bool differs = ends && (line >= ends->size() || (*ends)[line] != read);
    if (!is_last && (was_mended ? all_lines : differs)) {
      AppendBreakLike(words, pdf::kParagraphEnd);
      paragraphs.push_back(content.paragraphs[paragraph]);
      was_mended = changed = true;
    }
    ++line;
  }
  while (paragraph < content.paragraphs.size()) paragraphs.push_back(content.paragraphs[paragraph++]);
  if (changed) {
    content.words = std::move(words);
    content.paragraphs = std::move(paragraphs);
  }
  return changed;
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
    if (!text || !text->GetFont() || text->CountItems() != 1) return false;
    const CJXQ_PointF at = to_upright.TransformRect(object->GetPaintedBox()).Center();
    return std::abs(at.x - line.rect.right) < reach && std::abs(at.y - line.rect.Center().y) < reach &&
           text->GetFont()->UnicodeFromCharCode(text->GetCharCodes()[0]) == u" ";
  });
}

// ---- Paragraphs of notes ----

// What the text of a note has between two of its lines.
struct LineJoint {
  int breaks = 1;
  bool has_blank = false;
  std::u16string line = {};  // the one before it, as it is read
};

bool HasNoInk(char16_t unit) {
  constexpr char16_t kNoBreakSpace = 0xA0, kSoftHyphen = 0xAD, kIdeographicSpace = 0x3000;
  return unit == u' ' || unit == kNoBreakSpace || unit == kSoftHyphen || unit == kIdeographicSpace ||
         base::InRange(unit, 0x2000, 0x200A) || editors::IsInvisible(unit);
}

// Letters may be drawn in the forms in which they join, and from right to left, where brackets are mirrored.
std::u16string SortedLetters(std::u16string_view text) {
  const CJXQ_WideString spelled = DecomposeThaiSaraAm(text);
  std::u16string letters;
  for (const char16_t unit : std::u16string_view(spelled)) {
    const bool is_form = base::InRange(unit, 0xFB50, 0xFDFF) || base::InRange(unit, 0xFE70, 0xFEFE);
    const std::u16string plain = is_form ? DecomposeUnicodeChar(unit) : std::u16string();
    if (!plain.empty()) {
      letters += plain;
    } else if (!HasNoInk(unit)) {
      letters += static_cast<char16_t>(std::min<char32_t>(unit, MirroredChar(unit)));
    }
  }
  std::ranges::sort(letters);
  return letters;
}

// One for each line; none if the lines show other letters than the text has.
std::vector<LineJoint> FindJoints(const std::vector<std::u16string>& lines, std::u16string_view text) {
  std::vector<LineJoint> joints;
  size_t at = 0;
  for (const std::u16string& line : lines) {
    const std::u16string letters = SortedLetters(line);
    const size_t begin = at;
    for (size_t count = 0; count < letters.size() && at < text.size(); ++at)
      count += SortedLetters(text.substr(at, 1)).size();
    if (SortedLetters(text.substr(begin, at - begin)) != letters) return {};
    LineJoint joint{.breaks = 0, .line = std::u16string(text.substr(begin, at - begin))};
    for (; at < text.size() && HasNoInk(text[at]); ++at) {
      joint.breaks += text[at] == u'\n';
      joint.has_blank |= text[at] == u' ';
    }
    joints.push_back(joint);
  }
  return at == text.size() ? joints : std::vector<LineJoint>();
}

// Several texts may look the same where Hebrew or Arabic meets other words, numbers and brackets: the words
// take the order of the one that the note has.
void ReadAs(std::u16string_view text, Words& words) {
  if (std::ranges::none_of(text, IsRightToLeftChar)) return;
  std::u16string seen;
  for (const CJXQPVT_Word& word : words) seen += word.character;
  std::vector<int> order =
      CJXQPDF_Text_Layout::GetReadingOrder(seen, CJXQPDF_Text_Layout::Paragraph::ByFirstLetter);
  std::vector<int> places(words.size(), -1);
  int next = 0;
  for (size_t at = 0; at < text.size();) {
    size_t length = 0;
    const auto found = std::ranges::find_if(order, [&](int index) {
      const std::u16string letters = SortedLetters({&words[index].character, 1});
      length = std::max<size_t>(letters.size(), 1);
      return letters == SortedLetters(text.substr(at, length)) &&
             (!letters.empty() || words[index].character == text[at]);
    });
    if (found == order.end()) {
      if (!HasNoInk(text[at++])) return;
      continue;
    }
    // Which way a bracket faces depends on the order.
    CJXQPVT_Word& word = words[*found];
    if (MirroredChar(text[at]) != text[at]) {
      word.character = word.code_point = text[at];
      word.props.char_code = pdf::kNoCharCode;
    }
    at += length;
    places[*found] = next++;
    order.erase(found);
  }
  for (const int index : order) places[index] = next++;
  for (size_t i = 0; i < words.size(); ++i) words[i].place.word = places[i];
}

// How the lines of a paragraph stand in their box.
pdf::TextAlignment AlignmentIn(const LineExtent& box, const std::vector<LineExtent>& lines) {
  constexpr float kPadding = 5, kSame = 1.5f;
  const auto all = [&](auto test) { return std::ranges::all_of(lines, test); };
  if (all([&](const LineExtent& line) { return line.start - box.start <= kPadding; }))
    return pdf::TextAlignment::Left;
  if (all([&](const LineExtent& line) {
        return std::abs(line.start - box.start - (box.end - line.end)) <= kSame;
      }))
    return pdf::TextAlignment::Centre;
  const bool is_right = all([&](const LineExtent& line) { return box.end - line.end <= kPadding; });
  return is_right ? pdf::TextAlignment::Right : pdf::TextAlignment::Left;
}

// Long Latin names don't turn a Hebrew paragraph, though they may have most of its letters.
bool ReadsFromRight(const std::vector<std::u16string>& lines, const TextBoxBlock& block,
                    base::FunctionRef<base::LetterCounts()> letters_of_page) {
  std::u32string shown;
  for (const std::u16string& line : lines) shown.append(line.begin(), line.end()) += U' ';
  if (std::ranges::none_of(
          shown, [](char32_t c) { return base::DirectionOf(c) == base::BidiDirection::RightToLeft; }))
    return false;
  base::LetterCounts letters = letters_of_page();
  for (const char32_t c : shown) letters.Add(c);
  // The last line is shorter than the others, and begins where they do.
  const CJXQ_FloatRect &last = block.lines.back().rect, &all = block.rect;
  const bool ends_on_the_left = last.left - all.left > all.right - last.right + last.Height();
  return base::ReadsFromRight(shown, {.is_from_left = letters.AreMostlyFromLeft(),
                                      .is_from_right = letters.AreMostlyFromRight(),
                                      .is_leftward = ends_on_the_left});
}

// ---- The steps of BuildContent ----

// A line of the block as the edit engine will set it.
struct SetLine {
  Words words;
  LineBox box;
  LineExtent extent;
  size_t paragraph;
  int empty_before;  // paragraphs
  float middle = 0;  // below the top of the first line
  pdf::RoomForPicture beside = {};

  // With what the line leaves free for a picture.
  LineExtent Room() const { return {extent.start - beside.left, extent.end + beside.right}; }
};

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

// The paragraphs of a note are aligned in its box, which the plate then fills.
void AlignInBox(const CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines,
                std::vector<CJXQPVT_SecProps>& paragraphs, LineExtent& plate) {
  const float border = AnnotGetBorderWidth(*section.GetAnnot()->GetPDFAnnot());
  const LineExtent box{section.GetRect().left + border, section.GetRect().right - border};
  std::vector<std::vector<LineExtent>> extents(paragraphs.size());
  for (const SetLine& line : lines) extents[line.paragraph].push_back(line.extent);
  for (size_t i = 0; i < extents.size(); ++i) {
    paragraphs[i].alignment = AlignmentIn(box, extents[i]);
    if (paragraphs[i].alignment == pdf::TextAlignment::Left) continue;
    const bool overflows = plate.end > box.end + editors::kRoundedPlaces;
    plate = {std::min(plate.start, box.start), overflows ? plate.end : box.end - editors::kRoundedPlaces};
  }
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

bool StartsLeft(const CJXQPVT_SecProps& paragraph) {
  return paragraph.alignment == pdf::TextAlignment::Left ||
         paragraph.alignment == pdf::TextAlignment::JustifySpaces;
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

// The empty paragraphs of a note share the gap above the line behind them.
void AppendEmptyParagraphs(int count, float gap, float height_of_one, SectionContent& content) {
  const float height = height_of_one * static_cast<float>(count);
  for (int i = 0; i < count; ++i) {
    AppendBreakLike(content.words, pdf::kLineEnd);
    AppendBreakLike(content.words, pdf::kParagraphEnd);
    content.lines.push_back({.spacing = height > 0 ? gap / height - 1 : 0});
  }
}

void FindListKind(const SetLine& line, std::vector<CJXQPVT_SecProps>& paragraphs) {
  CJXQPVT_SecProps& paragraph = paragraphs[line.paragraph];
  if (paragraph.list_kind == 0) paragraph.list_kind = ListKindOf(line.words);
  if (paragraphs[0].list_kind != paragraph.list_kind) paragraphs[0].list_kind = paragraph.list_kind = 0;
}

// Adds the words of the lines, with their indents and distances.
void AppendLines(CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines, const LineExtent& plate,
                 bool finds_lists, SectionContent& content) {
  constexpr float kLeastIndent = 0.1f;
  std::vector<float> spacings;
  for (size_t i = 0; i < lines.size(); ++i) {
    const SetLine& line = lines[i];
    CJXQPVT_SecProps& paragraph = content.paragraphs[line.paragraph];
    CJXQPVT_LineProps props;
    const float indent = line.Room().start - plate.start;
    if (StartsLeft(paragraph) && indent > kLeastIndent) props.indent = indent;
    const float gap = i > 0 ? lines[i - 1].box.Bottom() - line.box.top : 0;
    if (line.box.Height() > 0) props.spacing = gap / line.box.Height();
    if (line.empty_before > 0) {
      AppendEmptyParagraphs(line.empty_before, gap, HeightOfEmptyLine(section), content);
      props.spacing = 0;
    }
    editors::ApplyLineAlignment(paragraph.alignment, line.Room(), plate, props);
    content.lines.push_back(props);
    spacings.push_back(props.spacing);
    if (finds_lists) FindListKind(line, content.paragraphs);

    content.words.insert(content.words.end(), line.words.begin(), line.words.end());
    AppendBreakLike(content.words, pdf::kLineEnd);
    const bool ends = i + 1 == lines.size() || lines[i + 1].paragraph != line.paragraph;
    if (!ends) continue;
    if (i + 1 < lines.size()) AppendBreakLike(content.words, pdf::kParagraphEnd);
    paragraph.line_spacing = CommonSpacing(spacings, line.paragraph == 0);
    spacings.clear();
  }
}

// Paragraphs of one line don't tell how close their lines would stand. Those of the whole text do, unless
// they stand for themselves.
void SetInnerSpacing(const std::vector<SetLine>& lines, const CJXQPDF_Page& page,
                     const CJXQ_Matrix& to_upright, SectionContent& content) {
  constexpr float kUsual = 1.2f, kWidest = 1.6f;  // from line to line, in font sizes
  constexpr float kNone = std::numeric_limits<float>::max();
  const auto size_of = [&](size_t i) {
    return std::ranges::max_element(lines[i].words, {}, &CJXQPVT_Word::font_size)->font_size;
  };
  const auto height_of = [&](size_t i) {  // in font sizes
    return size_of(i) > 0 ? lines[i].box.Height() / size_of(i) : 1;
  };
  // The boxes of some fonts are much higher than their lines.
  const auto usual_spacing_of = [&](size_t i) {
    const float height = height_of(i);
    const bool is_high = height > kUsual;
    const float distance = editors::UsualDistanceOnPage(
        page, to_upright, size_of(i), is_high ? editors::Telling::AllLines : editors::Telling::RunningText);
    if (!is_high) return (distance > 0 ? distance : kUsual) / height - 1;
    return distance > 0 ? std::min(distance / height - 1, 0.0f) : 0;
  };
  float closest = kNone, within = kNone;
  for (size_t i = 1; i < lines.size(); ++i) {
    const float spacing = content.lines[i].spacing;
    const float distance = (1 + spacing) * height_of(i);
    const bool is_double_spaced = distance > kWidest && distance <= editors::kDoubleSpaced &&
                                  !editors::HasCloserLines(page, to_upright, size_of(i), distance);
    if (distance <= kWidest || is_double_spaced) closest = std::min(closest, spacing);
    if (lines[i].paragraph == lines[i - 1].paragraph) within = std::min(within, spacing);
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    const size_t paragraph = lines[i].paragraph;
    const bool is_single = (i == 0 || lines[i - 1].paragraph != paragraph) &&
                           (i + 1 == lines.size() || lines[i + 1].paragraph != paragraph);
    if (!is_single) continue;
    content.paragraphs[paragraph].inner_spacing = closest < kNone  ? closest
                                                  : within < kNone ? within
                                                                   : usual_spacing_of(i);
  }
}

bool ComesFromEditor(const TextBoxBlock& block) {
  if (block.lines.empty() || block.lines[0].objects.empty()) return true;
  const CJXQPDF_TextObject* const text = block.lines[0].objects[0]->object;
  return !text || !text->GetFont() || text->GetFont()->HasFamilyMarker();
}

// What the words stand for leaves the page, the highlights below them first.
struct ReplacedObjects {
  std::vector<CJXQPDF_PageObject*> highlights, others;

  void AddLine(const std::vector<CJXQPDF_PageObject*>& texts, const std::vector<MergePathRect>& decorations) {
    others.insert(others.end(), texts.begin(), texts.end());
    for (const MergePathRect& decoration : decorations) {
      if (!decoration.path) continue;
      (decoration.kind == pdf::Decoration::Highlight ? highlights : others).push_back(decoration.path);
    }
  }
};

}  // namespace

base::LetterCounts Converter::LettersOn(const CJXQPDF_Page& page) {
  if (counted_page_ == page.GetDict()) return page_letters_;
  counted_page_ = page.GetDict();
  page_letters_ = {};
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont()) continue;
    for (const uint32_t code : text->GetCharCodes()) {
      if (const CJXQ_WideString letter = text->GetFont()->UnicodeFromCharCode(code); !letter.empty())
        page_letters_.Add(letter[0]);
    }
  }
  return page_letters_;
}

bool Converter::BuildContent(TextBoxBlock& block, Section& section, TextSource source,
                             SectionContent& content, std::u16string_view note_text) {
  CJXQPDF_Page* const page = section.GetPDFPage();
  if (!page) return false;
  const bool is_note = source == TextSource::FreeText;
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
  std::vector<LineJoint> joints = is_note ? FindJoints(shown, note_text) : std::vector<LineJoint>();
  joints.resize(block.lines.size());
  std::erase(shown, std::u16string());
  CJXQPDF_Text_Layout::Paragraph direction = CJXQPDF_Text_Layout::DirectionOf(shown, /*turns_brackets=*/true);
  if (direction == CJXQPDF_Text_Layout::Paragraph::ByFirstLetter && !is_note &&
      ReadsFromRight(shown, block, [&] { return LettersOn(*page); }))
    direction = CJXQPDF_Text_Layout::Paragraph::RightToLeft;

  if (!is_note && !section.IsVertical() && direction != CJXQPDF_Text_Layout::Paragraph::RightToLeft) {
    for (Line& line : assembled) RemoveBlanksBeforeLabel(line.words);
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
      have_leaders.push_back(MarkLeader(line.words));
    }
    gaps = editors::FindWideGaps(words, [&] { return FindTextsAround(block, *page, to_upright); });
    // The entries of a table of contents end at their page numbers, and may begin at several places: as if
    // they were set to the right.
    int entries = 0;
    for (size_t i = 0; i < assembled.size(); ++i) entries += have_leaders[i] || !gaps[i].empty();
    if (direction != CJXQPDF_Text_Layout::Paragraph::RightToLeft && 2 * entries > std::ssize(assembled))
      block.SetAlignment(pdf::BlockAlignment::Left);
    are_lone = editors::FindLoneLines(block, *page, to_upright);
  }
  const TextBoxBlock whole = pictures.empty() ? TextBoxBlock() : editors::WithoutPictures(block, pictures);
  const TextBoxBlock& full = pictures.empty() ? block : whole;
  // Korean lines may end anywhere. Where some end with a written blank, the others end within a word.
  std::vector<bool> have_blanks(assembled.size());
  for (size_t i = 0; i < assembled.size() && !is_note; ++i) {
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
  bool ended = true, has_leader = false, are_rows = true;  // with a text before a column
  bool ends_with_column = false;
  for (size_t i = 0; i < block.lines.size(); ++i) {
    Words& words = assembled[i].words;
    if (words.empty()) continue;
    const bool leads = !gaps[i].empty() || (!is_note && MarkLeader(words));
    if (leads && gaps[i].empty()) {
      if (CJXQPVT_Word* const gap = FindGapBeforeLeader(words)) gaps[i].push_back({gap});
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
    if (std::exchange(ended, ends)) {
      if (is_note && !lines.empty()) empty_before = std::max(joints[i - 1].breaks - 1, 0);
      content.paragraphs.resize(content.paragraphs.size() + static_cast<size_t>(empty_before));
      content.paragraphs.push_back({.alignment = static_cast<pdf::TextAlignment>(block.lines[i].alignment)});
    }
    if (!ended && i + 1 < block.lines.size()) {
      if (EndsWithHangul(std::span(words).first(words.size() - EndsWithBlank(words))))
        ++(have_blanks[i] ? ends_between_words : ends_within_words);
      if (!is_note) editors::RemoveBlankBehindHyphen(words, assembled[i + 1].words);
      const Words& next = assembled[i + 1].words;
      const bool parts_scripts =
          !next.empty() && editors::IsIdeographBeforeLatin(words.back().character, next[0].character);
      if (is_note ? joints[i].has_blank : !parts_words || have_blanks[i] || !EndsWithHangul(words))
        JoinToNextLine(words, direction, parts_latin && parts_scripts);
      if (!is_note) hyphens_.Mark(*page, words, assembled[i + 1].words);
    }
    const LineBox box = MeasureLine(section, words);
    const LineExtent extent = FixPlaces(section.GetEdit().GetVariableText(), box, direction, words);
    for (const editors::WideGap& gap : gaps[i]) {
      const float end = &gap == &gaps[i].back() ? extent.end : gap.behind.end;
      gap.blank->props.page_line_width = (gap.is_before_column ? gap.behind.start : end) - extent.start;
      if (gap.is_before_column) gap.blank->props.style_flags |= pdf::word_style::kBeforeColumn;
    }
    editors::MirrorRtlRuns(words, direction);
    if (is_note) ReadAs(joints[i].line, words);
    const float middle = block.lines[0].rect.top - block.lines[i].rect.Center().y;
    lines.push_back({std::move(words), box, extent, content.paragraphs.size() - 1, empty_before, middle});
  }
  if (lines.empty()) return false;
  if (lines.size() == content.paragraphs.size()) {
    std::vector<Words*> rows;
    for (SetLine& line : lines) rows.push_back(&line.words);
    editors::MarkTextBehindNumbers(rows);
  }

  // ---- Where do they stand? ----
  LineExtent plate = ExtentOf(lines);
  FitBesidePictures(plate, lines, pictures);
  if (is_note && section.HasBoxOfItsOwn() && section.GetAnnot())
    AlignInBox(section, lines, content.paragraphs, plate);
  const bool starts_left = std::ranges::all_of(content.paragraphs, StartsLeft);
  const bool stand_alone =
      lines.size() == content.paragraphs.size() && (lines.size() == 1 || !section.IsVertical());
  const bool has_free_lines = !is_note && starts_left && !has_leader && (stand_alone || are_rows);
  if (has_free_lines) plate.end = std::max(plate.end, EndOfFreeLines(section));
  plate.end += editors::kRoundedPlaces;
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
    if (std::ranges::all_of(content.paragraphs, runs_left ? StartsRight : StartsLeft)) {
      editors::KeepJustified(OnPage(lines, runs_left), runs_left ? -plate.start : plate.end, was_justified,
                             runs_left, content.paragraphs);
    }
  }
  // A single line may end between words by chance. Justified ones would need wide blanks to do so always.
  const bool is_justified = content.paragraphs[0].on_page.blank_width > 0;
  const int fewest = is_justified ? 4 : 2;
  for (CJXQPVT_SecProps& paragraph : content.paragraphs)
    paragraph.keeps_korean_words = !is_note && ends_within_words == 0 && ends_between_words >= fewest;

  constexpr int kListsAreMarked = 1;
  AppendLines(section, lines, plate, block.flags == kListsAreMarked && !is_note, content);
  if (!is_note) SetInnerSpacing(lines, *page, to_upright, content);
  if (!is_note && !section.IsVertical() && block.lines.size() == 1 && lines[0].box.Height() > 0) {
    const LineBox& box = lines[0].box;
    const std::optional<float> distance =
        editors::FindEvenDistance(block.lines[0], box.top - box.ascent, *page, to_upright);
    if (distance) content.paragraphs[0].spacing_below = *distance / box.Height() - 1;
  }
  if (has_entries && content.paragraphs.size() > 1)
    content.paragraphs[0].line_spacing = content.paragraphs[1].line_spacing;

  section.SetPlateRect({plate.start, plate.end, lines.back().box.Bottom(), lines[0].box.top},
                       /*refresh=*/false);
  for (pdf::RoomForPicture& picture : pictures) {
    picture.top += lines[0].box.top - block.lines[0].rect.top;
    picture.bottom += lines[0].box.top - block.lines[0].rect.top;
  }
  section.GetEdit().GetVariableText().SetRoomForPictures(std::move(pictures));
  if (!is_note && starts_left)
    section.SetRunsOn(has_free_lines ? Section::RunsOn::Lines : Section::RunsOn::Words);
  if (!is_note && !starts_left) {
    const bool is_one_to_the_right =
        lines.size() == 1 && content.paragraphs[0].alignment == pdf::TextAlignment::Right;
    section.SetRunsOn(is_one_to_the_right ? Section::RunsOn::LinesToTheLeft : Section::RunsOn::LinesInCell);
  }
  section.AddReplacedObjects(replaced.highlights);
  section.AddReplacedObjects(replaced.others);
  return true;
}

// ---- Sections from blocks ----

std::unique_ptr<CJXQPDF_PageSectionEdit> Converter::CreateSectionEdit(CPDFSDK_ViewPage& page,
                                                                      const CJXQ_FloatRect& rect) {
  auto section = std::make_unique<Section>(page, rect);
  if (!section->Init(page.GetSDKDocument().GetTextStyleFor().font_size, fonts_)) return nullptr;
  section->GetEdit().GetVariableText().SetKeepsLineHeights(true);
  return section;
}

std::unique_ptr<CJXQPDF_PageSectionEdit> Converter::CreateSectionEditForBlock(CPDFSDK_ViewPage& page,
                                                                              TextBoxBlock& block,
                                                                              const CJXQ_FloatRect& rect,
                                                                              bool consume) {
  auto section = CreateSectionEdit(page, rect);
  return section && FillSection(*section, block, consume) ? std::move(section) : nullptr;
}

bool Converter::FillSection(Section& section, TextBoxBlock& block, bool consume) {
  const bool has_text = !block.lines.empty() && !block.lines[0].objects.empty();
  section.SetAngle(has_text ? block.lines[0].objects[0]->angle : 0);
  section.SetVertical(has_text && block.lines[0].objects[0]->vertical);

  SectionContent content;
  bool filled = BuildSectionContent(block, section, content) &&
                section.SetRichText(content.words, content.paragraphs, content.lines, content.direction);
  constexpr int kMaxAttempts = 6;
  for (int i = 1; filled && i <= kMaxAttempts; ++i) {
    const bool all_lines = i == kMaxAttempts;
    if (!EndParagraphsAtWrongLines(LineEndsOf(section.GetEdit()), all_lines, content)) break;
    filled = section.SetRichText(content.words, content.paragraphs, content.lines, content.direction);
  }
  if (!filled) {
    section.ReleaseReplacedObjects();
    return false;
  }
  section.GetEdit().GetVariableText().MarkLinesOfPage();
  glyphs_.SetOpened(section.GetWords(/*selected_only=*/false), section.GetAngle());
  section.SetPageGlyphs(std::exchange(glyphs_, {}));
  if (consume) {
    block = {};
  } else {
    section.OpenFrom(block);
  }
  return true;
}
