/*
 * Paints the text of an edit engine in two ways, both limited to the lines that show. DrawEditText
 * draws the letters itself and then, on a screen, goes over each selected area a second time with
 * a grey ground and white letters. DrawRichEdit first walks the words to collect their marks, then
 * paints from back to front around a callback that draws the letters. Both get the selection from
 * SelectedAreas, which needs the offset of the scrolled text, and both clip through DrawClipped,
 * where an empty rectangle means no clipping.
 */
#include "pdf/form/controls/text_painting.h"

#include "pdf/form/appearance/styled_text.h"
#include "pdf/form/controls/painter.h"

namespace pdf {
namespace {

constexpr DeviceColor kSelectionOnLight = ColorFromRgb(0xC7C7C7);
constexpr DeviceColor kSelectionOnDark = ColorFromRgb(0x969696);
constexpr float kSameRow = 0.001f;

// All words of the lines that show, also where they begin outside.
CJXQPVT_WordRange ShownLines(const CJXQ_Edit& edit) {
  const CJXQPVT_WordRange visible = edit.GetVisibleWordRange();
  return {edit.GetLineBeginPlace(visible.begin), edit.GetLineEndPlace(visible.end)};
}

// One rectangle for each stretch of words.
std::vector<CJXQ_FloatRect> SelectedAreas(CJXQ_Edit& edit, CJXQ_PointF offset) {
  std::vector<CJXQ_FloatRect> areas;
  const CJXQPVT_WordRange selected =
      CJXQPVT_WordRange::Intersect(edit.GetSelectWordRange(), ShownLines(edit));
  // A selection that lies wholly in lines scrolled out of view ends here, so callers get an empty
  // list and paint nothing.
  if (selected.IsEmpty()) return areas;
  for (const CJXQ_FloatRect& rect : GetSelectionRects(edit.GetVariableText(), selected, offset)) {
    // A rectangle is compared with the last area alone, so pieces must arrive in order along their
    // row. On one bottom, 10 to 20 followed by 20 to 35 becomes 10 to 35. The second test joins
    // pieces that run from right to left. Without the joining, each piece would be filled and
    // clipped by itself.
    const bool adjoins = !areas.empty() && std::abs(areas.back().bottom - rect.bottom) < kSameRow &&
                         (std::abs(areas.back().right - rect.left) < kSameRow ||
                          std::abs(areas.back().left - rect.right) < kSameRow);
    adjoins ? areas.back().Union(rect) : areas.push_back(rect);
  }
  return areas;
}

void DrawClipped(Canvas& canvas, const CJXQ_FloatRect& clip, const std::function<void()>& draw) {
  if (clip.IsEmpty()) return draw();
  // The clip holds while this object lives, so it needs a name: a temporary would be gone before
  // draw() runs.
  const auto clipped = canvas.Clip(clip);
  draw();
}

}  // namespace

void DrawEditText(Canvas& canvas, CJXQ_Edit& edit, const EditTextLook& look) {
  IJXQ_Edit_FontMap* const fonts = edit.GetFontMap();
  if (!fonts || !edit.IsReady()) return;
  // The place where the text's origin lands, scrolling included. Letters and selection must use
  // the same value or they drift apart.
  const CJXQ_PointF offset = edit.TextToEditPoint({}) + look.offset;
  // Cells or added space between letters put words where the font's own widths would not, so each
  // word is then placed by itself.
  const TextRunOptions options{.offset = offset,
                               .range = ShownLines(edit),
                               .word_by_word = edit.GetCharArray() > 0 || edit.GetCharSpace() > 0};
  DrawClipped(canvas, look.clip, [&] {
    DrawStyledText(canvas, edit.GetVariableText(), *fonts, look.color, options);
    // The cast to ScreenCanvas below relies on this test.
    if (!canvas.IsScreen() || !edit.IsSelected()) return;
    std::vector<TextRun> runs = GetTextRuns(edit.GetVariableText(), *fonts, options);
    // Without colours of their own the runs take the white given to Text below; otherwise coloured
    // rich text would keep its colours on the grey.
    for (TextRun& run : runs) run.color.reset();
    const bool is_dark = static_cast<const ScreenCanvas&>(canvas).IsMirrored();
    for (CJXQ_FloatRect area : SelectedAreas(edit, offset)) {
      // An empty clip stands for all of the text, so it must not be intersected: that would wipe
      // out every area.
      if (!look.clip.IsEmpty()) area.Intersect(look.clip);
      // When mark_selection returns true, the area has been marked elsewhere and gets neither the
      // grey ground nor the white letters.
      if (area.IsEmpty() || (look.mark_selection && look.mark_selection(area))) continue;
      // Letters may join across the edge of a selection, so the text is drawn whole once more.
      const auto selected = canvas.Clip(area);
      canvas.FillRect(area, is_dark ? kSelectionOnDark : kSelectionOnLight);
      canvas.Text(runs, *fonts, GrayColor(1));
    }
  });
}

// ---- Rich text ----

CJXQ_FloatRect GetHighlightRect(const CJXQPVT_Word& word) {
  constexpr float kMargin = 0.5f;
  // Half a unit is taken off at both ends. With y 100, ascent 9 and descent -3 the mark reaches
  // from 97.5 to 108.5. For a word less than one unit high the edges would cross, which Normalized
  // puts right.
  return CJXQ_FloatRect{word.x, word.x + word.width, word.y + word.descent + kMargin,
                        word.y + word.ascent - kMargin}
      .Normalized();
}

CJXQ_FloatRect GetUnderlineRect(const CJXQPVT_Word& word, float thickness) {
  // The line stands on the descent and grows upwards. With y 100, descent -3, size 12 and
  // thickness 0.05 it fills 97 to 97.6.
  const float bottom = word.y + word.descent;
  return CJXQ_FloatRect{word.x, word.x + word.width, bottom, bottom + word.font_size * thickness}
      .Normalized();
}

CJXQ_FloatRect GetStrikeOutRect(const CJXQPVT_Word& word) {
  constexpr float kThickness = 0.05f;
  constexpr float kLowest = 0.24f;  // in font sizes; lower it would look like an underline
  // The top lies somewhat below the middle of the word, but not under the lowest limit. At size
  // 12, ascent 11 and descent -2 give 4.5 - 0.9 = 3.6 above the baseline. Ascent 9 and descent -3
  // give 1.65, so the limit of 2.88 is used instead.
  const float top = std::max(word.y + (word.ascent + word.descent) / 2 + 0.45f * word.descent,
                             word.y + kLowest * word.font_size);
  return CJXQ_FloatRect{word.x, word.x + word.width, top - kThickness * word.font_size, top}.Normalized();
}

void DrawRichEdit(Canvas& canvas, CJXQ_Edit& edit, const CJXQ_FloatRect& clip, const DeviceColor& selection,
                  const std::function<void()>& draw_letters) {
  constexpr float kUnderline = 0.05f, kThinUnderline = 0.03f;
  if (!edit.IsReady()) return;
  const CJXQPVT_WordRange shown = ShownLines(edit);
  struct Mark {
    CJXQ_FloatRect rect;
    DeviceColor color;
  };
  // Marks are collected before anything is painted, because the backgrounds of all words must lie
  // under all letters, and the lines above them.
  std::vector<Mark> backgrounds, lines;

  CJXQ_Edit_Iterator it = edit.GetIterator();  // its positions are scrolled
  it.SetAt(shown.begin);
  while (it.NextWord() && it.GetAt() <= shown.end) {
    const std::optional<CJXQPVT_Word> word = it.GetWord();
    // A place that holds no word has nothing to mark, but the walk must go on past it.
    if (!word) continue;
    const DeviceColor color = ColorFromRgb(word->props.fill_color);
    const auto has = [&](uint32_t style) { return word->props.HasStyle(style); };
    if (has(word_style::kHighlight)) {
      backgrounds.push_back({GetHighlightRect(*word), ColorFromRgb(word->props.highlight_color)});
    }
    if (has(word_style::kUnderline)) lines.push_back({GetUnderlineRect(*word, kUnderline), color});
    // A word with both styles gets two lines on the same bottom in the same colour, so the thicker
    // one covers this one.
    if (has(word_style::kComposition)) lines.push_back({GetUnderlineRect(*word, kThinUnderline), color});
    if (has(word_style::kStrikeOut)) lines.push_back({GetStrikeOutRect(*word), color});
  }

  // Needed for the selection alone: the marks come from the iterator and are scrolled already.
  const CJXQ_PointF offset = edit.TextToEditPoint({});
  DrawClipped(canvas, clip, [&] {
    for (const Mark& mark : backgrounds) canvas.FillRect(mark.rect, mark.color);
    // There is no test for a screen here. The caller decides whether a selection shows, by passing
    // a colour or one of type None.
    if (selection.type != DAColorType::None && edit.IsSelected()) {
      for (const CJXQ_FloatRect& area : SelectedAreas(edit, offset)) canvas.FillRect(area, selection);
    }
    draw_letters();
    for (const Mark& mark : lines) canvas.FillRect(mark.rect, mark.color);
  });
}

}  // namespace pdf
