#pragma once

// How thick may a rule be? In points. What is thicker is a bar or an area.

namespace layout::thickest {

constexpr float kFineRule = 1.5f;     // struck through text, or one of two side by side
constexpr float kHairline = 2;        // filled, and one line in the coarse picture of a table
constexpr float kShortRule = 2.5f;    // of any length, such as the border of a low cell
constexpr float kPlainRule = 3;       // where nothing but its thickness is asked
constexpr float kSlenderRule = 3.5f;  // several times as long
constexpr float kLongRule = 6;        // however long it is
constexpr float kBorder = 9;          // where as many cross each other as in a table

}  // namespace layout::thickest
