#pragma once

#include "pdf/edit/text/typesetting.h"

// One of the texts that stand beside each other in a row, with the blanks behind it.
struct CTypeset::RowText {
  int begin = 0, end = 0;  // its words
  // The room that it has, and where its text stands in it, from the left edge of the plate.
  float left = 0, right = 0;
  bool keeps_end = false;  // rather than its beginning
  bool is_typed = false;   // some of it, since the row was on the page
  float width = 0, widest_word = 0;
  float hang = 0;  // by so much its other lines begin behind the first, as below the text of a list item
  int line = 0;    // its first one

  float StartOf(int index) const { return index > line ? left + hang : left; }
};
