// The events of `play` that change what pages show. kGuide shows them.

#include "host/command_line/page_edit_events.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>

#include "host/command_line/json.h"
#include "host/session/object_edits.h"
#include "host/session/table_edits.h"
#include "pdf/sdk/page_view.h"
#include "services/engine_context.h"

namespace host {
namespace {

using editors::PageAlignment;

// The words for "align" in both "change" and "arrange". DescribePageEditEvents lists them from
// here, so a new pair shows up in the help by itself.
constexpr std::pair<std::string_view, PageAlignment> kAlignments[] = {
    {"left", PageAlignment::Left},       {"centre", PageAlignment::Centre}, {"right", PageAlignment::Right},
    {"top", PageAlignment::Top},         {"middle", PageAlignment::Middle}, {"bottom", PageAlignment::Bottom},
    {"page-centre", PageAlignment::Both}};

// One of some words.
template <class Value, size_t kCount>
Value OneOf(EventReader& event, const char* name,
            const std::pair<std::string_view, Value> (&choices)[kCount]) {
  // The list of choices grows while the words are compared, so it is complete when none has
  // matched. "space": "up" fails with: "space" must be one of "across", "down".
  const std::string text = event.Text(name);
  std::string known;
  for (const auto& [word, value] : choices) {
    if (word == text) return value;
    known += (known.empty() ? "\"" : ", \"") + std::string(word) + '"';
  }
  throw Failure(std::string("\"") + name + "\" must be one of " + known);
}

// Like the other readers here, this takes what it needs from the event at once and returns a step
// that acts on a host later. The step holds copies, because it outlives the call and must not
// touch the EventReader.
Step ReadEdit(EventReader& event) {
  const bool points = event.Flag("points");
  return [=, off = event.Flag("off")](ScriptedHost& host) {
    // The switch belongs to the thread's engine context, not to the host, and is set before
    // editing is turned on or off. An event without "points" sets it back.
    GetThreadEngineContext()->Options().object_editor_switch = points;
    SetContentEditing(host, !off);
  };
}

// Fills in the fields that the event names and leaves the others of the ObjectEdit at their
// defaults. Wrong words fail while the event is read; what depends on the document, such as
// permission or whether the object exists, is tested in the step.
Step ReadChange(EventReader& event) {
  const int page = event.Page();
  const std::string what = event.Text("what");
  ObjectEdit edit;
  if (event.Has("move")) edit.move_by = event.Point("move");
  if (event.Has("resize")) edit.resize_to = event.Box("resize");
  if (event.Has("turn")) edit.turn_by = event.Fraction("turn");
  if (event.Has("mirror")) {
    const std::string mirror = event.Text("mirror");
    edit.mirror_horizontally = mirror == "left-right";
    edit.mirror_vertically = mirror == "top-bottom";
    // One word sets one of the two flags, so both being unset means that the word was neither.
    if (!edit.mirror_horizontally && !edit.mirror_vertically)
      throw Failure("\"mirror\" must be \"left-right\" or \"top-bottom\"");
  }
  if (event.Has("opacity")) edit.opacity = event.Fraction("opacity");
  if (event.Has("fill")) edit.fill = event.Color("fill");
  if (event.Has("stroke")) edit.stroke = event.Color("stroke");
  if (event.Has("line")) edit.line_width = event.Fraction("line");
  if (event.Has("order")) {
    const std::string order = event.Text("order");
    for (const std::string_view known : {"front", "back", "forward", "backward"}) {
      // Takes the literal from the list and not the local `order`, which is gone by the time the
      // step runs. A word that matches nothing leaves the field empty, which is caught below.
      if (order == known) edit.order = known;
    }
    if (edit.order.empty())
      throw Failure("\"order\" must be \"front\", \"back\", \"forward\" or \"backward\"");
  }
  // No count is asked for, as a dash pattern may have more or fewer lengths; the events with a
  // fixed list pass 4 here.
  if (event.Has("dashes")) edit.dashes = event.Numbers("dashes", {}, "lengths, [dash, gap, ...]");
  if (event.Has("cap")) {
    constexpr std::pair<std::string_view, pdf::LineCap> kCaps[] = {
        {"butt", pdf::LineCap::Butt}, {"round", pdf::LineCap::Round}, {"square", pdf::LineCap::Square}};
    edit.line_cap = OneOf(event, "cap", kCaps);
  }
  if (event.Has("join")) {
    constexpr std::pair<std::string_view, pdf::LineJoin> kJoins[] = {
        {"miter", pdf::LineJoin::Miter}, {"round", pdf::LineJoin::Round}, {"bevel", pdf::LineJoin::Bevel}};
    edit.line_join = OneOf(event, "join", kJoins);
  }
  if (event.Has("align")) edit.align = OneOf(event, "align", kAlignments);
  if (event.Has("clip")) edit.clip_to = event.Box("clip");
  // Read without asking first whether it is there: a missing flag is simply off.
  edit.remove_clip = event.Flag("unclip");
  if (event.Has("picture")) edit.picture = event.Text("picture");
  edit.remove = event.Flag("delete");
  return [=](ScriptedHost& host) {
    ExpectPermission(host);
    ExpectEditable(host, page);
    // EditObjects gives the number of objects that it changed, so 0 means that `what` fits nothing
    // on the page. The index counts from 0 and the message from 1: index 0 is named "page 1".
    if (EditObjects(host, page, what, edit) == 0)
      throw Failure("page " + std::to_string(page + 1) + " has no \"" + what + "\" to be changed");
  };
}

Step ReadPicture(EventReader& event) {
  // The captures are initialised when the step is made, so page, path and box come from the event
  // now; the picture's file is left to the step.
  return [page = event.Page(), path = event.Text("file"), box = event.Box("box")](ScriptedHost& host) {
    ExpectPermission(host);
    ExpectEditable(host, page);
    if (!AddPicture(host, page, path, box)) throw Failure(path + ": cannot be put on the page");
  };
}

Step ReadShape(EventReader& event) {
  constexpr std::pair<std::string_view, editors::Shape> kShapes[] = {{"line", editors::Shape::Line},
                                                                     {"rectangle", editors::Shape::Rectangle},
                                                                     {"ellipse", editors::Shape::Ellipse}};
  // The kind is turned into its enumerator here, so an unknown word fails before the step exists.
  return [page = event.Page(), shape = OneOf(event, "kind", kShapes),
          box = event.Box("box")](ScriptedHost& host) {
    ExpectPermission(host);
    ExpectEditable(host, page);
    if (!AddShape(host, page, shape, box)) throw Failure("the shape has no extent");
  };
}

Step ReadArrange(EventReader& event) {
  constexpr std::pair<std::string_view, bool> kDirections[] = {{"across", true}, {"down", false}};
  // Stays empty for "space", and that is how the step tells the two uses apart. `across` has a
  // meaning only then.
  std::optional<PageAlignment> alignment;
  bool across = false;
  // "space" goes first: an event that has both spaces the selection and its "align" is not read.
  // An event with neither ends in the "align" branch.
  if (event.Has("space")) {
    across = OneOf(event, "space", kDirections);
  } else {
    alignment = OneOf(event, "align", kAlignments);
  }
  return [=, on_page = event.Flag("on-page")](ScriptedHost& host) {
    // The event names no page, since it works on what is selected, so there is none to pass to
    // ExpectEditable.
    ExpectPermission(host);
    const bool is_done =
        alignment ? AlignSelection(host, *alignment, on_page) : SpaceSelection(host, across, on_page);
    if (!is_done) throw Failure("too little is selected to be arranged");
  };
}

// ---- Text ----

constexpr struct {
  // The name is both the event's key and what the help lists under "Properties of text".
  const char* name;
  // Set in the format's mask when the event has the key. It marks which fields count, so a row
  // needs the bit that belongs to the field its reader fills.
  uint32_t bit;
  // The readers capture nothing, which lets them become plain function pointers and the table a
  // constant. The key is handed in, so a reader need not repeat it.
  void (*read)(EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format);
} kTextFormats[] = {
    {"font", pdf::text_format::kFont,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.font_name = event.WideText(name);
     }},
    {"size", pdf::text_format::kFontSize,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.font_size = event.Fraction(name);
     }},
    {"ink", pdf::text_format::kColor,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.color = event.Color(name);
     }},
    {"highlight", pdf::text_format::kHighlight,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       // A highlight takes two fields, the switch and the colour; the single mask bit covers both.
       format.highlighted = true;
       format.highlight_color = event.Color(name);
     }},
    {"opacity", pdf::text_format::kOpacity,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       // Brings 0 to 1 onto 0 to 255 and cuts off the fraction: 0.5 gives 127, and 1 gives 255.
       // Values outside are clamped first, so 3 also gives 255.
       format.alpha = static_cast<int>(std::clamp(event.Fraction(name), 0.0f, 1.0f) * UINT8_MAX);
     }},
    {"bold", pdf::text_format::kBold,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       // "bold": false differs from leaving "bold" out: the key alone sets the mask bit, so false
       // takes boldness away, while a missing key leaves the text as it is. The same holds for
       // italic, underline and strike.
       format.bold = event.Flag(name);
     }},
    {"italic", pdf::text_format::kItalic,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.italic = event.Flag(name);
     }},
    {"underline", pdf::text_format::kUnderline,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.underline = event.Flag(name);
     }},
    {"strike", pdf::text_format::kStrikeOut,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.strike_out = event.Flag(name);
     }},
    {"script", pdf::text_format::kScript,  // 0 normal, 1 raised, 2 lowered
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.script_kind = event.Number(name);
     }},
    {"align", pdf::text_format::kAlignment,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       // These are the ways to set lines of text, with words of their own; the "align" of "change"
       // and "arrange" uses kAlignments instead.
       constexpr std::pair<std::string_view, int> kWords[] = {
           {"left", 0}, {"centre", 1}, {"right", 2}, {"justify", 3}, {"distribute", 4}};
       format.alignment = OneOf(event, name, kWords);
     }},
    {"line-spacing", pdf::text_format::kLineSpacing,  // in line heights
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.line_spacing = event.Fraction(name);
     }},
    {"letter-spacing", pdf::text_format::kCharSpace,
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.char_space = event.Fraction(name);
     }},
    {"width", pdf::text_format::kHorzScale,  // per cent
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.horz_scale = event.Fraction(name);
     }},
    {"list", pdf::text_format::kListKind,  // 0 none, 2 to 10 bullets, 13 to 18 numbers
     [](EventReader& event, const char* name, CJXQPDF_SectionTextFormat& format) {
       format.list_kind = event.Number(name);
     }},
};

