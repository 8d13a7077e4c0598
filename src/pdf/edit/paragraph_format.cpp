// Indents, line spacing and whole formats.

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "pdf/edit/edit.h"

namespace {

constexpr float kFormatStep = 12;
constexpr float kLeftMargin = 3;

}  // namespace

// ---- Lines ----

// Without properties of their own, lines look as their section says.
std::vector<CJXQPVT_LineProps> CJXQ_Edit::LinePropsOf(int section) const {
  if (auto lines = text_.GetSectionLineProps(section); lines && !lines->empty()) return *lines;
  const CJXQPVT_SecProps props = text_.GetSecProps(section).value_or(CJXQPVT_SecProps{});
  return {{.indent = props.indent, .spacing = props.line_spacing}};
}

bool CJXQ_Edit::ChangeSelectedLines(bool first_lines_only, const LineChange& change, bool paint) {
  std::vector<int> sections;
  for (const Place& line : GetSelectedLinePlaces()) {
    if (sections.empty() || sections.back() != line.section) sections.push_back(line.section);
  }
  const bool changed = ChangeSections(sections, [&](int section) {
    const std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
    bool differs = false;
    for (int i = 0; i < (first_lines_only ? 1 : static_cast<int>(lines.size())); ++i) {
      CJXQPVT_LineProps props = lines[i];
      if (change({section, i, -1}, lines, props)) differs |= SetLineProps(section, i, props);
    }
    return differs;
  });
  if (changed && paint) Paint();
  return !sections.empty();
}

bool CJXQ_Edit::SetIndent(float value, IndentMode mode, bool first_lines_only, bool paint) {
  if (!IsReady()) return false;
  const auto change = [&](const Place& line, const std::vector<CJXQPVT_LineProps>& lines,
                          CJXQPVT_LineProps& props) {
    float step = value;
    if (mode == IndentMode::AddWithinOthers && lines.size() > 1) {
      const float deepest =
          std::ranges::max_element(lines.begin() + 1, lines.end(), {}, &CJXQPVT_LineProps::indent)->indent;
      if (std::abs(value) > deepest) step = -deepest;
    }
    // The first word stays inside the plate.
    const float room = GetPlateRect().Width() - GetWordRect(line).Width();
    const float old = std::exchange(props.indent, 0);
    props.indent = std::min(std::max(mode == IndentMode::Set ? value : old + step, 0.0f), room);
    return props.indent != old;
  };
  return ChangeSelectedLines(first_lines_only, change, paint);
}

bool CJXQ_Edit::SetLineSpacing(float spacing, bool paint) {
  if (!IsReady()) return false;
  const auto change = [&](const Place& line, const auto& /*lines*/, CJXQPVT_LineProps& props) {
    const bool is_first = line.section == 0 && line.line == 0;  // nothing stands above it
    const float extra = std::max(spacing - 1, 0.0f);
    return !is_first && std::exchange(props.spacing, extra) != extra;
  };
  return ChangeSelectedLines(/*first_lines_only=*/false, change, paint);
}

// ---- Whole formats ----

