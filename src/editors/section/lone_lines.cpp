#include "editors/section/lone_lines.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "base/text/unicode_classes.h"
#include "editors/section/moving.h"
#include "editors/section/page_content.h"
#include "editors/section/word_order.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_edges.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/paragraph_split.h"

namespace editors {
namespace {

using pdf::BlockAlignment;

// How far a line may reach: to the texts, pictures and upright rules beside it, else to the margins.
struct FreeRow {
  void StopAt(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& line) {
    constexpr float kTouching = 1;
    const float shared = line.Height() / 4;
    if (rect.bottom > line.top - shared || rect.top < line.bottom + shared) return;
    if (rect.right < line.left + kTouching) begin = std::max(begin.value_or(rect.right), rect.right);
    if (rect.left > line.right - kTouching) end = std::min(end.value_or(rect.left), rect.left);
  }

  std::optional<float> begin, end;
};

// Text with a background may have one behind each line, which ends with it. A single path may draw them all.
bool EndsGroundOf(const CJXQ_FloatRect& line, const CJXQ_FloatRect& edge) {
  constexpr float kReach = 1, kHighest = 1.5f;  // the latter in heights of the line
  return edge.Height() < kHighest * line.Height() &&
         (std::abs(edge.Center().x - line.left) < kReach || std::abs(edge.Center().x - line.right) < kReach);
}

bool IsGroundOf(const CJXQ_FloatRect& line, const CJXQ_FloatRect& path) {
  constexpr float kReach = 1;
  return std::abs(path.left - line.left) < kReach && std::abs(path.right - line.right) < kReach;
}

FreeRow FindFreeRow(const CJXQ_FloatRect& line, std::span<const PlacedObject> content,
                    const CJXQ_Matrix& to_upright) {
  FreeRow row;
  for (const PlacedObject& placed : content) {
    const CJXQPDF_PathObject* const path = placed.object->AsPath();
    if (placed.object->IsText()) {
      if (HaveInk({placed.object})) row.StopAt(placed.GetBoxIn(to_upright), line);
    } else if (placed.object->IsImage()) {
      row.StopAt(placed.GetBoxIn(to_upright), line);
    } else if (path && !IsGroundOf(line, placed.GetBoxIn(to_upright))) {
      for (const CJXQ_FloatRect& edge : pdf::EdgesOf(*path, placed.forms.ToPage() * to_upright)) {
        if (edge.Width() < edge.Height() && !(path->IsFilled() && EndsGroundOf(line, edge)))
          row.StopAt(edge, line);
      }
    }
  }
  return row;
}

std::vector<CJXQ_FloatRect> FindTexts(std::span<const PlacedObject> content, const CJXQ_Matrix& to_upright) {
  std::vector<CJXQ_FloatRect> texts;
  for (const PlacedObject& placed : content) {
    if (placed.object->IsText()) texts.push_back(placed.GetBoxIn(to_upright));
  }
  return texts;
}

struct PlacedText {
  CJXQ_FloatRect rect;
  float baseline, font_size;
};

PlacedText PlaceOf(const CJXQPDF_TextObject& text, const CJXQ_Matrix& to_upright) {
  const CJXQ_Matrix matrix = text.GetTextMatrix() * to_upright;
  return {.rect = to_upright.TransformRect(text.GetPaintedBox()),
          .baseline = matrix.f,
          .font_size = std::abs(matrix.d * text.GetFontSize())};
}

bool HasFields(const CJXQPDF_Page& page) {
  const CJXQPDF_Array* const annotations = page.GetDict() ? page.GetDict()->GetArrayFor("Annots") : nullptr;
  for (size_t i = 0; annotations && i < annotations->size(); ++i) {
    const CJXQPDF_Dictionary* const annotation = annotations->GetDictAt(i);
    if (annotation && annotation->GetStringFor("Subtype") == "Widget") return true;
  }
  return false;
}

constexpr float kLeastWidth = 16;  // of running text, in font sizes; names and dates are shorter

// Three or more lines, of which all but the last are nearly full.
bool IsRunningText(std::span<const TextBoxLine> lines) {
  constexpr size_t kLeastLines = 3;
  constexpr float kNearlyFull = 0.7f;
  if (lines.size() < kLeastLines) return false;
  float width = 0;
  for (const TextBoxLine& line : lines) width = std::max(width, line.rect.Width());
  return width > kLeastWidth * lines[0].average_font_size &&
         std::ranges::all_of(lines.first(lines.size() - 1), [&](const TextBoxLine& line) {
           return line.rect.Width() > kNearlyFull * width;
         });
}

// Text in a narrow column, where long words leave some lines short: none has room for the first word of the
// next one, and most go on with a small letter, as names and dates don't.
bool FillsNarrowColumn(std::span<const TextBoxLine> lines) {
  constexpr size_t kLeastLines = 5;
  constexpr long kFewEntries = 3;  // one of so many lines
  if (lines.size() < kLeastLines) return false;
  float width = 0;
  for (const TextBoxLine& line : lines) width = std::max(width, line.rect.Width());
  for (size_t i = 0; i + 1 < lines.size(); ++i)
    if (lines[i].rect.Width() + pdf::FindFirstWord(lines[i + 1]).WidthWithBlank() < width) return false;
  return kFewEntries * std::ranges::count_if(lines.subspan(1), pdf::StartsLikeEntry) < std::ssize(lines);
}

// Addresses and the like, whose lines may be as long: each holds a number.
bool AreContacts(std::span<const TextBoxLine> lines) {
  const auto has_digit = [](const pdf::LineWord& word) {
    return std::ranges::any_of(
        word.text, [](char16_t unit) { return base::MajorClassOf(unit) == base::MajorClass::Number; });
  };
  return std::ranges::all_of(lines, [&](const TextBoxLine& line) {
    return pdf::StartsLikeEntry(line) && std::ranges::any_of(pdf::WordsOf(line), has_digit);
  });
}

// A paragraph of two full lines, of which the first is indented, ends as lines do that are set to the right.
// It may end as centred lines do, too, but not with a first line that is hardly shorter.
bool IsIndentedParagraph(std::span<const TextBoxLine> lines, bool are_centred) {
  constexpr float kMostIndent = 4, kLeastIndent = 0.5f;  // in font sizes
  const float size = lines[0].average_font_size, indent = lines[0].rect.left - lines[1].rect.left;
  return lines.size() == 2 && indent > (are_centred ? kLeastIndent * size : 0) &&
         indent < kMostIndent * size && lines[0].rect.Width() > kLeastWidth * size;
}

// The blank at the end of a full line hangs over, though some programs centre it with the line.
CJXQ_FloatRect BoxWithoutBlanks(const TextBoxLine& line) {
  CJXQ_FloatRect box;
  for (const pdf::LineWord& word : pdf::WordsOf(line)) box.UnionNonEmpty(word.box);
  return box.IsEmpty() ? line.rect : box;
}

// Whether lines near the block have the same middle, but begin elsewhere.
bool StandsAmongCentredLines(const CJXQ_FloatRect& block, float font_size,
                             std::vector<CJXQ_FloatRect> texts) {
  constexpr float kNear = 10, kSame = 1.5f;  // the first in font sizes
  constexpr int kFewest = 2;
  std::ranges::sort(texts, std::greater(), &CJXQ_FloatRect::top);
  std::vector<CJXQ_FloatRect> lines;  // which may consist of many texts
  for (const CJXQ_FloatRect& text : texts) {
    if (!lines.empty() && lines.back().VerticalOverlapAtLeast(text, 0.5f)) {
      lines.back().Union(text);
    } else {
      lines.push_back(text);
    }
  }
  const auto is_centred_there = [&](const CJXQ_FloatRect& line) {
    const float distance = std::max(line.bottom - block.top, block.bottom - line.top);
    return distance > -kSame && distance < kNear * font_size &&
           std::abs(line.Center().x - block.Center().x) < kSame && std::abs(line.left - block.left) > kSame;
  };
  return std::ranges::count_if(lines, is_centred_there) >= kFewest;
}

// Where the texts end that begin where the block does, above and below it. Text may consist of many objects.
float EndOfColumn(const CJXQ_FloatRect& block, std::vector<CJXQ_FloatRect> texts) {
  constexpr float kSameBegin = 1.5f;
  std::erase_if(texts, [](const CJXQ_FloatRect& text) { return std::isnan(text.left); });
  std::ranges::sort(texts, {}, &CJXQ_FloatRect::left);
  float end = block.right;
  for (const CJXQ_FloatRect& text : texts) {
    if (std::abs(text.left - block.left) > kSameBegin) continue;
    float right = text.right;
    for (auto next = std::ranges::upper_bound(texts, text.left, {}, &CJXQ_FloatRect::left);
         next != texts.end() && next->left < right + text.Height(); ++next) {
      if (next->right > right && next->VerticalOverlapAtLeast(text, 0.5f)) right = next->right;
    }
    end = std::max(end, right);
  }
  return end;
}

// The rows of a table may be single texts, too, but of numbers and blanks.
bool IsRunningText(const CJXQPDF_TextObject& text, const PlacedText& placed) {
  const CJXQ_WideString shown = text.GetUnicodeText();
  const std::u16string_view letters = shown;
  const auto is_letter = [](char16_t unit) { return base::MajorClassOf(unit) == base::MajorClass::Letter; };
  return placed.rect.Width() > kLeastWidth * placed.font_size &&
         2 * std::ranges::count_if(letters, is_letter) > std::ssize(letters);
}

// How far apart the lines of one size stand on a page, in font sizes.
std::vector<float> FindDistances(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size,
                                 Telling telling, float widest) {
  constexpr float kSameSize = 0.02f, kLeast = 1;
  struct Line : PlacedText {
    bool tells;
  };
  std::vector<Line> texts;
  for (const PlacedObject& object : ContentOf(page)) {
    const CJXQPDF_TextObject* const text = object.object->AsText();
    if (!text || !HaveInk({object.object})) continue;
    const PlacedText placed = PlaceOf(*text, object.forms.ToPage() * to_upright);
    if (std::abs(placed.font_size - font_size) <= kSameSize * font_size)
      texts.push_back({placed, telling == Telling::AllLines || IsRunningText(*text, placed)});
  }
  std::ranges::sort(texts, std::greater(), &Line::baseline);
  std::vector<float> distances;
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    if (!text->tells) continue;
    for (auto next = text + 1; next != texts.end(); ++next) {
      const float distance = (text->baseline - next->baseline) / font_size;
      if (distance > widest) break;
      if (distance < kLeast || next->rect.left > text->rect.right || next->rect.right < text->rect.left)
        continue;
      distances.push_back(distance);
      break;
    }
  }
  return distances;
}

// The lines above and below one, from top to bottom, and what stands beside it.
struct LinesAround {
  struct Row {
    float baseline;
    bool is_alike;  // begins or ends at the same place, in the same font
  };
  // Lines that stand evenly.
  struct Run {
    bool Holds(float y) const { return y < rows.front().baseline && y > rows.back().baseline; }