// Serves both searching and replacing. Either way it prints a line for every hit that FindText
// returns.
Step ReadFind(EventReader& event) {
  const int page = event.Page();
  FindRequest request{
      .text = event.WideText("text"), .match_case = event.Flag("case"), .whole_words = event.Flag("words")};
  // Whether this is set decides between the two uses, so it must stay unset when the event has no
  // "replace".
  if (event.Has("replace")) request.replacement = event.WideText("replace");
  return [=](ScriptedHost& host) {
    // A mere search changes nothing and needs no permission. The page still has to be editable in
    // both cases.
    if (request.replacement) ExpectPermission(host);
    ExpectEditable(host, page);
    // A hit is a list of boxes and not a single one, so "boxes" is an array even where it holds
    // one.
    for (const std::vector<CJXQ_FloatRect>& boxes : host.FindText(page, request)) {
      std::string list;
      for (const CJXQ_FloatRect& box : boxes) list += (list.empty() ? "" : ", ") + JsonBox(box);
      std::puts(
          ("{\"found\": " + JsonString(request.text) + JsonField("boxes", "[" + list + "]") + "}").c_str());
    }
  };
}

// Goes through kTextFormats and lets the row of each key that the event has fill its field.
// {"size": 14, "bold": true} sets the bits kFontSize and kBold, and the format's other fields keep
// their defaults without counting.
Step ReadFormat(EventReader& event) {
  CJXQPDF_SectionTextFormat format;
  for (const auto& [name, bit, read] : kTextFormats) {
    if (!event.Has(name)) continue;
    format.mask |= bit;
    read(event, name, format);
  }
  // An event without a known key would ask for no change, so it is refused while it is read.
  if (format.mask == 0) throw Failure("it names no property of text");
  return [format](ScriptedHost& host) {
    // The text is whatever is selected when the step runs, so an earlier event has to have
    // selected it.
    if (!host.SetTextFormat(format)) throw Failure("no text is selected that could be changed");
  };
}

