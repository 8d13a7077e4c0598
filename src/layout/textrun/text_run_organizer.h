#pragma once

// A pass over the lines of a section that rewrites their runs, so that each run holds text that reads as one
// piece and looks the same. TextRunProcessor lists all passes; each goes over all lines before the next
// begins.
//
// An organizer is a class with nothing but its passes:
//
//   struct CJXQDFLR_TextRun_IntervalOrganizer {
//     static void Process(LineEdit& line);
//   };

#include <string_view>

#include "layout/basics/edition.h"
#include "layout/textrun/line_edit.h"

namespace layout {

enum class Organizes : uint8_t {
  kLines,
  kAnyGroup,  // of a section, such as a figure with its labels
};

struct CJXQDFLR_TextRunOrganizer {
  std::string_view name;  // what it did to a line, as an observer is told it
  void (*Process)(LineEdit& line);
  // Lines without any of these are left out. A pass must not change such a line.
  LineTraits acts_on = kAnyLine;
  Organizes organizes = Organizes::kLines;
  Editions editions = kBothEditions;
  bool in_reduced_analysis = true;  // see the option of that name
  bool needs_models = false;        // without any it is left out
};

}  // namespace layout
