/*
 * Shows a month as a grid of days with lists for year and month, and hands a chosen day to the
 * date field that owns it. Two dates are kept apart: the shown one decides which month is visible,
 * and the selected one is highlighted, so leafing through months does not alter the choice.
 * Pointer events are offered to the lists first and then matched against the same rectangles that
 * drawing uses. The lists must have been created before a date is set or an event arrives.
 */
#include "pdf/form/controls/calendar.h"

#include <algorithm>

#include "pdf/form/controls/date_edit.h"
#include "pdf/form/controls/painter.h"

namespace {

using std::chrono::day;
using std::chrono::month;
using std::chrono::year;

constexpr float kCalendarMargin = 10.5f;
constexpr float kDayCell = 25.2f;
constexpr float kCalendarText = 9.8f;
// Bounds both the year list and the month buttons, so that the buttons cannot reach a year that
// the list lacks.
constexpr int kYearsEachWay = 150;
constexpr pdf::Corners kDayCorners{.radius = 6, .scale = 0.7f};
constexpr pdf::DeviceColor kAccent = pdf::ColorFromRgb(0x1F69E0);
constexpr pdf::DeviceColor kCalendarGrey = pdf::ColorFromRgb(0x666666);
constexpr pdf::DeviceColor kHotGrey = pdf::ColorFromRgb(0xE0E0E0);

}  // namespace

// ---- Dates ----

int CPWL_Calendar::DaysInMonth(int y, int m) {
  // The calendar library finds the last day, leap years included: 29 for February 2024.
  return static_cast<int>(static_cast<unsigned>((year(y) / month(m) / std::chrono::last).day()));
}

int CPWL_Calendar::FirstWeekday(int y, int m) {
  // Counts from Monday as 0 to Sunday as 6, in the order of the headings. The ISO number starts at
  // 1, hence the subtraction.
  const std::chrono::weekday weekday{std::chrono::sys_days(year(y) / month(m) / day(1))};
  return static_cast<int>(weekday.iso_encoding()) - 1;
}

CPWL_Calendar::Date CPWL_Calendar::GetDateOfCell(int row, int column) const {
  const std::chrono::sys_days first = shown_.year() / shown_.month() / day(1);
  // The number of cells before the first of the month. If that is a Wednesday, there are 2: the
  // cell at row 0, column 2 holds the first, and column 0 the day two days earlier, which belongs
  // to the month before.
  const int before =
      FirstWeekday(static_cast<int>(shown_.year()), static_cast<int>(unsigned(shown_.month())));
  return first + std::chrono::days(kColumns * row + column - before);
}

void CPWL_Calendar::SetToday(Date today) {
  today_ = today;
  const int centre = static_cast<int>(today.year());
  year_list_->SetValues(centre - kYearsEachWay, centre + kYearsEachWay, 10, {});
}

void CPWL_Calendar::SetShownDate(Date date) {
  // Both dates are set first, because ShowMonth takes the day from the shown one.
  shown_ = selected_ = date;
  ShowMonth(static_cast<int>(date.year()), static_cast<int>(unsigned(date.month())));
}

void CPWL_Calendar::ShowMonth(int y, int m) {
  const auto days = static_cast<unsigned>(DaysInMonth(y, m));
  // Keeps the day if the month has it: from 31 January, February shows the 28th or 29th. The
  // selected date is left as it is.
  shown_ = year(y) / month(m) / day(std::min(unsigned(shown_.day()), days));
  year_list_->SelectValue(y);
  month_list_->SelectValue(m);
  InvalidateRect();
}

void CPWL_Calendar::Navigate(Button button) {
  if (button == Button::GoToToday || button == Button::SelectToday) {
    SetShownDate(today_);
    if (button == Button::SelectToday) CommitDate();
    return;
  }
  // Only the two arrow buttons get this far. Adding months to a year and month carries over the
  // year, so December 2024 and one more gives January 2025.
  const std::chrono::months step(button == Button::NextMonth ? 1 : -1);
  const std::chrono::year_month target = shown_.year() / shown_.month() + step;
  if (std::abs((target.year() - today_.year()).count()) > kYearsEachWay) return;
  ShowMonth(static_cast<int>(target.year()), static_cast<int>(unsigned(target.month())));
}