// ---- Tables ----

// What a command wants to know goes into its record.
constexpr struct {
  // The event's key, and also the word that is printed when the command is refused.
  const char* name;
  uint32_t bit;
  // Null for commands that need nothing but their name; ReadTableCommand then demands that the key
  // is true.
  void (*read)(EventReader& event, const char* name, TableCommandRecord& record);
} kTableCommands[] = {
    {"delete-table", editors::table_command::kDeleteTable, nullptr},
    {"delete-rows", editors::table_command::kDeleteRows, nullptr},
    {"delete-columns", editors::table_command::kDeleteColumns, nullptr},
    {"row-above", editors::table_command::kInsertRowAbove, nullptr},
    {"row-below", editors::table_command::kInsertRowBelow, nullptr},
    {"column-left", editors::table_command::kInsertColumnLeft, nullptr},
    {"column-right", editors::table_command::kInsertColumnRight, nullptr},
    {"merge", editors::table_command::kMergeCells, nullptr},
    {"split", editors::table_command::kSplitCells, nullptr},
    {"clear", editors::table_command::kClearContent, nullptr},
    {"clear-format", editors::table_command::kClearFormat, nullptr},
    {"colour", editors::table_command::kBackground,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // -1 takes the place of a colour when the background is to go. The word is compared first,
       // so "none" does not get to Color.
       record.background = event.Text(name) == "none" ? -1 : static_cast<int>(event.Color(name));
     }},
    {"borders", editors::table_command::kBorders,  // 0 none, 1 left, 2 bottom, 4 right, 8 top, 255 all ...
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // The values add up: 9 is left and top.
       record.border_kind = event.Number(name);
     }},
    {"align", editors::table_command::kAlignment,  // 1 top, 2 middle, 4 bottom; 8 left, 16 centre, 32 right
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // One value for each direction, added: 2 + 16 = 18 is the middle in both.
       record.alignment = event.Number(name);
     }},
    {"padding", editors::table_command::kPadding,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // The count of 4 is what makes the four indexes below valid. The order is left, bottom,
       // right, top, as in the boxes of the events.
       const std::vector<float> sides = event.Numbers(name, 4, "paddings, [left, bottom, right, top]");
       record.padding = {sides[0], sides[1], sides[2], sides[3]};
     }},
    {"row-height", editors::table_command::kRowHeight,  // 0: all the same
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.row_height = event.Fraction(name);
       // A height of 0 is no height but the request to make the rows equal, so the record gets
       // both the number and the flag.
       record.distribute_rows = record.row_height == 0;
     }},
    {"column-width", editors::table_command::kColumnWidth,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.column_width = event.Fraction(name);
       // As for rows: 0 spreads the columns evenly, and another number is the width itself.
       record.distribute_columns = record.column_width == 0;
     }},
    {"calculate", editors::table_command::kCalculate,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // As the guide has it, odd numbers work on rows and the next one on columns: 1 sums each
       // row, 2 each column.
       record.calculation = event.Number(name);
     }},
    {"font-size", editors::table_command::kTextStyle,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       // The record holds a whole text format. Its mask gets this one bit, so the size is all that
       // changes in the cells' text.
       record.text_format.mask = pdf::text_format::kFontSize;
       record.text_format.font_size = event.Fraction(name);
     }},
    {"new", editors::table_command::kInsertTable,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       const std::vector<float> place = event.Numbers(name, 4, "[left, top, rows, columns]");
       record.position = {place[0], place[1]};
       // Clamped as a float, since converting one that is too large for an int is undefined. A
       // fraction is cut off: 2.7 rows become 2.
       record.row_count = static_cast<int>(std::clamp(place[2], 0.0f, 1000.0f));
       record.column_count = static_cast<int>(std::clamp(place[3], 0.0f, 1000.0f));
     }},
};