void CJXQ_Edit::SetTextFormat(const CJXQPDF_SectionTextFormat& format, int vertical_font_index) {
  using enum pdf::TextProperty;
  namespace bits = pdf::text_format;
  namespace style = pdf::word_style;
  if (!IsReady()) return;
  const auto has = [&](uint32_t bit) { return (format.mask & bit) != 0; };
  const auto flag = [](bool on, uint32_t bit) { return on ? bit : 0; };
  BeginGroupUndo();
  if (IsSelected()) {
    const auto script = std::clamp(format.script_kind, 0, 2);
    const CJXQPVT_WordProps wanted{
        .font_index = format.font_index,
        .font_size = format.font_size,
        .fill_color = (static_cast<uint32_t>(format.alpha) << 24) | (format.color & 0xFFFFFF),
        .highlight_color = 0xFF000000 | format.highlight_color,
        .script_kind = static_cast<pdf::ScriptKind>(script),
        .script_scale = script == 0 ? 1 : pdf::kSmallScript,
        .style_flags =
            flag(format.bold, style::kSyntheticBold) | flag(format.italic, style::kSyntheticItalic) |
            flag(format.underline, style::kUnderline) | flag(format.strike_out, style::kStrikeOut) |
            flag(format.highlighted, style::kHighlight),
        .char_space = format.char_space,
        .horz_scale = base::ToIntClamped(format.horz_scale),
        .extra_advance = format.extra_advance};
    const auto size = format.size_mode == 0 ? kFontSize : format.size_mode == 1 ? kEnlarge : kReduce;
    const auto set = [&](uint32_t bit, pdf::TextProperty property) {
      if (has(bit)) SetSelWordProps(property, wanted);
    };
    set(bits::kColor, kColor);
    set(bits::kOpacity, kOpacity);
    set(bits::kFontSize, size);
    set(bits::kHorzScale, kHorzScale);
    set(bits::kScript, kScript);
    set(bits::kCharSpace, kCharSpace);
    set(bits::kExtraAdvance, kExtraAdvance);
    if (vertical_font_index < 0) {
      set(bits::kFont, has(bits::kWholeText) ? kFontOfWords : kFont);
    } else if (has(bits::kFont)) {
      SetSelFontPair(format.font_index, vertical_font_index);
    }
    set(bits::kBold, kBold);
    set(bits::kItalic, kItalic);
    set(bits::kUnderline, kUnderline);
    set(bits::kStrikeOut, kStrikeOut);
    set(bits::kHighlight, kHighlight);
  }

  if (has(bits::kIndent)) {
    const IndentMode mode = format.indent_mode == 1   ? IndentMode::Set
                            : format.indent_mode == 5 ? IndentMode::AddWithinOthers
                                                      : IndentMode::Add;
    const float step = format.indent_mode == 1 || format.indent_mode == 2 ? format.left_indent
                       : format.indent_mode == 4                          ? kFormatStep
                       : format.indent_mode == 5                          ? -kFormatStep
                                                                          : -format.left_indent;
    SetIndent(step, mode, /*first_lines_only=*/false);
  }
  if (has(bits::kFirstLine)) {
    SetIndent(format.first_line_indent * kFormatStep,
              format.first_line_mode == 2 ? IndentMode::Add : IndentMode::Set,
              /*first_lines_only=*/true);
  }
  if (has(bits::kLineSpacing)) {
    SetLineSpacing(format.line_spacing, /*paint=*/false);
    SetRichLineSpacing(format.line_spacing - 1);
    Paint();
  }
  if (has(bits::kAlignment)) {
    const bool is_known = format.alignment >= 0 && format.alignment <= 4;
    SetAlignmentOfFormat(static_cast<pdf::TextAlignment>(is_known ? format.alignment : 0));
  }
  if (has(bits::kListKind)) SetBulletsOrList(format.list_kind, format.list_start);
  EndGroupUndo();
}

// The text stays where it is: the box closes around it first. An empty box moves so that its anchor stays.
void CJXQ_Edit::SetAlignmentOfFormat(pdf::TextAlignment alignment) {
  constexpr float kSameEdge = 0.000001f;
  const CJXQ_FloatRect plate = GetPlateRect(), content = GetContentRect();
  const auto differ = [](float a, float b) { return std::abs(a - b) >= kSameEdge; };
  const bool is_begun = !IsSelected() && GetSectionBeginPlace(caret_) == GetSectionEndPlace(caret_);
  if (operation_notify_ && operation_notify_->HasBoxOfItsOwn()) {
    // It stays as it is.
  } else if (content.IsEmpty()) {
    AdjustPlateForAlignment(alignment);
  } else {
    const CJXQ_FloatRect box = is_begun ? BoxForNewParagraph(alignment) : BoxAroundText(alignment);
    if (differ(plate.left, box.left) || differ(plate.right, box.right) || differ(plate.bottom, box.bottom) ||
        differ(plate.top, box.top))
      MoveText(plate, box, content, content, undo_enabled_);
  }
  if (content.IsEmpty() || !is_begun)
    aligned_box_ = {.before = plate == aligned_box_.since ? aligned_box_.before : plate,
                    .since = GetPlateRect()};
  SetRichAlignment(alignment);
  Paint();
}

CJXQ_FloatRect CJXQ_Edit::PageBox() const {
  constexpr float kUsualPageWidth = 595;
  CJXQ_FloatRect page;
  if (operation_notify_enabled_ && operation_notify_) page = operation_notify_->GetPageRect();
  return page.IsEmpty() ? CJXQ_FloatRect{0, kUsualPageWidth, page.bottom, page.top} : page;
}

