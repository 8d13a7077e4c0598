// Plays the user of an application: clicks, keys and menus from a file, and prints what the engine asks for.
// kGuide shows the events. Those that change the text, objects and tables of pages are in
// page_edit_events.cpp.

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "base/ascii.h"
#include "base/base64.h"
#include "base/memory_stream.h"
#include "base/utf8.h"
#include "editors/form_fields/field_attributes.h"
#include "editors/page_objects/shape_object.h"
#include "host/command_line/event_reader.h"
#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/output_file.h"
#include "host/command_line/page_edit_events.h"
#include "host/command_line/png_writer.h"
#include "host/command_line/script_permission.h"
#include "host/command_line/verbs.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "host/session/stamps.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/controls/keys.h"

namespace host {
namespace {

// Writes a call as one JSON object with just the fields that the call carries. Pages count from 0
// in the call and from 1 in the output: page 0 prints as 1, and a negative page is left out.
void PrintCall(const HostCall& call, std::FILE* file) {
  std::string line = "{\"host\": \"" + std::string(call.what) + "\"";
  if (call.page >= 0) line += JsonField("page", std::to_string(call.page + 1));
  if (call.box) line += JsonField("box", JsonBox(*call.box));
  if (call.text) line += JsonField("text", JsonString(*call.text));
  if (call.html) line += JsonField("html", JsonString(CJXQ_WideString::FromUTF8(*call.html)));
  // Data that is valid UTF-8 goes out as readable text, anything else as base64. A file is printed
  // only if the call has no data.
  if (call.data && base::IsValidUtf8(*call.data)) {
    line += JsonField("data", JsonString(CJXQ_WideString::FromUTF8(*call.data)));
  } else if (call.data || call.file) {  // FDF may have another encoding
    line += JsonField("base64", "\"" + Base64Encode(call.data ? *call.data : *call.file) + "\"");
  }
  std::string items;
  for (const pdf::MenuItem& item : call.items) {
    items += (items.empty() ? "" : ", ") + JsonString(item.label);
  }
  // A call without items gets no field at all, not an empty list.
  if (!items.empty()) line += JsonField("items", "[" + items + "]");
  std::fputs((line + "}\n").c_str(), file);
}

// ---- Reading an event ----

constexpr struct {
  // The name as an event writes it, in exactly this case. DescribeEvents lists the same table, so
  // a new row shows up in the help by itself.
  std::string_view name;
  int key;
} kKeys[] = {
    {"Tab", pdf::key::kTab},       {"Enter", pdf::key::kEnter},         {"Escape", pdf::key::kEscape},
    {"Space", pdf::key::kSpace},   {"BackSpace", pdf::key::kBackSpace}, {"Delete", pdf::key::kDelete},
    {"Insert", pdf::key::kInsert}, {"Home", pdf::key::kHome},           {"End", pdf::key::kEnd},
    {"Left", pdf::key::kLeft},     {"Right", pdf::key::kRight},         {"Up", pdf::key::kUp},
    {"Down", pdf::key::kDown}};

// Tries the names of the table first, then takes a single capital letter as its own character
// code: "A" gives 65. "a", "1" and "tab" all end in the Failure.
int KeyNamed(const std::string& name) {
  for (const auto& [known, key] : kKeys) {
    if (known == name) return key;
  }
  if (name.size() == 1 && base::IsAsciiUpper(name[0])) return name[0];
  throw Failure("there is no key \"" + name + "\"");
}

// ---- The events ----

Step ReadClick(EventReader& event) {
  // Like the readers below, this one takes its fields now and returns a step that holds copies of
  // them. The EventReader is gone by the time the step runs, so a step must not refer to it.
  const ScriptedHost::Place place = event.Place();
  const pdf::EventFlags flags = event.KeyFlags();
  const int times = event.Number("times", 1);
  const auto button = event.Flag("right") ? ScriptedHost::Button::Right : ScriptedHost::Button::Left;
  return [=](ScriptedHost& host) {
    // Asked when the step runs, not when it is read, because an earlier event may have chosen the
    // tool that starts the editing of content.
    if (IsEditingContent(host)) ExpectEditable(host, place.page);
    // A count above 3 is passed on as 3, so "times": 5 clicks like "times": 3.
    host.Click(place.page, place.centre, flags, std::min(times, 3), button);
  };
}

Step ReadDrag(EventReader& event) {
  const int page = event.Page();
  const CJXQ_PointF from = event.Point("from"), to = event.Point("to");
  const pdf::EventFlags flags = event.KeyFlags();
  return [=](ScriptedHost& host) {
    if (IsEditingContent(host)) ExpectEditable(host, page);
    host.Drag(page, from, to, flags);
  };
}

Step ReadWheel(EventReader& event) {
  const ScriptedHost::Place place = event.Place();
  const int steps = event.Number("steps");
  return [=](ScriptedHost& host) { host.TurnWheel(place.page, place.centre, steps); };
}

Step ReadKey(EventReader& event) {
  // Bounds the loop in the step: "times": 50000 presses the key 10,000 times. With 0 or less the
  // loop doesn't run, and nothing is pressed.
  constexpr int kMaxTimes = 10'000;
  const int key = KeyNamed(event.Text("name")), times = std::min(event.Number("times", 1), kMaxTimes);
  const pdf::EventFlags flags = event.KeyFlags();
  return [=](ScriptedHost& host) {
    for (int i = 0; i < times; ++i) host.Press(key, flags);
  };
}

Step ReadType(EventReader& event) {
  return [text = event.WideText("text")](ScriptedHost& host) {
    // This event names no page, so the check is for permission alone, where a click or drag asks
    // about its page.
    if (IsEditingContent(host)) ExpectPermission(host);
    host.Type(text);
  };
}

Step ReadCompose(EventReader& event) {
  const std::u16string text = event.WideText("text");
  // Without "caret" it stands behind the last character. The default counts UTF-16 units, so a
  // character that needs a surrogate pair adds two.
  const int caret = event.Number("caret", static_cast<int>(text.size()));
  return [=](ScriptedHost& host) {
    if (IsEditingContent(host)) ExpectPermission(host);
    host.Compose(text, caret);
  };
}

// A pointer to a member function will do as a step: it is called on the host that the step is
// given.
Step ReadCommit(EventReader&) { return &ScriptedHost::Commit; }

// The order matters, because ReadTool adds the place of a name to pdf::ShapeTool::Line. "ellipse",
// at place 3, becomes Line + 3, so these names have to follow the order of that enumeration.
// DescribeEvents lists them too.
constexpr std::string_view kDrawingTools[] = {"line",    "rectangle",    "rounded rectangle",
                                              "ellipse", "polyline",     "polygon",
                                              "curve",   "closed curve", "freehand"};

// Finds the tool by name: single names first, then the shapes, then the notes. A name that none of
// them has fails while the file is read. Whether the document allows the tool is asked when the
// step runs.
Step ReadTool(EventReader& event) {
  const std::string name = event.Text("name");
  if (name == "text") return &ScriptedHost::ChooseTextTool;
  if (name == "new text") return [](ScriptedHost& host) { ChooseContentTool(host, ContentTool::NewText); };
  if (name == "paths") return [](ScriptedHost& host) { ChooseContentTool(host, ContentTool::Paths); };
  // Uses the same number as "typewriter", which is at place 2 of kNoteTools and so becomes 3; the
  // flag tells the two apart.
  if (name == "fill-in") {
    return [](ScriptedHost& host) {
      ExpectNotes(host);
      host.ChooseNoteTool(3, /*fill_in=*/true);
    };
  }
  const auto* const shape = std::ranges::find(kDrawingTools, name);
  if (shape != std::end(kDrawingTools)) {
    const int tool = static_cast<int>(pdf::ShapeTool::Line) + static_cast<int>(shape - kDrawingTools);
    // Drawing asks for permission, as typing into content does, whereas the note tools ask whether
    // notes can be added.
    return [tool](ScriptedHost& host) {
      ExpectPermission(host);
      host.ChooseDrawingTool(tool);
    };
  }
  constexpr std::string_view kNoteTools[] = {"note", "callout", "typewriter"};  // from 1
  const auto* const tool = std::ranges::find(kNoteTools, name);
  if (tool == std::end(kNoteTools)) throw Failure("there is no tool \"" + name + "\"");
  return [number = static_cast<int>(tool - kNoteTools) + 1](ScriptedHost& host) {
    ExpectNotes(host);
    host.ChooseNoteTool(number);
  };
}

Step ReadRewrite(EventReader& event) {
  return [page = event.Page()](ScriptedHost& host) {
    ExpectEditable(host, page);
    host.RewriteText(page);
  };
}

Step ReadMenu(EventReader& event) {
  // Puts the choice in a queue and opens nothing, so this event has to stand before the one that
  // brings up the menu.
  return [choice = event.WideText("choose")](ScriptedHost& host) { host.menu_choices.push_back(choice); };
}

Step ReadClipboard(EventReader& event) {
  // On the left the field of the event, which holds a path; on the right the name under which the
  // clipboard keeps the content of that file.
  constexpr std::pair<const char*, const char*> kFormats[] = {
      {"html", "HTML Format"}, {"rtf", "Rich Text Format"}, {"png", "PNG"}};
  std::map<std::string, std::string> formats;
  for (const auto& [name, format] : kFormats) {
    // The file is read together with the events, before any of them is played. A picture that a
    // "draw" event of the same run writes can't be picked up here.
    if (event.Has(name)) formats[format] = ReadWholeFile(event.Text(name));
  }
  // "text" may be left out beside a file, and the plain text is then empty. Without a file it is
  // asked for in any case.
  const std::u16string text =
      formats.empty() || event.Has("text") ? event.WideText("text") : std::u16string();
  return [=](ScriptedHost& host) {
    // Both parts are replaced, even by empty ones, so nothing from an earlier clipboard event
    // stays behind.
    host.clipboard = text;
    host.clipboard_formats = formats;
  };
}

Step ReadClock(EventReader& event) {
  const auto field = [&](const char* name) { return static_cast<uint16_t>(event.Number(name)); };
  pdf::LocalTime time;
  time.year = field("year");
  time.month = field("month");
  time.day = field("day");
  return [time](ScriptedHost& host) { host.now = time; };
}

// Serves "undo" and "redo" alike, which differ just in the two methods of the host. The step comes
// before the question whether there is more, so a plain event does exactly one, and "all" with
// three to undo does three. With nothing to undo, the method is still called once.
template <bool (ScriptedHost::*kStep)(), bool (ScriptedHost::*kHasMore)() const>
Step ReadHistory(EventReader& event) {
  return [all = event.Flag("all")](ScriptedHost& host) {
    do {
      (host.*kStep)();
    } while (all && (host.*kHasMore)());
  };
}

Step ReadClose(EventReader& event) {
  return [page = event.Page()](ScriptedHost& host) { host.ClosePage(page); };
}

Step ReadBookmark(EventReader& event) {
  return [title = event.WideText("title")](ScriptedHost& host) {
    if (!host.FollowBookmark(title))
      throw Failure("there is no bookmark \"" + CJXQ_WideString(title).UTF8Encode() + "\"");
  };
}

Step ReadWait(EventReader& event) {
  // A negative time counts as 0.
  return [time = std::max(event.Number("milliseconds"), 0)](ScriptedHost& host) { host.Wait(time); };
}

Step ReadPrint(EventReader&) {
  return [](ScriptedHost& host) { host.Print(); };
}

Step ReadAnswer(EventReader& event) {
  // Queued like the choice for a menu, so it has to stand before the event that makes the document
  // ask.
  return [answer = event.WideText("text")](ScriptedHost& host) { host.answers.push_back(answer); };
}

Step ReadPermit(EventReader& event) {
  return [target = event.WideText("target")](ScriptedHost& host) { host.permitted.insert(target); };
}

// The host calls this through write_png when it needs a picture as text. It works on a 32-bit
// copy, because the picture is const while WritePng takes over what it gets. The result is empty
// if the copy or the PNG can't be made.
std::string PngAsBase64(const CJXQ_DIBitmap& picture) {
  const std::unique_ptr<CJXQ_DIBitmap> opaque = picture.CloneAsFormat(DIB_Rgb32);
  CJXQ_MemoryStream file;
  if (!opaque || !WritePng(std::move(*opaque), file)) return {};
  return Base64Encode(base::AsText(file.GetBuffer()));
}

Step ReadDraw(EventReader& event) {
  const int page = event.Page(), scale = event.Number("scale", 1);
  // Checked while reading, so that a wrong scale ends the run before any event has been played.
  if (scale < 1) throw Failure("\"scale\" must be above 0");
  return [=, path = event.Text("to")](ScriptedHost& host) {
    CJXQ_DIBitmap picture = host.Draw(page, static_cast<float>(scale));
    // A picture without width is taken as the sign that none could be made for this size.
    if (picture.width() == 0) throw Failure("the page is too large to be drawn at this scale");
    WritePng(std::move(picture), path);
  };
}

// The properties of a field, in the order in which they are set.
Step ReadField(EventReader& event) {
  using Attribute = CVQZ_PDFFormBaseAttribute;
  // One entry for each property that the event has: its name, for the message of a refusal, and a
  // function that already holds the value. The step goes through them in the order of the calls of
  // add below.
  std::vector<std::pair<std::string, std::function<bool(Attribute&)>>> changes;
  // Reads the value at once through the given method of EventReader, and keeps it with its setter
  // for later. A property that the event lacks adds no entry, so the field keeps what it has.
  const auto add = [&](const char* name, auto read, auto set) {
    if (!event.Has(name)) return;
    changes.emplace_back(name,
                         [value = (event.*read)(name), set](Attribute& field) { return set(field, value); });
  };
  const std::u16string name = event.WideText("field");
  // Widgets count from 1 in the event and from 0 here: "widget": 2 becomes 1, and without it the
  // first one is meant.
  const int widget = event.Number("widget", 1) - 1;
  add("tip", &EventReader::WideText, [](Attribute& f, const std::u16string& v) { return f.SetToolTip(v); });
  add("required", &EventReader::Flag, [](Attribute& f, bool v) { return f.SetRequired(v); });
  add("readonly", &EventReader::Flag, [](Attribute& f, bool v) { return f.SetReadOnly(v); });
  add("fill", &EventReader::Color, [](Attribute& f, std::uint32_t v) { return f.SetFillColor(v); });
  add("border", &EventReader::Color, [](Attribute& f, std::uint32_t v) { return f.SetBorderColor(v); });
  add("line", &EventReader::Fraction, [](Attribute& f, float v) { return f.SetBorderWidth(v); });
  add("ink", &EventReader::Color, [](Attribute& f, std::uint32_t v) { return f.SetTextColor(v); });
  add("font", &EventReader::WideText, [](Attribute& f, const std::u16string& v) { return f.SetFontName(v); });
  add("size", &EventReader::Fraction, [](Attribute& f, float v) { return f.SetFontSize(v); });
  // Cut to whole degrees: 90.7 sets 90.
  add("turn", &EventReader::Fraction,
      [](Attribute& f, float v) { return f.SetRotation(static_cast<int>(v)); });
  // Only the attributes of a text field have this action. For any other kind of field the cast
  // gives null, and the event fails as refused.
  add("format", &EventReader::WideText, [](Attribute& f, const std::u16string& v) {
    auto* const text = dynamic_cast<CVQZ_PDFFormTextFieldAttribute*>(&f);
    return text && text->actions.format.SetScript(v);
  });
  add("rename", &EventReader::WideText, [](Attribute& f, const std::u16string& v) {
    bool conflict = false;
    return f.SetFieldName(v, conflict);
  });
  return [=](ScriptedHost& host) {
    // Looked up when the step runs, since earlier events may have changed the form. A missing
    // widget and one that gives no valid attributes end in the same message.
    const CJXQPDF_Dictionary* const dictionary = host.FindWidget(name, widget);
    const auto attribute =
        dictionary ? editors::MakeFieldAttribute({host.ShareEnvironment(), *dictionary}) : nullptr;
    if (!attribute || !attribute->IsValid()) throw Failure("the field cannot be changed, or is not there");
    // Stops at the first refusal, with the properties before it already set. The Failure also
    // leaves RunPlay before SaveOutput, so this half-changed state isn't saved.
    for (const auto& [what, set] : changes) {
      if (!set(*attribute)) throw Failure("the field refuses its \"" + what + "\"");
    }
  };
}

// Holds what a stamp event says, in one form for all kinds. AddStamp takes what a kind has a use
// for and passes over the rest: a header, for one, takes no notice of the opacity or the turn.
struct StampLook {
  editors::PageRange pages = {};
  std::u16string text = {};
  editors::TextStyle style = {};
  float margin = 36, turn = 0, opacity = 1;
  int rows = 0;              // of copies that fill the page
  bool fixed = false;        // printed in one size whatever the paper
  std::optional<float> gap;  // between copies that do so in a grid
};

// Helps AddStamp to explain a failure. Pages count from 0 here; a range behind the last page gives
// false, as does a document without pages.
bool HasPageIn(const editors::PageRange& range, const ScriptedHost& host) {
  for (int page = 0; page < host.CountPages(); ++page) {
    if (PageRangeContains(range, page)) return true;
  }
  return false;
}

// Turns the look into the settings of one of three editors and hands them over. The two checks
// come first, so that a document that can't be changed fails with its own reason.
void AddStamp(ScriptedHost& host, const std::string& kind, const StampLook& look, bool replace) {
  ExpectPermission(host);
  ExpectOwnPages(host);
  Stamps& stamps = host.GetStamps();
  // Generic, because each editor has its own type of settings. The reason for a failure is sought
  // afterwards, from the settings to the pages: good text for pages 9 to 12 of a document with 3
  // pages gives "there are no such pages".
  const auto add = [&](auto& editor, const auto& settings) {
    const bool is_done = replace ? editor.ReplacePageElements(settings) : editor.AddPageElements(settings);
    if (is_done) return;
    // 0 means that the settings have nothing wrong with them. Anything else is put down to the
    // text, which is either empty or has characters that no font offers.
    const bool is_usable = editor.CheckSettings(settings) == 0;
    throw Failure("no " + kind + " can be made: " +
                  (!is_usable && look.text.empty() ? "the text is empty"
                   : !is_usable                    ? "no font has all characters of the text"
                   : !HasPageIn(look.pages, host)
                       ? "there are no such pages"
                       : "the content of a page is too large or nested too deeply"));
  };
  if (kind == "watermark") {
    editors::WatermarkSettings settings{.pages = look.pages, .text = look.text, .style = look.style};
    settings.rotation = look.turn;
    settings.fixed_print = look.fixed;
    if (look.rows > 0) settings.tiling = editors::Tiling::Rows, settings.rows = look.rows;
    // Comes after the rows and so wins over them: "rows": 3 with "gap": 20 makes a grid, with the
    // same gap both ways.
    if (look.gap) settings.tiling = editors::Tiling::Grid, settings.interval = {*look.gap, *look.gap};
    settings.opacity = look.opacity;
    add(stamps.watermarks, settings);
  } else if (kind == "background") {
    editors::BackgroundSettings settings{.pages = look.pages};
    // The look has colours as bytes and a background takes fractions: 255 becomes 1, and 51
    // becomes 0.2.
    for (int i = 0; i < 3; ++i) settings.color[i] = static_cast<float>(look.style.color[i]) / UINT8_MAX;
    settings.opacity = look.opacity;
    add(stamps.backgrounds, settings);
  } else {
    editors::HeaderFooterSettings settings{.pages = look.pages, .style = look.style};
    using Slot = editors::HeaderFooterSettings::Slot;
    // Headers and footers share an editor and differ just in the slot that gets the text, the
    // middle one at the top or the bottom.
    settings.slots[kind == "header" ? Slot::HeaderCentre : Slot::FooterCentre] = {{.text = look.text}};
    settings.margin_top = settings.margin_bottom = look.margin;
    add(stamps.headers, settings);
  }
}

Step ReadStamp(EventReader& event) {
  const std::string kind = event.Text("kind");
  // Refused while reading, and AddStamp relies on it: its last branch takes whatever is neither a
  // watermark nor a background for a header or footer.
  if (kind != "watermark" && kind != "background" && kind != "header" && kind != "footer")
    throw Failure("there is no kind \"" + kind + "\"");
  // Returns before the fields of the look are asked for, so any that stand beside "remove" are
  // left for FailIfMore.
  if (event.Flag("remove")) {
    return [kind](ScriptedHost& host) {
      ExpectPermission(host);
      Stamps& stamps = host.GetStamps();
      if (kind == "watermark") stamps.watermarks.RemoveAllPageElements();
      if (kind == "background") stamps.backgrounds.RemoveAllPageElements();
      // One editor holds both, so removing the headers takes the footers away too, and the other
      // way round.
      if (kind == "header" || kind == "footer") stamps.headers.RemoveAllPageElements();
    };
  }
  StampLook look;
  look.style.font_name = u"Helvetica";
  // A background has no text, so the field isn't asked for there.
  if (kind != "background") look.text = event.WideText("text");
  if (event.Has("size")) look.style.size = event.Fraction("size");
  if (event.Has("color")) {
    // Each part is clamped before it becomes a byte, because converting a float outside that range
    // is undefined in C++. 300 becomes 255, -5 becomes 0, and 127.9 is cut to 127.
    const std::vector<float> color = event.Numbers("color", 3, "a colour, [red, green, blue]");
    for (int i = 0; i < 3; ++i)
      look.style.color[i] = static_cast<uint8_t>(std::clamp(color[i], 0.0f, 255.0f));
  }
  look.fixed = event.Flag("fixed");
  look.style.bold = event.Flag("bold");
  look.style.italic = event.Flag("italic");
  look.style.underline = event.Flag("underline");
  if (event.Has("font")) look.style.font_name = event.WideText("font");
  if (event.Has("margin")) look.margin = event.Fraction("margin");
  if (event.Has("turn")) look.turn = event.Fraction("turn");
  if (event.Has("opacity")) look.opacity = event.Fraction("opacity");
  look.rows = event.Number("rows", 0);
  if (event.Has("gap")) look.gap = event.Fraction("gap");
  if (event.Has("first")) look.pages.first_number = event.Number("first");
  if (event.Has("last")) look.pages.last_number = event.Number("last");
  return [=, replace = event.Flag("replace")](ScriptedHost& host) { AddStamp(host, kind, look, replace); };
}

constexpr struct {
  // What "do" has to say for this event. A new event needs a row here and its lines in kGuide.
  std::string_view name;
  // A plain function pointer, which lets the table be constexpr and has the type that
  // FindPageEditEvent returns, so ReadEvent can treat both sources alike.
  Step (*read)(EventReader&);
} kEvents[] = {
    {"click", ReadClick},
    {"drag", ReadDrag},
    {"wheel", ReadWheel},
    {"key", ReadKey},
    {"type", ReadType},
    {"compose", ReadCompose},
    {"commit", ReadCommit},
    {"tool", ReadTool},
    {"rewrite", ReadRewrite},
    {"menu", ReadMenu},
    {"clipboard", ReadClipboard},
    {"clock", ReadClock},
    {"undo", ReadHistory<&ScriptedHost::Undo, &ScriptedHost::CanUndo>},
    {"redo", ReadHistory<&ScriptedHost::Redo, &ScriptedHost::CanRedo>},
    {"close", ReadClose},
    {"bookmark", ReadBookmark},
    {"wait", ReadWait},
    {"print", ReadPrint},
    {"answer", ReadAnswer},
    {"permit", ReadPermit},
    {"draw", ReadDraw},
    {"field", ReadField},
    {"stamp", ReadStamp},
};

// For the reader of `pdfhost help play`.
constexpr std::string_view kGuide = R"(
EVENTS may have these lines. Points and boxes are in the coordinates of the page.