// Finds the command among the keys, lets its row read a value if it takes one, and returns the
// step that applies it. The page, the table and the cells say where; the record says what.
Step ReadTableCommand(EventReader& event) {
  // Events count tables from 1 and the code from 0. Without "table" the first one is meant.
  const int page = event.Page(), table = event.Number("table", 1) - 1;
  // Stays empty when the event names no cells, which EditTable can tell from a range.
  std::optional<std::array<int, 4>> cells;
  if (event.Has("cells")) {
    const std::vector<float> numbers = event.Numbers("cells", 4, "[row, column, last row, last column]");
    cells.emplace();
    // The numbers are handed on as the event has them, with no 1 taken off as for the table. The
    // clamp keeps the conversion to int within range.
    std::ranges::transform(numbers, cells->begin(),
                           [](float number) { return static_cast<int>(std::clamp(number, 0.0f, 1e6f)); });
  }
  // The order of kTableCommands decides, not that of the event: with both "merge" and
  // "delete-rows" the rows are deleted and "merge" is passed over.
  const auto* const known =
      std::ranges::find_if(kTableCommands, [&](const auto& entry) { return event.Has(entry.name); });
  if (known == std::end(kTableCommands)) throw Failure("it names no command for a table");
  TableCommandRecord record(known->bit);
  if (known->read) {
    known->read(event, known->name, record);
  } else if (!event.Flag(known->name)) {
    throw Failure(std::string("\"") + known->name + "\" must be true");
  }
  // `known` is copied as a pointer; it leads into a constant table that lasts as long as the
  // program, so the step may still use it.
  return [=](ScriptedHost& host) {
    ExpectPermission(host);
    ExpectEditable(host, page);
    // Three outcomes: nothing if there is no such table to edit, false if the table refuses the
    // command, and true if it is done.
    const std::optional<bool> done = EditTable(host, page, table, cells, record);
    // Asked before the message about a missing table, which would mislead on a turned page. On
    // such a page this is the reason given, whatever the table's number.
    if (!done && host.OpenPage(page).PageViewGetRotationDegrees() != 0)
      throw Failure("page " + std::to_string(page + 1) + " is turned, so its tables can't be edited");
    if (!done)
      throw Failure("page " + std::to_string(page + 1) + " has no table " + std::to_string(table + 1));
    // A refusal is printed and not thrown, so the events after it still run.
    if (!*done)
      std::puts(("{\"refused\": " + JsonString(CJXQ_WideString::FromUTF8(known->name)) + "}").c_str());
  };
}