    std::span<const Row> rows;
    float distance;
    bool has_pair;  // the next line is of the same kind
  };

  static float DistanceBelow(std::vector<Row>::const_iterator row) {
    return row->baseline - std::next(row)->baseline;
  }
  static bool IsAsFar(std::vector<Row>::const_iterator row, float distance, float font_size) {
    constexpr float kSameDistance = 0.04f;  // in font sizes
    return std::abs(DistanceBelow(row) - distance) < kSameDistance * font_size;
  }

  // Returns the lines that stand as far apart as a line and its next one, above or below it.
  Run FindEvenRun(std::vector<Row>::const_iterator own, bool is_above, float font_size) const {
    const auto next = is_above ? std::prev(own) : std::next(own);
    const float distance = std::abs(own->baseline - next->baseline);
    auto first = own, last = own;
    while (first != rows.begin() && IsAsFar(std::prev(first), distance, font_size)) --first;
    while (std::next(last) != rows.end() && IsAsFar(last, distance, font_size)) ++last;
    return {{first, std::next(last)}, distance, next->is_alike};
  }
  // Whether several lines of the kind stand so far above another one, and no more stand closer, as those of
  // paragraphs do.
  bool HasAlikePairs(float distance, float font_size) const {
    constexpr int kFewest = 2;
    int as_far = 0, closer = 0;
    for (auto row = rows.begin(); std::next(row) != rows.end(); ++row) {
      if (!row->is_alike || !std::next(row)->is_alike) continue;
      const bool is_as_far = IsAsFar(row, distance, font_size);
      as_far += is_as_far;
      closer += !is_as_far && DistanceBelow(row) < distance;
    }
    return as_far >= std::max(kFewest, closer);
  }