  {"do": "click", "page": 1, "at": [x, y]}
      also "right", "shift", "ctrl" and "alt": true, and "times": 2
  {"do": "click", "field": "order.total"}
      in its middle; "widget": 2 for its second place
  {"do": "drag", "page": 1, "from": [x, y], "to": [x, y]}
  {"do": "wheel", "page": 1, "at": [x, y], "steps": -1}
  {"do": "key", "name": "Tab", "shift": true}
      also "times"; a capital letter, or one of the keys below
  {"do": "type", "text": "Zebu"}
      a line feed is Enter
  {"do": "compose", "text": "zh", "caret": 2}
      what an input method shows until the text is typed
  {"do": "commit"}
      leaves the field or text
  {"do": "tool", "name": "text"}
      clicks and keys go to the text of pages; "new text" makes texts, and "paths" selects only these;
      "note", "callout" and "typewriter" make such notes; "fill-in" types into the blanks of a printed form;
      the shapes below are drawn on the page
  {"do": "rewrite", "page": 1}
      opens every text box and writes it back
  {"do": "menu", "choose": "Paste"}
      answers the next menu
  {"do": "clipboard", "text": "Zebu"}
      also files: "html", "rtf" and "png"
  {"do": "clock", "year": 2024, "month": 3, "day": 7}
  {"do": "undo"}
  {"do": "redo"}
      one step; with "all": true as many as there are
  {"do": "close", "page": 1}
  {"do": "bookmark", "title": "Sources"}
  {"do": "wait", "milliseconds": 1000}
      while the timers of scripts run
  {"do": "print"}
      runs what the document wants done then
  {"do": "answer", "text": "Yes"}
      answers the next question, message or file dialog
  {"do": "permit", "target": "http://host/form"}
      the document may reach that address or file
  {"do": "draw", "page": 1, "scale": 2, "to": "OUT.png"}
  {"do": "field", "field": "order.total", "tip": "In euros"}
      also "widget"; "required" and "readonly": true; "fill", "border" and "ink": "#rrggbb"; "line": 2;
      "font": "Arial"; "size": 10; "turn": degrees; "format": a script; "rename": "sum"
  {"do": "stamp", "kind": "watermark", "text": "DRAFT"}
      on all pages; also "background", "header" and "footer"; "size": 48, "color": [255, 0, 0], "margin": 36,
      "turn": degrees, "opacity": 0.5, "first" and "last": pages, "font": "Arial", "bold", "italic" and
      "underline": true, "fixed": true for an annotation, "rows": 3 and "gap": 20 for copies, "replace": true,
      or "remove": true in place of a text
)";
// Compares the guide with the table at compile time, so the two can't drift apart unnoticed.
static_assert(ShowsAll(kGuide, kEvents));

// Turns one line into a step without playing it. Names are looked up in kEvents first, so a name
// that page_edit_events.cpp also had would mean the event here. A null reader after both lookups
// is an unknown name.
Step ReadEvent(const std::string& line, ScriptedHost& host) {
  EventReader event(line, host);
  const std::string name = event.Text("do");
  const auto* const known =
      std::ranges::find(kEvents, std::string_view(name), [](const auto& entry) { return entry.name; });
  const ReadStep read = known != std::end(kEvents) ? known->read : FindPageEditEvent(name);
  if (!read) throw Failure("there is no event \"" + name + "\"");
  Step step = read(event);
  // Has to come after the reader, which by then has asked for the fields it knows.
  event.FailIfMore();
  return step;
}

// All of them before the first is played.
std::vector<Step> ReadEvents(const std::string& path, ScriptedHost& host) {
  std::istringstream file(ReadWholeFile(path));
  std::vector<Step> steps;
  std::string line;
  // Counts blank lines as well, so that the number in a message is the one an editor shows.
  for (int number = 1; std::getline(file, line); ++number) {
    // Passes over blank lines, also those that hold just the carriage return of a Windows line
    // end.
    if (line.find_first_not_of(" \t\r") == std::string::npos) continue;
    try {
      steps.push_back(ReadEvent(line, host));
    } catch (const Failure& failure) {
      // Puts the place in front of the reason: an unknown name in the fourth line gives the path,
      // then ":4: there is no event" and the name.
      throw Failure(path + ":" + std::to_string(number) + ": " + failure.what());
    }
  }
  return steps;
}

}  // namespace

