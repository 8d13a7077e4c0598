/*
 * Compares the lines drawn for a note with the text that the note has, to learn where lines break,
 * in which order right-to-left words are read, and how paragraphs are aligned. Both sides are
 * brought to one form first: letters without blanks, joined forms taken apart, mirrored brackets
 * made equal, all sorted, so that the order of drawing doesn't count. FindJoints cuts the text
 * into a piece for each line, and ReadAs takes such a piece to order that line's words. AlignInBox
 * works on extents alone, once the lines are set.
 */
#include "editors/section/from_page/note_lines.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "editors/section/room_below/box_relations.h"
#include "editors/section/typing_properties.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/sdk/sdk_annotation.h"

namespace editors {
namespace {

bool HasNoInk(char16_t unit) {
  constexpr char16_t kNoBreakSpace = 0xA0, kSoftHyphen = 0xAD, kIdeographicSpace = 0x3000;
  return unit == u' ' || unit == kNoBreakSpace || unit == kSoftHyphen || unit == kIdeographicSpace ||
         base::InRange(unit, 0x2000, 0x200A) || IsInvisible(unit);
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
      // The smaller code stands for a bracket and its mirror: "(" and ")" both become "(".
      letters += static_cast<char16_t>(std::min<char32_t>(unit, MirroredChar(unit)));
    }
  }
  std::ranges::sort(letters);
  return letters;
}

// How the lines of a paragraph stand in their box.
pdf::TextAlignment AlignmentIn(const LineExtent& box, const std::vector<LineExtent>& lines) {
  constexpr float kPadding = 5, kSame = 1.5f;
  const auto all = [&](auto test) { return std::ranges::all_of(lines, test); };
  // Left is tried first: in a box from 0 to 100, a line from 3 to 98 counts as left, though it is
  // centred as well. A paragraph without lines passes this test, too.
  if (all([&](const LineExtent& line) { return line.start - box.start <= kPadding; }))
    return pdf::TextAlignment::Left;
  if (all([&](const LineExtent& line) {
        return std::abs(line.start - box.start - (box.end - line.end)) <= kSame;
      }))
    return pdf::TextAlignment::Centre;
  const bool is_right = all([&](const LineExtent& line) { return box.end - line.end <= kPadding; });
  return is_right ? pdf::TextAlignment::Right : pdf::TextAlignment::Left;
}

}  // namespace

std::vector<LineJoint> FindJoints(const std::vector<std::u16string>& lines, std::u16string_view text) {
  std::vector<LineJoint> joints;
  size_t at = 0;
  for (const std::u16string& line : lines) {
    const std::u16string letters = SortedLetters(line);
    const size_t begin = at;
    // Takes as much text as gives the number of letters that the line shows. For "ab c" that is
    // three letters, so four units of "ab cd" are taken.
    for (size_t count = 0; count < letters.size() && at < text.size(); ++at)
      count += SortedLetters(text.substr(at, 1)).size();
    // With no joints at all, BlockReader fills in default ones, whose single break makes each line
    // a paragraph.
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

void ReadAs(std::u16string_view text, std::vector<CJXQPVT_Word>& words) {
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
    // A blank that no word shows is passed over. At any other letter the words keep their places,
    // since these are written at the very end.
    if (found == order.end()) {
      if (!HasNoInk(text[at++])) return;
      continue;
    }
    // Which way a bracket faces depends on the order.
    CJXQPVT_Word& word = words[*found];
    // The old code would draw the bracket that faces the other way, so it goes, too.
    if (MirroredChar(text[at]) != text[at]) {
      word.character = word.code_point = text[at];
      word.props.char_code = pdf::kNoCharCode;
    }
    at += length;
    places[*found] = next++;
    order.erase(found);
  }
  // Words that the text doesn't have come last, so that no place stays -1.
  for (const int index : order) places[index] = next++;
  for (size_t i = 0; i < words.size(); ++i) words[i].place.word = places[i];
}

void AlignInBox(CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines,
                std::vector<CJXQPVT_SecProps>& paragraphs, LineExtent& plate) {
  constexpr float kDeepestIndent = 0.33f;  // of the width
  const bool has_box = section.HasBoxOfItsOwn();
  const float border = AnnotGetBorderWidth(*section.GetAnnot()->GetPDFAnnot());
  const LineExtent box =
      has_box ? LineExtent{section.GetRect().left + border, section.GetRect().right - border} : plate;
  // In a plate from 0 to 300, a paragraph with a line that begins before 99 keeps its alignment.
  const float indent = has_box ? 0 : kDeepestIndent * (plate.end - plate.start);
  std::vector<std::vector<LineExtent>> extents(paragraphs.size());
  for (const SetLine& line : lines) extents[line.paragraph].push_back(line.extent);
  for (size_t i = 0; i < extents.size(); ++i) {
    const auto is_indented = [&](const LineExtent& line) { return line.start - box.start < indent; };
    if (std::ranges::any_of(extents[i], is_indented)) continue;
    paragraphs[i].alignment = AlignmentIn(box, extents[i]);
    if (paragraphs[i].alignment == pdf::TextAlignment::Left) continue;
    // The caller adds kRoundedPlaces to the end of the plate afterwards. Taken off here, it brings
    // the plate just to the edge of the box; text that runs over keeps its own end.
    const bool overflows = plate.end > box.end + kRoundedPlaces;
    plate = {std::min(plate.start, box.start), overflows ? plate.end : box.end - kRoundedPlaces};
  }
}

}  // namespace editors