  std::vector<Row> rows;     // at least the line itself
  std::vector<float> rules;  // the heights of level ones, and of pictures and forms
  struct TextBeside {
    const CJXQPDF_TextObject* text;
    CJXQ_FloatRect rect;
  };
  std::vector<TextBeside> beside;
};

LinesAround FindLinesAround(const TextBoxLine& line, float baseline, const CJXQPDF_Page& page,
                            const CJXQ_Matrix& to_upright) {
  constexpr float kSameBegin = 1.5f;
  constexpr float kSameSize = 0.05f, kSameRow = 0.5f;  // in font sizes
  const float size = line.average_font_size;
  LinesAround around = {.rows = {{baseline, true}}, .rules = {}, .beside = {}};
  for (const PlacedObject& placed : ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    const CJXQ_Matrix to_line = placed.forms.ToPage() * to_upright;
    if (placed.object->IsPath()) {
      for (const CJXQ_FloatRect& edge : pdf::EdgesOf(*placed.object->AsPath(), to_line))
        if (edge.Width() > edge.Height()) around.rules.push_back(edge.top);
    } else if (!text) {  // boxes to fill in may be forms of their own
      around.rules.push_back(placed.GetBoxIn(to_upright).top);
    }
    if (!text || !HaveInk({placed.object})) continue;
    const auto [rect, text_baseline, text_size] = PlaceOf(*text, to_line);
    if (rect.right <= line.rect.left || rect.left >= line.rect.right) {
      if (std::abs(text_baseline - baseline) < kSameRow * size) around.beside.push_back({text, rect});
      continue;
    }
    const bool begins_there = std::abs(rect.left - line.rect.left) < kSameBegin ||
                              std::abs(rect.right - line.rect.right) < kSameBegin;  // to the left
    const bool is_alike =
        begins_there && line.fonts.contains(text->GetFont()) && std::abs(text_size - size) < kSameSize * size;
    const auto row = std::ranges::find_if(around.rows, [&](const LinesAround::Row& other) {
      return std::abs(other.baseline - text_baseline) < 1;
    });
    if (row == around.rows.end()) {
      around.rows.push_back({text_baseline, is_alike});
    } else {
      row->is_alike |= is_alike;
    }
  }
  std::ranges::sort(around.rows, std::greater(), &LinesAround::Row::baseline);
  return around;
}

// Two addresses may stand beside each other, or a list and its translation. Tables have more columns, or
// numbers.
bool AreOneColumnOfWords(std::span<const LinesAround::TextBeside> texts, float font_size) {
  constexpr float kWidestBlank = 2;  // in font sizes
  std::vector<CJXQ_FloatRect> rects;
  std::ptrdiff_t letters = 0, others = 0;
  for (const auto& [text, rect] : texts) {
    rects.push_back(rect);
    const CJXQ_WideString shown = text->GetUnicodeText();
    for (const char16_t unit : std::u16string_view(shown))
      ++(base::MajorClassOf(unit) == base::MajorClass::Letter ? letters : others);
  }
  std::ranges::sort(rects, {}, &CJXQ_FloatRect::left);
  const auto are_apart = [&](const CJXQ_FloatRect& text, const CJXQ_FloatRect& next) {
    return next.left > text.right + kWidestBlank * font_size;
  };
  return letters > others && std::ranges::adjacent_find(rects, are_apart) == rects.end();
}

// Lists of names or labels. Longer ones may have headings between them, and be double spaced. Shorter ones
// are known by lines of one kind that are as far apart, there or elsewhere in the column, but for those with
// an empty line between them.
bool IsList(const LinesAround::Run& run, const LinesAround& around, float font_size) {
  constexpr size_t kLongList = 4;
  constexpr int kLeastAlike = 3;
  constexpr float kWithEmptyLine = 2;  // in font sizes
  if (run.rows.size() >= kLongList && run.distance < kDoubleSpaced * font_size &&
      std::ranges::count_if(run.rows, &LinesAround::Row::is_alike) >= kLeastAlike)
    return true;
  return run.has_pair && run.distance < kWithEmptyLine * font_size &&
         around.HasAlikePairs(run.distance, font_size);
}

}  // namespace

