// Indents, line spacing and whole formats.

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "pdf/edit/edit.h"

namespace {

constexpr float kFormatStep = 12;
constexpr float kLeftMargin = 3;

bool HaveSameSides(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return a.left == b.left && a.right == b.right;
}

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

void CJXQ_Edit::SetAlignmentOfFormat(pdf::TextAlignment alignment) {
  constexpr float kSameEdge = 0.000001f;
  const CJXQ_FloatRect plate = GetPlateRect(), content = GetContentRect();
  const auto differ = [](float a, float b) { return std::abs(a - b) >= kSameEdge; };
  if (!operation_notify_ || !operation_notify_->HasBoxOfItsOwn()) {
    const CJXQ_FloatRect first = HaveSameSides(plate, aligned_box_.since) ? aligned_box_.before : plate;
    const CJXQ_FloatRect box = BoxFor(alignment, first);
    if (differ(plate.left, box.left) || differ(plate.right, box.right) || differ(plate.bottom, box.bottom) ||
        differ(plate.top, box.top))
      MoveText(plate, box, content, content, undo_enabled_);
    aligned_box_ = {.before = first, .since = GetPlateRect()};
  }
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

// New text that begins at the left of its column fills that, however it is aligned. Other text stays where it
// is: the box closes around it. `first` is the box before anything was aligned.
CJXQ_FloatRect CJXQ_Edit::BoxFor(pdf::TextAlignment alignment, const CJXQ_FloatRect& first) {
  const std::optional<CJXQ_FloatRect> column =
      operation_notify_ ? operation_notify_->GetColumn(first) : std::nullopt;
  CJXQ_FloatRect box = GetPlateRect();
  if (column && column->left == first.left) return box;
  const CJXQ_FloatRect page = column.value_or(PageBox()), content = GetContentRect();
  const float margin = column ? column->left : page.left + kLeftMargin;
  if (content.IsEmpty()) return AdjustPlateForAlignment(alignment, page, margin);

  // A new paragraph that may go on needs room for its lines. That of a short title above it may be narrow.
  const bool is_begun = GetSectionBeginPlace(caret_) == GetSectionEndPlace(caret_);
  const CJXQPVT_Word first_word = GetWordAt({caret_.section, 0, 0}).value_or(CJXQPVT_Word{});
  const bool is_new_end = caret_.section + 1 == GetSectionCount() && first_word.props.on_page.glyph == 0;
  const bool goes_on = !IsSelected() && (is_begun || is_new_end);
  const bool will_all_align = WillAllAlign(alignment);
  const float right = std::min(first.right, page.right);
  if (goes_on && !will_all_align) {
    if (!column || HaveSameSides(box, first) || right - first.left > box.Width())
      box = {first.left, std::max(right, content.right), box.bottom, box.top};
    return box;
  }
  if (goes_on && is_begun) return box;

  box = {content.left, content.right, std::max(content.bottom, box.bottom), content.top};  // others made room
  if (GetTotalLines() > GetSectionCount() || !will_all_align) return box;
  // Single lines still can go on as far as before, in the directions in which they grow now. Where they ended
  // before the edge of the page, only short ones may leave their box on the left: others rather begin a new
  // line below.
  constexpr float kAtEdge = 0.1f, kShortLine = 0.33f;  // the latter of the box's width
  const bool may_leave_box =
      column || first.right > page.right - kAtEdge || box.Width() < kShortLine * first.Width();
  const float left = may_leave_box ? margin : box.left;
  if (alignment == pdf::TextAlignment::Centre) {
    const float centre = box.Center().x, half = std::min(centre - left, right - centre);
    if (half > box.Width() / 2) box = {centre - half, centre + half, box.bottom, box.top};
  } else if (alignment == pdf::TextAlignment::Right) {
    box.left = std::min(box.left, left);
  } else {
    box.right = std::max(box.right, first.right);
  }
  return box;
}

// An empty box moves so that its anchor stays.
CJXQ_FloatRect CJXQ_Edit::AdjustPlateForAlignment(pdf::TextAlignment alignment, const CJXQ_FloatRect& page,
                                                  float margin) const {
  using enum pdf::TextAlignment;
  const pdf::TextAlignment old = GetSectionAlignment(caret_);
  const CJXQ_FloatRect box = GetPlateRect();
  const float anchor = old == Centre ? box.Center().x : old == Right ? box.right : box.left;
  const float width = std::min(box.right, page.right) - box.left;
  const auto between = [&](float left, float right) {
    return CJXQ_FloatRect{left, right, box.bottom, box.top};
  };

  if (alignment == Right) return old == Right ? box : between(margin, anchor);
  if (alignment != Centre) return old == Centre || old == Right ? between(anchor, page.right) : box;
  if (old == Centre) return box;
  if (old == Right) {
    const float room = page.right - anchor;
    return width >= room ? between(anchor - room, page.right) : between(box.left, anchor + width);
  }
  const float room = anchor - page.left;
  return room <= width ? between(margin, anchor + room) : between(anchor - width, anchor + width);
}