void CPWL_Calendar::CommitDate() {
  // Passes on the shown date, so callers set it first. Under any other kind of parent, nothing
  // happens.
  if (auto* const date_edit = dynamic_cast<CPWL_DateEdit*>(GetParentWindow())) date_edit->EnterDate(shown_);
}

// ---- Places ----

CJXQ_FloatRect CPWL_Calendar::GridRect() const {
  constexpr float kTop = 65.1f, kHeight = 159.6f;
  const CJXQ_FloatRect client = GetClientRect();
  // Upwards is positive, so places are measured down from the top edge of the client box.
  const float top = client.top - kTop;
  return {client.left + kCalendarMargin, client.right - kCalendarMargin, top - kHeight, top};
}

CJXQ_FloatRect CPWL_Calendar::GetCellRect(Cell cell) const {
  const CJXQ_FloatRect grid = GridRect();
  const float left = grid.left + kDayCell * static_cast<float>(cell.column);
  // Row 0 is at the top, and each further row lies one cell lower.
  const float top = grid.top - kDayCell * static_cast<float>(cell.row);
  return {left, left + kDayCell, top - kDayCell, top};
}

std::optional<CPWL_Calendar::Cell> CPWL_Calendar::CellAtPoint(CJXQ_PointF point) const {
  const CJXQ_FloatRect grid = GridRect();
  // Checked before dividing, because the conversion to int would round a small negative offset to
  // 0 and so hit the first row or column.
  if (!grid.ContainsPoint(point.x, point.y)) return std::nullopt;
  const Cell cell{static_cast<int>((grid.top - point.y) / kDayCell),
                  static_cast<int>((point.x - grid.left) / kDayCell)};
  // The grid is higher than a whole number of rows: 159.6 / 25.2 is about 6.3. A point in what
  // remains at the edge belongs to no cell.
  return cell.row < kRows && cell.column < kColumns ? std::optional(cell) : std::nullopt;
}

CJXQ_FloatRect CPWL_Calendar::GetButtonRect(Button button) const {
  // The margin, the two lists and the gaps after them, 142.1 in all. The three small buttons
  // follow at 142.1, 156.1 and 170.1. RepositionChildren places the lists with the same widths, so
  // change both together.
  constexpr float kFirstLeft = kCalendarMargin + 58.8f + 5.6f + 58.8f + 8.4f, kSide = 14;
  const CJXQ_FloatRect client = GetClientRect();
  if (button == Button::SelectToday) {
    const CJXQ_FloatRect grid = GridRect();
    return {grid.left + 63.0f, grid.left + 63.0f + 50.4f, grid.bottom - 28.7f, grid.bottom - 11.9f};
  }
  const float place = button == Button::PreviousMonth ? 0 : button == Button::GoToToday ? 1 : 2;
  const float left = client.left + kFirstLeft + kSide * place;
  return {left, left + kSide, client.top - 28.7f, client.top - 14.7f};
}

void CPWL_Calendar::RepositionChildren() {
  constexpr float kWidthOfList = 58.8f, kGap = 5.6f, kBottom = 32.9f;
  // This may be called before the lists exist.
  if (!year_list_ || !month_list_) return;
  const CJXQ_FloatRect client = GetClientRect();
  CJXQ_FloatRect box{client.left + kCalendarMargin, client.left + kCalendarMargin + kWidthOfList,
                     client.top - kBottom, client.top - kCalendarMargin};
  year_list_->Move(box, /*reposition=*/true, /*repaint=*/false);
  box.Translate(kWidthOfList + kGap, 0);
  month_list_->Move(box, /*reposition=*/true, /*repaint=*/false);
}