Margins MarginsOf(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> others,
                  const CJXQ_FloatRect& page) {
  constexpr float kWidest = 0.125f;  // of the page
  float left = std::min(text.left, page.left + kWidest * page.Width()), right = page.left;
  for (const CJXQ_FloatRect& other : others) {
    left = std::min(left, other.left);
    right = std::max(right, other.right);
  }
  return {left, std::max(right, page.right - std::max(left - page.left, 0.0f))};
}

void AlignByPage(TextBoxBlock& block, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright) {
  constexpr float kSame = 1.5f, kSameBegin = 0.5f;
  const std::vector<TextBoxLine>& lines = block.lines;
  if (lines.size() < 2) return;
  size_t begin_alike = 0;
  float middles_apart = 0, ends_apart = 0;  // at most, from one line to the next
  for (size_t i = 1; i < lines.size(); ++i) {
    const CJXQ_FloatRect &line = lines[i - 1].rect, &next = lines[i].rect;
    const CJXQ_FloatRect text = BoxWithoutBlanks(lines[i - 1]), next_text = BoxWithoutBlanks(lines[i]);
    begin_alike += std::abs(line.left - next.left) < kSameBegin;
    middles_apart = std::max(middles_apart, std::min(std::abs(line.Center().x - next.Center().x),
                                                     std::abs(text.Center().x - next_text.Center().x)));
    ends_apart = std::max(
        ends_apart, std::min(std::abs(line.right - next.right), std::abs(text.right - next_text.right)));
  }
  const bool are_centred = middles_apart < ends_apart;
  // An item's lines may end at the same place by chance. All begin below its label or below its text.
  const auto begins_as_item = [&](const TextBoxLine& line) {
    return std::min(std::abs(line.rect.left - lines[0].rect.left),
                    std::abs(line.rect.left - lines[1].rect.left)) < kSame;
  };
  const bool hangs = pdf::HangsBelowLabel(lines[0], lines[1]) &&
                     (ends_apart > kSame || std::ranges::all_of(lines, begins_as_item));
  if (hangs && !are_centred) return block.SetAlignment(BlockAlignment::Left);
  if (std::min(middles_apart, ends_apart) > kSame || 2 * begin_alike >= lines.size() - 1) return;
  const auto is_at_left = [](const TextBoxLine& line) { return line.alignment == BlockAlignment::Left; };
  const std::vector<CJXQ_FloatRect> texts = FindTexts(ContentOf(page), to_upright);
  const bool seem_centred =
      are_centred && StandsAmongCentredLines(block.rect, lines[0].average_font_size, texts);
  if (!seem_centred && std::ranges::all_of(lines, is_at_left)) {
    if (IsIndentedParagraph(lines, are_centred)) return;
    const auto begins_there = [&](const CJXQ_FloatRect& text) {
      const bool is_outside = text.Center().y > block.rect.top || text.Center().y < block.rect.bottom;
      return is_outside && std::abs(text.left - block.rect.left) < kSame;
    };
    // The first line of a paragraph may be indented, but hardly the second.
    const std::vector<pdf::LineWord> first_words = pdf::WordsOf(lines[0]);
    const bool hangs_below_number =
        first_words.size() > 1 && std::abs(first_words[1].box.left - lines[1].rect.left) < kSame;
    const bool may_be_indented =
        hangs || hangs_below_number || lines[1].rect.left < lines[0].rect.left + lines[0].average_font_size;
    if (may_be_indented && std::ranges::any_of(texts, begins_there)) return;
  }
  block.SetAlignment(are_centred ? BlockAlignment::Centred : BlockAlignment::Right);
}