// Prints a line for each cell, so a table without cells prints nothing. Reading needs no
// permission to change the document, but the page must be editable.
Step ReadTables(EventReader& event) {
  return [page = event.Page()](ScriptedHost& host) {
    ExpectEditable(host, page);
    int number = 0;
    for (const auto& table : DescribeTables(host, page)) {
      // Raised before the cells are printed, so numbers start at 1, and a table without cells
      // still uses one up.
      ++number;
      for (const TableCellDescription& cell : table) {
        const std::string line =
            "{\"table\": " + std::to_string(number) + JsonField("row", std::to_string(cell.row)) +
            JsonField("column", std::to_string(cell.column)) +
            JsonField("rows", std::to_string(cell.row_span)) +
            JsonField("columns", std::to_string(cell.column_span)) + JsonField("box", JsonBox(cell.rect)) +
            JsonField("text", JsonString(cell.text));
        std::puts((line + "}").c_str());
      }
    }
  };
}

constexpr struct {
  // What "do" says in the event. FindPageEditEvent compares the whole word, so "table" and
  // "tables" do not get in each other's way.
  std::string_view name;
  ReadStep read;
} kPageEditEvents[] = {
    {"edit", ReadEdit},     {"change", ReadChange},      {"picture", ReadPicture},
    {"shape", ReadShape},   {"arrange", ReadArrange},    {"format", ReadFormat},
    {"tables", ReadTables}, {"table", ReadTableCommand}, {"find", ReadFind},
};