void CPWL_Calendar::CreateChildren(const CPWL_CreateParams& params) {
  CPWL_CreateParams list = params;
  // The lists get no place here; RepositionChildren gives them one.
  list.rect = {};
  list.style = PWL_STYLE_CHILD | PWL_STYLE_VISIBLE;
  year_list_ = AddChild(std::make_unique<CPWL_DropList>(captions_), list);
  month_list_ = AddChild(std::make_unique<CPWL_DropList>(captions_), list);
  month_list_->SetValues(1, 12, 12, u"月");
}

// ---- Events ----

CPWL_DropList* CPWL_Calendar::OpenList() const {
  for (CPWL_DropList* const list : {year_list_, month_list_}) {
    if (list->IsOpen()) return list;
  }
  return nullptr;
}

std::optional<CPWL_Calendar::Button> CPWL_Calendar::ButtonAt(CJXQ_PointF point) const {
  // Relies on the buttons being numbered from 0 without gaps.
  for (int i = 0; i < kButtons; ++i) {
    const auto button = static_cast<Button>(i);
    if (GetButtonRect(button).ContainsPoint(point.x, point.y)) return button;
  }
  return std::nullopt;
}

bool CPWL_Calendar::OnPointer(const PointerEvent& event) {
  CPWL_DropList* const open = OpenList();
  switch (event.kind) {
    case PointerKind::LeftDown:
      // A press outside the open list closes it and then goes on to whatever it hit, so one click
      // is enough to reach another list or a day.
      if (open && !open->TakesPoint(event.point)) open->SetOpen(false);
      // The open list is asked first, as its unfolded rows may cover the other one. The entry is
      // null if none is open.
      for (CPWL_DropList* const list : {open, year_list_, month_list_}) {
        if (list && list->TakesPoint(event.point)) return list->OnPointer(event);
      }
      // Set only if the press began on the calendar itself. A release that ends a press on a list
      // therefore does not choose the day below it.
      pressed_ = true;
      pressed_button_ = ButtonAt(event.point);
      break;
    case PointerKind::LeftUp:
      if (open) {
        open->OnPointer(event);
      } else if (std::exchange(pressed_, false)) {
        Release(event.point);
      }
      return true;
    case PointerKind::Move:
      // While a list is open it gets the movement, and the highlights in the calendar stay as they
      // were.
      if (open) return open->OnPointer(event);
      hot_cell_ = CellAtPoint(event.point);
      hot_button_ = ButtonAt(event.point);
      break;
    case PointerKind::Wheel:
      return open && open->OnPointer(event);
    default:
      return CPWL_Wnd::OnPointer(event);
  }
  InvalidateRect();
  return true;
}

void CPWL_Calendar::Release(CJXQ_PointF point) {
  // Forgets the pressed button in any case, so that it is no longer drawn as pressed.
  const std::optional<Button> button = std::exchange(pressed_button_, std::nullopt);
  InvalidateRect();
  if (button) {
    // A button acts only if the pointer is released on the same one. Having pressed a button and
    // slid off it, one does not choose a day either.
    if (ButtonAt(point) == button) Navigate(*button);
    return;
  }
  const std::optional<Cell> cell = CellAtPoint(point);
  if (!cell) return;
  // The days of neighbouring months fill the grid but cannot be chosen.
  if (const Date date = GetDateOfCell(cell->row, cell->column); IsShownMonth(date)) {
    SetShownDate(date);
    CommitDate();
  }
}

void CPWL_Calendar::OnItemChosen(CPWL_Wnd& /*list*/) {
  // Whichever list was used, both values are read again. Only the view changes, and no date is
  // entered.
  ShowMonth(year_list_->GetValue(), month_list_->GetValue());
}

// ---- Looks ----

