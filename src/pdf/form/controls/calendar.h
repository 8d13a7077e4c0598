/*
 * Declares a control that lays out one month as a grid of days, with buttons and two drop lists
 * beside it. It keeps three dates apart: today, the one whose month is shown and the selected one.
 * The pointer comes in through OnPointer, a choice in a child list through OnItemChosen.
 */
#pragma once

#include <array>
#include <chrono>
#include <optional>

#include "pdf/form/controls/year_list.h"

// A month as people know it from the wall: weeks from Monday on, with buttons that turn the pages and lists
// of months and years.
class CPWL_Calendar final : public CPWL_Wnd {
 public:
  using Date = std::chrono::year_month_day;
  static constexpr float kWidth = 198, kHeight = 266;

  enum class Button : uint8_t { PreviousMonth, NextMonth, GoToToday, SelectToday };

  const char* GetClassName() const override { return "CPWL_Calendar"; }

  void SetToday(Date today);
  void SetShownDate(Date date);  // which is then selected
  Date GetShownDate() const { return shown_; }
  void Navigate(Button button);

  static int DaysInMonth(int year, int month);
  static int FirstWeekday(int year, int month);  // 0 Monday to 6 Sunday
  Date GetDateOfCell(int row, int column) const;
  struct Cell {
    int row, column;
  };
  std::optional<Cell> CellAtPoint(CJXQ_PointF point) const;
  CJXQ_FloatRect GetCellRect(Cell cell) const;
  CJXQ_FloatRect GetButtonRect(Button button) const;

  bool OnPointer(const PointerEvent& event) override;
  void OnItemChosen(CPWL_Wnd& list) override;

 protected:
  void CreateChildren(const CPWL_CreateParams& params) override;
  void RepositionChildren() override;
  void Draw(pdf::Canvas& canvas) override;

 private:
  void Release(CJXQ_PointF point);
  // Five rows would not do: 31 days from a Saturday (5) on reach over 5 + 31 = 36 cells, one more
  // than 5 * 7.
  static constexpr int kRows = 6, kColumns = 7;
  static constexpr int kButtons = 4;

  CPWL_DropList* OpenList() const;
  std::optional<Button> ButtonAt(CJXQ_PointF point) const;
  void ShowMonth(int year, int month);
  void CommitDate();
  CJXQ_FloatRect GridRect() const;
  // The day is left out, but the year counts: the same month of another year does not match.
  bool IsShownMonth(Date date) const {
    return date.year() == shown_.year() && date.month() == shown_.month();
  }
  void DrawDay(pdf::Canvas& canvas, Cell cell);
  void DrawButton(pdf::Canvas& canvas, Button button);

  pdf::CaptionText captions_;
  CPWL_DropList* year_list_ = nullptr;
  CPWL_DropList* month_list_ = nullptr;
  // Until they are set these hold month 0 and day 0, for which ok() is false.
  Date today_{}, shown_{}, selected_{};
  std::optional<Cell> hot_cell_;
  std::optional<Button> hot_button_, pressed_button_;
  bool pressed_ = false;
};