// Returns whether all paragraphs keep to the same side of the box once the selected ones get an alignment.
// Others would move with its edges.
bool CJXQ_Edit::WillAllAlign(pdf::TextAlignment alignment) const {
  using enum pdf::TextAlignment;
  const auto side_of = [](pdf::TextAlignment of) { return of == Centre || of == Right ? of : Left; };
  const Range selected = NormalizedSelection();
  for (int i = 0; i < GetSectionCount(); ++i) {
    const bool is_selected = i >= selected.begin.section && i <= selected.end.section;
    if (!is_selected && side_of(GetSectionAlignment({i, 0, -1})) != side_of(alignment)) return false;
  }
  return true;
}

// A paragraph that was just begun has nothing to keep in place: its box stays. But below a short title that
// was centred, or set to the right, that may be narrow, or begin at the edge of the paper. Then both get the
// box in which the title was typed.
CJXQ_FloatRect CJXQ_Edit::BoxForNewParagraph(pdf::TextAlignment alignment) const {
  constexpr float kNarrow = 0.67f, kNarrowAtEdge = 2;
  CJXQ_FloatRect box = GetPlateRect();
  const auto& [before, since] = aligned_box_;
  const bool is_at_edge = box.left <= PageBox().left + kLeftMargin && before.left > box.left;
  const bool is_narrow = box.left == since.left && box.right == since.right &&
                         box.Width() < (is_at_edge ? kNarrowAtEdge : kNarrow) * before.Width();
  if (is_narrow && !WillAllAlign(alignment)) {
    box.left = before.left;
    box.right = before.right;
  }
  return box;
}

// Lines that could go on to the edge of the page, or of their box, still can, in the directions in which they
// grow now. On the left, only short ones may leave their box: others rather begin a new line below.
CJXQ_FloatRect CJXQ_Edit::BoxAroundText(pdf::TextAlignment alignment) const {
  constexpr float kAtEdge = 0.1f, kShortLine = 0.33f;  // the latter of the box's width
  const CJXQ_FloatRect plate = GetPlateRect();
  CJXQ_FloatRect box = GetContentRect();
  box.bottom = std::max(box.bottom, plate.bottom);  // others have made room for what reaches below
  if (GetTotalLines() > GetSectionCount() || !WillAllAlign(alignment)) return box;
  const CJXQ_FloatRect page = PageBox();
  const float margin = page.left + kLeftMargin;
  const bool is_free = plate.right > page.right - kAtEdge || plate.left < margin + kAtEdge;
  const bool may_leave_box = is_free || box.Width() < kShortLine * plate.Width();
  const float left = may_leave_box ? margin : box.left, right = is_free ? page.right : plate.right;
  if (alignment == pdf::TextAlignment::Centre) {
    const float centre = box.Center().x, half = std::min(centre - left, right - centre);
    if (half > box.Width() / 2) box = {centre - half, centre + half, box.bottom, box.top};
  } else if (alignment == pdf::TextAlignment::Right) {
    box.left = std::min(box.left, left);
  } else {
    box.right = std::max(box.right, right);
  }
  return box;
}

void CJXQ_Edit::AdjustPlateForAlignment(pdf::TextAlignment alignment) {
  using enum pdf::TextAlignment;
  const CJXQ_FloatRect page = PageBox();
  const float margin = page.left + kLeftMargin;
  const pdf::TextAlignment old = GetSectionAlignment(caret_);
  CJXQ_FloatRect box = GetPlateRect();
  const float anchor = old == Centre ? box.Center().x : old == Right ? box.right : box.left;
  const float width = box.Width();

  if (alignment == Right) {
    if (old != Right) box = {margin, anchor, box.bottom, box.top};
  } else if (alignment != Centre) {
    if (old == Centre || old == Right) box = {anchor, page.right, box.bottom, box.top};
  } else if (old == Right) {
    const float half = width >= page.right - anchor ? page.right - anchor : width;
    box = {half == width ? box.left : 2 * anchor - page.right, anchor + half, box.bottom, box.top};
  } else if (old != Centre) {
    const float room = anchor - page.left;
    box.right = room <= width ? anchor + room : box.right;
    box.left = room <= width ? margin : anchor - width;
  }
  const CJXQ_FloatRect content = GetContentRect();  // does not move
  if (box != GetPlateRect()) MoveText(GetPlateRect(), box, content, content, undo_enabled_);
}