// For the reader of `pdfhost help play`; the names that it leaves out are added below.
constexpr std::string_view kGuide = R"(
These change what the pages show:

  {"do": "edit"}
      from now on, the mouse edits what the pages show; also "off": true
  {"do": "change", "page": 1, "what": "image 2", "move": [x, y]}
      "path" stands for all paths, "object" for all objects; also "resize": [left, bottom, right, top],
      "turn": degrees, "mirror": "left-right" or "top-bottom", "opacity": 0.5, "fill" and "stroke": "#rrggbb",
      "line": 2, "delete": true, "order": "front", "back", "forward" or "backward"
  {"do": "table", "page": 1, "table": 2, "cells": [1, 1, 2, 3], "merge": true}
      selects the cells from one row and column to others; then one of the commands below. These take a value
      in place of true: "colour": "#rrggbb" or "none"; "padding": [left, bottom, right, top]; "font-size": 9;
      "row-height" and "column-width": 30, or 0 for all the same; "new": [left, top, rows, columns];
      "borders": 0 none, 1 left, 2 bottom, 4 right, 8 top, 16 outside, 32 inside, 255 all;
      "align": the sum of 1 top, 2 middle or 4 bottom and 8 left, 16 centre or 32 right;
      "calculate": 1 sum, 3 average, 5 maximum, 7 minimum of each row, and one more for each column
  {"do": "tables", "page": 1}
      prints the cells of the tables
  {"do": "picture", "page": 1, "file": "seal.png", "box": [left, bottom, right, top]}
  {"do": "shape", "page": 1, "kind": "ellipse", "box": [left, bottom, right, top]}
      also "rectangle" and "line"; the lines of pages, not of notes
  {"do": "find", "page": 1, "text": "zebu"}
      prints where it stands; "replace": "gnu" changes it; "case": true, and "words": true for whole words
  {"do": "format", "size": 14, "bold": true}
      the selected text; its properties are below. "ink" and "highlight": "#rrggbb"; "width": per cent;
      "line-spacing": 1.5 lines; "script": 0 normal, 1 raised, 2 lowered; "list": 0 none, 2 to 10 bullets,
      13 to 18 numbers; "align": "left", "centre", "right", "justify" or "distribute"
  {"do": "arrange", "align": "left"}
      what the mouse has selected, in one of the ways below; or "space": "across" or "down"; "on-page": true
)";
// An event that is added to the table without being shown in the guide stops the build.
static_assert(ShowsAll(kGuide, kPageEditEvents));

}  // namespace

// Joins the guide with the names from the three tables, so a new command, property or alignment
// needs no change here.
std::string DescribePageEditEvents() {
  std::string alignments;
  // These are pairs and not rows with a `name`, so they are joined by hand.
  for (const auto& [name, alignment] : kAlignments)
    alignments.append(alignments.empty() ? "" : ", ").append(name);
  return std::string(kGuide) + "\nCommands for tables: " + JoinNames(kTableCommands) +
         "\nProperties of text: " + JoinNames(kTextFormats) + "\nAlignments: " + alignments;
}

// Steps call this when they run and not while the event is read, since it takes the opened
// document to answer. It throws, so whatever follows the call may rely on the permission.
void ExpectPermission(ScriptedHost& host) {
  if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
}

void ExpectEditable(ScriptedHost& host, int page) {
  // An empty reason means that the page can be edited; otherwise the reason itself becomes the
  // message.
  if (const std::string reason = WhyUneditable(host, page); !reason.empty()) throw Failure(reason);
}

// For steps that add something to pages: where the form makes the pages, there are none of the
// document's own to add to.
void ExpectOwnPages(ScriptedHost& host) {
  if (host.HasFormPages()) throw Failure("an XFA form lays out the pages, so nothing can be added to them");
}

void ExpectNotes(ScriptedHost& host) {
  // Tested first, so an XFA form is given as the reason even if notes are forbidden as well.
  // Permission to change the content is not asked for here; notes have their own.
  ExpectOwnPages(host);
  if (!MayAddNotes(host)) throw Failure("the document does not permit notes");
}

ReadStep FindPageEditEvent(std::string_view name) {
  const auto* const known =
      std::ranges::find(kPageEditEvents, name, [](const auto& entry) { return entry.name; });
  // Null tells the caller that the name is none of these events; it is no error here.
  return known == std::end(kPageEditEvents) ? nullptr : known->read;
}

}  // namespace host