bool HasFullLinesInColumn(const TextBoxBlock& block, const CJXQPDF_Page& page,
                          const CJXQ_Matrix& to_upright) {
  constexpr float kRagged = 3;  // in font sizes
  const float end = block.rect.right - kRagged * block.lines[0].average_font_size;
  const CJXQ_FloatRect first_letters{block.rect.left, block.rect.left, block.rect.bottom, block.rect.top};
  std::vector<CJXQ_FloatRect> texts = FindTexts(ContentOf(page), to_upright);
  const float margin = MarginsOf(block.rect, texts, to_upright.TransformRect(page.GetBBox())).right;
  // Three sentences that each end with their line are hardly one paragraph.
  if (block.lines.size() == 2 &&
      block.lines[0].rect.right + pdf::FindFirstWord(block.lines[1]).WidthWithBlank() > margin)
    return true;
  std::erase_if(texts,
                [&](const CJXQ_FloatRect& text) { return block.rect.VerticalOverlapAtLeast(text, 0.5f); });
  return EndOfColumn(first_letters, std::move(texts)) > end;
}

std::vector<bool> FindLoneLines(const TextBoxBlock& block, const CJXQPDF_Page& page,
                                const CJXQ_Matrix& to_upright) {
  constexpr float kSpare = 1;  // in font sizes: words may be bound to the next one, and frames have a padding
  const std::vector<TextBoxLine>& lines = block.lines;
  std::vector<bool> are_lone(lines.size());
  const auto begins_left = [](const TextBoxLine& line) { return line.alignment == BlockAlignment::Left; };
  const auto stands_free = [](const TextBoxLine& line) {
    return line.alignment == BlockAlignment::Centred ||
           (line.alignment == BlockAlignment::Right &&
            !GroupHasScript(line.objects, pdf::script_class::kArabic));
  };
  const bool are_left = std::ranges::all_of(lines, begins_left);
  if (lines.size() < 2 || (!are_left && !std::ranges::all_of(lines, stands_free))) return are_lone;

  const std::vector<PlacedObject> content = ContentOf(page);
  const std::vector<CJXQ_FloatRect> texts = FindTexts(content, to_upright);
  const Margins margins = are_left ? Margins{block.rect.left, EndOfColumn(block.rect, texts)}
                                   : MarginsOf(block.rect, texts, to_upright.TransformRect(page.GetBBox()));
  const float least_distance = pdf::LeastLineDistance(block);
  const auto may_run_on = [](const TextBoxLine& line, const TextBoxLine& next) {
    return !pdf::StartsLikeEntry(next) && !pdf::MayFollowList(line, next);
  };
  for (size_t begin = 0, end = 0; begin < lines.size(); begin = end) {
    for (end = begin + 1; end < lines.size() && !EndsParagraph(block, end - 1, least_distance);) ++end;
    const std::span<const TextBoxLine> group = std::span(lines).subspan(begin, end - begin);
    if (are_left ? std::ranges::adjacent_find(group, may_run_on) != group.end()
                 : (IsRunningText(group) || FillsNarrowColumn(group)) && !AreContacts(group))
      continue;
    for (size_t i = begin; i + 1 < end; ++i) {
      const CJXQ_FloatRect& line = lines[i].rect;
      const FreeRow row = FindFreeRow(line, content, to_upright);
      const float before = line.left - row.begin.value_or(margins.left),
                  behind = row.end.value_or(margins.right) - line.right;
      const float room =
          are_left ? std::min(behind, margins.right - line.right) - kSpare * lines[i].average_font_size
          : lines[i].alignment == BlockAlignment::Centred ? 2 * std::min(before, behind)
                                                          : before;
      are_lone[i] = room > pdf::FindFirstWord(lines[i + 1]).WidthWithBlank();
    }
  }
  return are_lone;
}