// Builds the help from the tables that the readers search, so the keys and shapes it lists are
// those that they accept.
std::string DescribeEvents() {
  std::string shapes;
  for (const std::string_view shape : kDrawingTools) shapes.append(shapes.empty() ? "" : ", ").append(shape);
  return std::string(kGuide) + DescribePageEditEvents() + "\nKeys: " + JoinNames(kKeys) +
         "\nShapes: " + shapes + '\n';
}

// The operands are the document, the file of events and the output, in this order. The host gets
// its picture writer, path and script permission before OpenDocument, since a document may run
// scripts as it opens.
void RunPlay(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  const std::string& output = arguments.Operands()[2];
  // With "-" as output the calls go to the error stream, which keeps standard output free of them.
  std::FILE* const calls = output == "-" ? stderr : stdout;
  ScriptedHost host(opened.Document(), [&](const HostCall& call) { PrintCall(call, calls); });
  host.write_png = PngAsBase64;
  host.document_path = CJXQ_WideString::FromUTF8(std::filesystem::absolute(arguments.Operands()[0]).string());
  AllowScripts(host);
  host.OpenDocument();
  // The whole file is read before the loop begins, so a mistake in its last line stops the run
  // with no step played, though the document has been opened by then.
  for (const Step& step : ReadEvents(arguments.Operands()[1], host)) {
    LeaveCopyOfProcess();
    step(host);
  }
  // Reached only when each step has run to its end. A Failure in one of them leaves the function
  // earlier, and no output is saved.
  SaveOutput(host, opened, output);
}

}  // namespace host
