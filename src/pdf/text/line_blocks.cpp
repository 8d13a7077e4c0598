#include "pdf/text/line_blocks.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>
#include <utility>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_geometry.h"

namespace pdf {

namespace {

// Without the blanks at its ends, which may reach into other columns. Empty where nothing is left.
CJXQ_FloatRect BoxOfLetters(const PlacedText& text) {
  const std::span<const TextItem> items = text.object->GetItems();
  const CJXQPDF_Font& font = *text.object->GetFont();
  const auto is_letter = [&](const TextItem& item) {
    return !item.IsKerning() && font.UnicodeFromCharCode(item.code) != u" ";
  };
  const auto first = std::ranges::find_if(items, is_letter);
  if (first == items.end()) return {};
  const auto last = std::find_if(items.rbegin(), items.rend(), is_letter);
  CJXQ_FloatRect box = text.Box();
  if (!IsUpright(text)) return box;
  const CJXQ_Matrix to_page = text.ToPage();
  box.left = std::max(box.left, to_page.Transform({first->position, 0}).x);
  const float end = last->position + text.object->GetCharAdvance(last->code);
  box.right = std::min(box.right, to_page.Transform({end, 0}).x);
  return box;
}

// Charts and plans are often forms of their own, with no other text in their place. Their labels have no
// order that is worth more than that in which they were painted. Returns the figure of each piece, counted
// from 1, or 0 for text of the page itself.
std::vector<size_t> FindFigures(std::span<const LinePiece> pieces) {
  constexpr size_t kFewestLabels = 6;
  constexpr size_t kMostParts = 2;  // of the pieces: a form may hold the whole page
  struct Form {
    CJXQ_Matrix matrix = {};
    CJXQ_FloatRect box = {};
    size_t pieces = 0;
  };
  std::vector<Form> forms(1);
  std::vector<size_t> form_of;
  for (const LinePiece& piece : pieces) {
    const CJXQ_Matrix& matrix = piece.texts[0].form_matrix;
    auto form = std::ranges::find(forms, matrix, &Form::matrix);
    if (form == forms.end()) form = forms.insert(form, {.matrix = matrix});
    form->box.UnionNonEmpty(piece.box);
    ++form->pieces;
    form_of.push_back(form - forms.begin());
  }
  std::vector<bool> is_figure(forms.size());
  for (size_t form = 1; form < forms.size(); ++form) {
    is_figure[form] = forms[form].pieces >= kFewestLabels && kMostParts * forms[form].pieces < pieces.size();
    for (size_t i = 0; i < pieces.size() && is_figure[form]; ++i)
      is_figure[form] = form_of[i] == form || !forms[form].box.Overlaps(pieces[i].box);
  }
  for (size_t& form : form_of) form = is_figure[form] ? form : 0;
  return form_of;
}

}  // namespace

bool ShareWidth(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kLeastOverlap = 0.25f;  // of the narrower one
  return a.HorizontalOverlapAtLeast(b, kLeastOverlap);
}

std::vector<LinePiece> JoinTouching(std::vector<LinePiece> pieces) {
  constexpr float kWidestGap = 1, kWidestGapLater = 0.3f;  // in heights
  constexpr size_t kFarthest = 4;                          // pieces
  std::vector<LinePiece> lines;
  for (LinePiece& piece : pieces) {
    piece.box = {};
    for (const PlacedText& text : piece.texts) piece.box.UnionNonEmpty(BoxOfLetters(text));
    const auto touches = [&](const LinePiece& line) {
      const float height = std::min(line.box.Height(), piece.box.Height());
      const float widest_gap = &line == &lines.back() ? kWidestGap : kWidestGapLater;
      return ShareRow(line.box, piece.box) && std::abs(piece.box.left - line.box.right) < widest_gap * height;
    };
    const auto last = std::span(lines).last(std::min(lines.size(), kFarthest));
    const auto line =
        piece.box.IsEmpty() ? last.rbegin() : std::ranges::find_if(last.rbegin(), last.rend(), touches);
    if (line == last.rend()) {
      lines.push_back(std::move(piece));
      continue;
    }
    line->box.UnionNonEmpty(piece.box);
    std::ranges::move(piece.texts, std::back_inserter(line->texts));
  }
  return lines;
}

std::vector<LineBlock> FindBlocks(std::vector<LinePiece> pieces, const std::vector<bool>& may_go_on) {
  constexpr float kGreatestGap = 1;   // between the lines, of the lower one's height
  constexpr float kShortestLine = 4;  // in font sizes
  const std::vector<size_t> figures = FindFigures(pieces);
  std::vector<LineBlock> blocks;
  CJXQ_FloatRect last;
  size_t last_figure = 0;
  // A title may stand over the heads of several columns; that of the first one is no line of it.
  const auto is_head_below_title = [&](size_t i) {
    constexpr float kNarrower = 0.5f;
    const LinePiece& head = pieces[i];
    return head.box.Width() < kNarrower * last.Width() &&
           std::ranges::any_of(std::span(pieces).subspan(std::min(i + kManyLines, pieces.size())),
                               [&](const LinePiece& other) {
                                 return other.FontSize() == head.FontSize() &&
                                        ShareRow(other.box, head.box) && ShareWidth(other.box, last);
                               });
  };
  const auto goes_on = [&](size_t i) {
    const CJXQ_FloatRect& box = pieces[i].box;
    if (ShareRow(last, box)) return HorizontalGap(last, box) >= 0;
    const float gap = last.bottom - box.top, height = std::min(last.Height(), box.Height());
    return ShareWidth(last, box) && gap > -height / 2 && gap < kGreatestGap * height &&
           !is_head_below_title(i);
  };
  for (size_t i = 0; i < pieces.size(); ++i) {
    LinePiece& piece = pieces[i];
    const bool has_place = !piece.box.IsEmpty() && std::ranges::all_of(piece.texts, IsUpright);
    const size_t figure = std::exchange(last_figure, figures[i]);
    const bool is_apart = figure + figures[i] > 0
                              ? figure != figures[i]
                              : has_place && !last.IsEmpty() && !(may_go_on[i] && goes_on(i));
    if (blocks.empty() || is_apart) blocks.push_back({.number = blocks.size()});
    if (has_place) {
      last = piece.box;
      blocks.back().box.UnionNonEmpty(BodyOf(last));
      blocks.back().lines += last.Width() > kShortestLine * piece.FontSize();
    }
    blocks.back().pieces.push_back(std::move(piece));
  }
  return blocks;
}

}  // namespace pdf