float UsualDistanceOnPage(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size,
                          Telling telling) {
  constexpr float kWidest = 1.6f;
  constexpr size_t kFewest = 3;
  std::vector<float> distances = FindDistances(page, to_upright, font_size, telling, kWidest);
  if (distances.size() < kFewest) return 0;
  const auto middle = distances.begin() + static_cast<std::ptrdiff_t>(distances.size() / 2);
  std::ranges::nth_element(distances, middle);
  return *middle;
}

bool HasCloserLines(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size,
                    float distance) {
  constexpr float kCloser = 0.95f;
  constexpr size_t kFewest = 3;
  const std::vector<float> distances =
      FindDistances(page, to_upright, font_size, Telling::AllLines, kDoubleSpaced);
  return distances.size() < kFewest || std::ranges::min(distances) < kCloser * distance;
}

std::optional<float> FindEvenDistance(const TextBoxLine& line, float baseline, const CJXQPDF_Page& page,
                                      const CJXQ_Matrix& to_upright) {
  if (HasFields(page)) return {};  // labels stand as far apart as their fields do
  const float size = line.average_font_size;
  const LinesAround around = FindLinesAround(line, baseline, page, to_upright);
  if (!around.beside.empty() && !AreOneColumnOfWords(around.beside, size)) return {};
  const auto own = std::ranges::find(around.rows, baseline, &LinesAround::Row::baseline);
  std::optional<float> even;
  for (const bool is_above : {false, true}) {
    if (is_above ? own == around.rows.begin() : std::next(own) == around.rows.end()) continue;
    const LinesAround::Run run = around.FindEvenRun(own, is_above, size);
    if (std::ranges::any_of(around.rules, [&](float rule) { return run.Holds(rule); })) continue;
    if (run.distance < size) continue;
    const auto is_closest = [&] {
      constexpr float kWidest = 1.6f;
      return run.distance < kWidest * size && !HasCloserLines(page, to_upright, size, run.distance / size);
    };
    if (is_closest() || (around.beside.empty() && IsList(run, around, size)))
      even = std::min(even.value_or(run.distance), run.distance);
  }
  return even;
}

}  // namespace editors