void CPWL_Calendar::DrawDay(pdf::Canvas& canvas, Cell cell) {
  const Date date = GetDateOfCell(cell.row, cell.column);
  const CJXQ_FloatRect rect = GetCellRect(cell);
  const bool is_selected = date == selected_;
  const bool is_hot = hot_cell_ && hot_cell_->row == cell.row && hot_cell_->column == cell.column;
  // Selection takes precedence over hovering, while the outline for today is drawn over either.
  if (is_selected) {
    pdf::FillRoundedRect(canvas, rect, kAccent, kDayCorners);
  } else if (is_hot) {
    pdf::FillRoundedRect(canvas, rect, kHotGrey, kDayCorners);
  }
  if (date == today_) pdf::StrokeRoundedRect(canvas, rect, kAccent, kDayCorners);
  const std::string digits = std::to_string(unsigned(date.day()));
  captions_.DrawCentred(canvas, std::u16string(digits.begin(), digits.end()), rect, kCalendarText,
                        !IsShownMonth(date) ? pdf::ColorFromRgb(0xBDBDBD)
                        : is_selected       ? pdf::GrayColor(1)
                                            : pdf::GrayColor(0));
}

void CPWL_Calendar::DrawButton(pdf::Canvas& canvas, Button button) {
  const CJXQ_FloatRect rect = GetButtonRect(button);
  // Pressed comes before hovered, since the pointer is usually over the button being pressed.
  const pdf::DeviceColor face = pressed_button_ == button ? pdf::ColorFromRgb(0xE8E8E8)
                                : hot_button_ == button   ? kHotGrey
                                                          : pdf::GrayColor(1);
  pdf::FillRoundedRect(canvas, rect, face, {.radius = 3});
  switch (button) {
    case Button::PreviousMonth:
    case Button::NextMonth:
      pdf::DrawChevron(canvas, rect.Center(), kCalendarGrey, button == Button::PreviousMonth, 0.7f);
      break;
    case Button::GoToToday:
      pdf::StrokeCirclePolygon(canvas, rect.Center(), kCalendarGrey, 4.5f, 0.7f);
      break;
    case Button::SelectToday:
      captions_.DrawCentred(canvas, u"选择今天", rect, kCalendarText, pdf::ColorFromRgb(0x1E5FC7));
      break;
  }
}

void CPWL_Calendar::Draw(pdf::Canvas& canvas) {
  constexpr std::u16string_view kWeekdays = u"一二三四五六日";
  constexpr float kHeaderTop = 41.3f, kHeaderHeight = 22.4f;
  const CJXQ_FloatRect client = GetClientRect();
  if (client.IsEmpty()) return;
  canvas.FillRect(client, pdf::GrayColor(1));
  pdf::StrokeRoundedRect(canvas, client, pdf::ColorFromRgb(0xE8E8E8), {});
  CJXQ_FloatRect shade = client;
  shade.Inflate(3, 3);
  canvas.alpha = 1;  // hardly to be seen
  pdf::PaintGradientLines(canvas, shade, 80, 220);
  // The same canvas is used for everything below, which would otherwise be as faint as the shade.
  canvas.alpha = UINT8_MAX;

  const CJXQ_FloatRect grid = GridRect();
  // One character is taken for each column, Monday first to agree with FirstWeekday. The headings
  // end 63.7 below the top, just above the grid at 65.1.
  for (int column = 0; column < kColumns; ++column) {
    const float left = grid.left + kDayCell * static_cast<float>(column);
    captions_.DrawCentred(
        canvas, kWeekdays.substr(column, 1),
        {left, left + kDayCell, client.top - kHeaderTop - kHeaderHeight, client.top - kHeaderTop},
        kCalendarText, pdf::GrayColor(0));
  }
  // Days are drawn after the background and shade, so that these do not cover them.
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < kColumns; ++column) DrawDay(canvas, {row, column});
  }
  pdf::StrokeLine(canvas, {grid.left, grid.bottom}, {grid.left + kColumns * kDayCell, grid.bottom},
                  pdf::ColorFromRgb(0xF2F2F2), 0.7f);
  for (int i = 0; i < kButtons; ++i) DrawButton(canvas, static_cast<Button>(i));
}
