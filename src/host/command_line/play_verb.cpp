// Plays the user of an application: clicks, keys and menus from a file, and prints what the engine asks for.
//
//   {"do": "click", "page": 1, "at": [x, y]}             also "right", "shift", "ctrl", "alt": true
//   {"do": "click", "field": "order.total"}              in its middle; "widget": 2 for its second place
//   {"do": "drag", "page": 1, "from": [x, y], "to": [x, y]}
//   {"do": "wheel", "page": 1, "at": [x, y], "steps": -1}
//   {"do": "key", "name": "Tab", "shift": true}          also "times"; names as in kKeys, or a capital letter
//   {"do": "type", "text": "Zebu"}                       a line feed is Enter
//   {"do": "compose", "text": "zh", "caret": 2}          what an input method shows until the text is typed
//   {"do": "commit"}                                     leaves the field or text
//   {"do": "tool", "name": "text"}                       clicks and keys go to the text of pages; "note",
//                                                        "callout" and "typewriter" make such notes, and
//                                                        "fill-in" types into the blanks of a printed form;
//                                                        "line", "rectangle", "ellipse" and other shapes
//                                                        (kDrawingTools) are drawn on the page
//   {"do": "rewrite", "page": 1}                         opens every text box and writes it back
//   {"do": "menu", "choose": "Paste"}                    answers the next menu
//   {"do": "clipboard", "text": "Zebu"}                  also "html", "rtf" and "png": files with that
//   content
//   {"do": "clock", "year": 2024, "month": 3, "day": 7}
//   {"do": "undo"}, {"do": "redo"}                       one step; with "all": true as many as there are
//   {"do": "close", "page": 1}
//   {"do": "bookmark", "title": "Sources"}
//   {"do": "wait", "milliseconds": 1000}                 while the timers of scripts run
//   {"do": "print"}                                      runs what the document wants done then
//   {"do": "answer", "text": "Yes"}                      answers the next question, message or file dialog
//   {"do": "permit", "target": "http://host/form"}       the document may reach that address or file
//   {"do": "draw", "page": 1, "scale": 2, "to": "OUT.png"}
//   {"do": "edit"}                                       from now on, the mouse edits what the pages show;
//   also "off": true
//   {"do": "change", "page": 1, "what": "image 2", "move": [x, y]}
//                                                        "path" stands for all paths, "object" for all
//                                                        objects; also "resize": [left, bottom, right, top],
//                                                        "turn": degrees, "mirror": "left-right" or
//                                                        "top-bottom", "opacity": 0.5, "fill" and "stroke":
//                                                        "#rrggbb", "line": 2, "delete": true, "order":
//                                                        "front", "back", "forward" or "backward"
//   {"do": "table", "page": 1, "table": 2, "cells": [1, 1, 2, 3], "merge": true}
//                                                        selects the cells from one row and column to others;
//                                                        then one of the commands in kTableCommands
//   {"do": "tables", "page": 1}                          prints the cells of the tables
//   {"do": "field", "field": "order.total", "tip": "In euros"}
//                                                        also "widget", "required" and "readonly": true,
//   "fill", "border" and "ink": "#rrggbb", "line": 2,    "font": "Arial", "size": 10, "turn": degrees,
//   "format": a script, "rename": "sum"
//   {"do": "stamp", "kind": "watermark", "text": "DRAFT"}
//                                                        on all pages; also "background", "header", "footer";
//   "size": 48, "color": [255, 0, 0], "margin": 36,      "turn": degrees, "opacity": 0.5, "first" and "last":
//   pages, "font": "Arial", "bold", "italic" and "underline": true, "fixed": true for an annotation,
//   "rows": 3 and "gap": 20 for copies, "replace": true, or "remove": true in place of a text

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <nlohmann/json.hpp>
#include <set>
#include <string>
#include <vector>

#include "base/base64.h"
#include "base/memory_stream.h"
#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/png_writer.h"
#include "host/command_line/script_permission.h"
#include "host/command_line/verbs.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "host/session/stamps.h"
#include "host/session/table_edits.h"
#include "officecomp/form_fields/field_attributes.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/page_objects/shape_object.h"

namespace host {
namespace {

using Json = nlohmann::json;
using Step = std::function<void(ScriptedHost&)>;

void PrintCall(const HostCall& call) {
  std::string line = "{\"host\": \"" + std::string(call.what) + "\"";
  if (call.page >= 0) line += JsonField("page", std::to_string(call.page + 1));
  if (call.box) line += JsonField("box", JsonBox(*call.box));
  if (call.text) line += JsonField("text", JsonString(*call.text));
  if (call.html) line += JsonField("html", JsonString(CJXQ_WideString::FromUTF8(*call.html)));
  if (call.data) line += JsonField("data", JsonString(CJXQ_WideString::FromUTF8(*call.data)));
  std::string items;
  for (const pdf::MenuItem& item : call.items) {
    items += (items.empty() ? "" : ", ") + JsonString(item.label);
  }
  if (!items.empty()) line += JsonField("items", "[" + items + "]");
  std::puts((line + "}").c_str());
}

// ---- Reading an event ----

// One event, whose members are asked for by name. Whatever is missing or wrong is a Failure, and so is a
// member that nobody has asked for.
class EventReader {
 public:
  EventReader(const std::string& line, ScriptedHost& host) : host_(host) {
    event_ = Json::parse(line, nullptr, /*allow_exceptions=*/false);
    if (!event_.is_object()) throw Failure("not a JSON object");
  }

  std::string Text(const char* name) {
    const Json& value = Get(name);
    if (!value.is_string()) throw Failure(std::string("\"") + name + "\" must be a text");
    return value.get<std::string>();
  }
  std::u16string WideText(const char* name) { return CJXQ_WideString::FromUTF8(Text(name)); }

  int Number(const char* name) {
    const Json& value = Get(name);
    if (!value.is_number_integer() || value.get<double>() < -1e6 || value.get<double>() > 1e6)
      throw Failure(std::string("\"") + name + "\" must be a whole number");
    return value.get<int>();
  }
  int Number(const char* name, int otherwise) { return event_.contains(name) ? Number(name) : otherwise; }

  bool Flag(const char* name) {
    if (!event_.contains(name)) return false;
    const Json& value = Get(name);
    if (!value.is_boolean()) throw Failure(std::string("\"") + name + "\" must be true or false");
    return value.get<bool>();
  }
  pdf::EventFlags KeyFlags() {
    return (Flag("shift") ? pdf::kShiftKey : 0) | (Flag("ctrl") ? pdf::kCtrlKey : 0) |
           (Flag("alt") ? pdf::kAltKey : 0);
  }

  int Page() {
    const int page = Number("page");
    if (page < 1 || page > host_.CountPages()) throw Failure("there is no page " + std::to_string(page));
    return page - 1;
  }

  CJXQ_PointF Point(const char* name) {
    const std::vector<float> numbers = Numbers(name, 2, "a point, [x, y]");
    return {numbers[0], numbers[1]};
  }
  CJXQ_FloatRect Box(const char* name) {
    const std::vector<float> numbers = Numbers(name, 4, "a box, [left, bottom, right, top]");
    return CJXQ_FloatRect::FromCorners(numbers[0], numbers[1], numbers[2], numbers[3]);
  }
  float Fraction(const char* name) {
    const Json& value = Get(name);
    if (!value.is_number()) throw Failure(std::string("\"") + name + "\" must be a number");
    return value.get<float>();
  }
  std::uint32_t Colour(const char* name) {
    const std::string text = Text(name);
    std::uint32_t rgb = 0;
    const char* const end = text.data() + text.size();
    if (text.size() != 7 || text[0] != '#' || std::from_chars(text.data() + 1, end, rgb, 16).ptr != end)
      throw Failure(std::string("\"") + name + "\" must be a colour, \"#rrggbb\"");
    return rgb;
  }
  std::vector<float> Numbers(const char* name, size_t count, const char* what) {
    const Json& value = Get(name);
    const auto is_number = [](const Json& each) { return each.is_number(); };
    if (!value.is_array() || value.size() != count || !std::ranges::all_of(value, is_number))
      throw Failure(std::string("\"") + name + "\" must be " + what);
    return value.get<std::vector<float>>();
  }

  bool Has(const char* name) const { return event_.contains(name); }

  // A point on a page, or the middle of a field.
  ScriptedHost::Place Place() {
    if (!event_.contains("field")) {
      const int page = Page();
      return {page, Point("at")};
    }
    const std::string name = Text("field");
    const auto place = host_.FindField(CJXQ_WideString::FromUTF8(name), Number("widget", 1) - 1);
    if (!place) throw Failure("there is no field \"" + name + "\"");
    return *place;
  }

  void FailIfMore() const {
    for (const auto& [name, value] : event_.items()) {
      if (!asked_.contains(name)) throw Failure("\"" + name + "\" has no meaning here");
    }
  }

 private:
  const Json& Get(const char* name) {
    if (!event_.contains(name)) throw Failure(std::string("\"") + name + "\" is missing");
    asked_.insert(name);
    return event_[name];
  }

  ScriptedHost& host_;
  Json event_;
  std::set<std::string, std::less<>> asked_;
};

int KeyNamed(const std::string& name) {
  constexpr std::pair<std::string_view, int> kKeys[] = {
      {"Tab", pdf::key::kTab},       {"Enter", pdf::key::kEnter},         {"Escape", pdf::key::kEscape},
      {"Space", pdf::key::kSpace},   {"BackSpace", pdf::key::kBackSpace}, {"Delete", pdf::key::kDelete},
      {"Insert", pdf::key::kInsert}, {"Home", pdf::key::kHome},           {"End", pdf::key::kEnd},
      {"Left", pdf::key::kLeft},     {"Right", pdf::key::kRight},         {"Up", pdf::key::kUp},
      {"Down", pdf::key::kDown}};
  for (const auto& [known, key] : kKeys) {
    if (known == name) return key;
  }
  if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z') return name[0];
  throw Failure("there is no key \"" + name + "\"");
}

// ---- The events ----

Step ReadClick(EventReader& event) {
  const ScriptedHost::Place place = event.Place();
  const pdf::EventFlags flags = event.KeyFlags();
  const int times = event.Number("times", 1);
  const auto button = event.Flag("right") ? ScriptedHost::Button::Right : ScriptedHost::Button::Left;
  return [=](ScriptedHost& host) { host.Click(place.page, place.centre, flags, std::min(times, 2), button); };
}

Step ReadDrag(EventReader& event) {
  const int page = event.Page();
  const CJXQ_PointF from = event.Point("from"), to = event.Point("to");
  const pdf::EventFlags flags = event.KeyFlags();
  return [=](ScriptedHost& host) { host.Drag(page, from, to, flags); };
}

Step ReadWheel(EventReader& event) {
  const ScriptedHost::Place place = event.Place();
  const int steps = event.Number("steps");
  return [=](ScriptedHost& host) { host.TurnWheel(place.page, place.centre, steps); };
}

Step ReadKey(EventReader& event) {
  constexpr int kMostTimes = 10'000;
  const int key = KeyNamed(event.Text("name")), times = std::min(event.Number("times", 1), kMostTimes);
  const pdf::EventFlags flags = event.KeyFlags();
  return [=](ScriptedHost& host) {
    for (int i = 0; i < times; ++i) host.Press(key, flags);
  };
}

Step ReadType(EventReader& event) {
  return [text = event.WideText("text")](ScriptedHost& host) { host.Type(text); };
}

Step ReadCompose(EventReader& event) {
  const std::u16string text = event.WideText("text");
  const int caret = event.Number("caret", static_cast<int>(text.size()));
  return [=](ScriptedHost& host) { host.Compose(text, caret); };
}

Step ReadCommit(EventReader&) { return &ScriptedHost::Commit; }

Step ReadTool(EventReader& event) {
  const std::string name = event.Text("name");
  if (name == "text") return &ScriptedHost::ChooseTextTool;
  if (name == "fill-in") return [](ScriptedHost& host) { host.ChooseNoteTool(3, /*fill_in=*/true); };
  constexpr std::string_view kDrawingTools[] = {"line",    "rectangle",    "rounded rectangle",
                                                "ellipse", "polyline",     "polygon",
                                                "curve",   "closed curve", "freehand"};
  const auto* const shape = std::ranges::find(kDrawingTools, name);
  if (shape != std::end(kDrawingTools)) {
    const int tool = static_cast<int>(pdf::ShapeTool::Line) + static_cast<int>(shape - kDrawingTools);
    return [tool](ScriptedHost& host) {
      if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
      host.ChooseDrawingTool(tool);
    };
  }
  constexpr std::string_view kNoteTools[] = {"note", "callout", "typewriter"};  // from 1
  const auto* const tool = std::ranges::find(kNoteTools, name);
  if (tool == std::end(kNoteTools)) throw Failure("there is no tool \"" + name + "\"");
  return
      [number = static_cast<int>(tool - kNoteTools) + 1](ScriptedHost& host) { host.ChooseNoteTool(number); };
}

Step ReadRewrite(EventReader& event) {
  return [page = event.Page()](ScriptedHost& host) { host.RewriteText(page); };
}

Step ReadMenu(EventReader& event) {
  return [choice = event.WideText("choose")](ScriptedHost& host) { host.menu_choices.push_back(choice); };
}

std::string ContentOf(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw Failure(path + ": cannot be read");
  return {std::istreambuf_iterator<char>(file), {}};
}

Step ReadClipboard(EventReader& event) {
  constexpr std::pair<const char*, const char*> kFormats[] = {
      {"html", "HTML Format"}, {"rtf", "Rich Text Format"}, {"png", "PNG"}};
  std::map<std::string, std::string> formats;
  for (const auto& [name, format] : kFormats) {
    if (event.Has(name)) formats[format] = ContentOf(event.Text(name));
  }
  const std::u16string text =
      formats.empty() || event.Has("text") ? event.WideText("text") : std::u16string();
  return [=](ScriptedHost& host) {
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

template <bool (ScriptedHost::*kStep)()>
Step ReadHistory(EventReader& event) {
  return [all = event.Flag("all")](ScriptedHost& host) {
    while ((host.*kStep)() && all) continue;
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
  return [time = std::max(event.Number("milliseconds"), 0)](ScriptedHost& host) { host.Wait(time); };
}

Step ReadPrint(EventReader&) {
  return [](ScriptedHost& host) { host.Print(); };
}

Step ReadAnswer(EventReader& event) {
  return [answer = event.WideText("text")](ScriptedHost& host) { host.answers.push_back(answer); };
}

Step ReadPermit(EventReader& event) {
  return [target = event.WideText("target")](ScriptedHost& host) { host.permitted.insert(target); };
}

std::string PngAsBase64(const CJXQ_DIBitmap& picture) {
  const std::unique_ptr<CJXQ_DIBitmap> opaque = picture.CloneAsFormat(DIB_Rgb32);
  CJXQ_MemoryStream file;
  if (!opaque || !WritePng(std::move(*opaque), file)) return {};
  return Base64Encode(base::AsText(file.GetBuffer()));
}

Step ReadDraw(EventReader& event) {
  const int page = event.Page(), scale = event.Number("scale", 1);
  if (scale < 1) throw Failure("\"scale\" must be above 0");
  return [=, path = event.Text("to")](ScriptedHost& host) {
    CJXQ_DIBitmap picture = host.Draw(page, static_cast<float>(scale));
    if (picture.width() == 0) throw Failure("the page is too large to be drawn at this scale");
    if (!WritePng(std::move(picture), path)) throw Failure("cannot write " + path);
  };
}

Step ReadEdit(EventReader& event) {
  return [off = event.Flag("off")](ScriptedHost& host) { SetContentEditing(host, !off); };
}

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
    if (!edit.mirror_horizontally && !edit.mirror_vertically)
      throw Failure("\"mirror\" must be \"left-right\" or \"top-bottom\"");
  }
  if (event.Has("opacity")) edit.opacity = event.Fraction("opacity");
  if (event.Has("fill")) edit.fill = event.Colour("fill");
  if (event.Has("stroke")) edit.stroke = event.Colour("stroke");
  if (event.Has("line")) edit.line_width = event.Fraction("line");
  if (event.Has("order")) {
    const std::string order = event.Text("order");
    for (const std::string_view known : {"front", "back", "forward", "backward"}) {
      if (order == known) edit.order = known;
    }
    if (edit.order.empty())
      throw Failure("\"order\" must be \"front\", \"back\", \"forward\" or \"backward\"");
  }
  edit.remove = event.Flag("delete");
  return [=](ScriptedHost& host) {
    if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
    if (EditObjects(host, page, what, edit) == 0)
      throw Failure("page " + std::to_string(page + 1) + " has no \"" + what + "\" to be changed");
  };
}

// The properties of a field, in the order in which they are set.
Step ReadField(EventReader& event) {
  using Attribute = CVQZ_PDFFormBaseAttribute;
  std::vector<std::pair<std::string, std::function<bool(Attribute&)>>> changes;
  const auto add = [&](const char* name, auto read, auto set) {
    if (!event.Has(name)) return;
    changes.emplace_back(name,
                         [value = (event.*read)(name), set](Attribute& field) { return set(field, value); });
  };
  const std::u16string name = event.WideText("field");
  const int widget = event.Number("widget", 1) - 1;
  add("tip", &EventReader::WideText, [](Attribute& f, const std::u16string& v) { return f.SetToolTip(v); });
  add("required", &EventReader::Flag, [](Attribute& f, bool v) { return f.SetRequired(v); });
  add("readonly", &EventReader::Flag, [](Attribute& f, bool v) { return f.SetReadOnly(v); });
  add("fill", &EventReader::Colour, [](Attribute& f, std::uint32_t v) { return f.SetFillColor(v); });
  add("border", &EventReader::Colour, [](Attribute& f, std::uint32_t v) { return f.SetBorderColor(v); });
  add("line", &EventReader::Fraction, [](Attribute& f, float v) { return f.SetBorderWidth(v); });
  add("ink", &EventReader::Colour, [](Attribute& f, std::uint32_t v) { return f.SetTextColor(v); });
  add("font", &EventReader::WideText, [](Attribute& f, const std::u16string& v) { return f.SetFontName(v); });
  add("size", &EventReader::Fraction, [](Attribute& f, float v) { return f.SetFontSize(v); });
  add("turn", &EventReader::Fraction,
      [](Attribute& f, float v) { return f.SetRotation(static_cast<int>(v)); });
  add("format", &EventReader::WideText, [](Attribute& f, const std::u16string& v) {
    auto* const text = dynamic_cast<CVQZ_PDFFormTextFieldAttribute*>(&f);
    return text && text->actions.format.SetScript(v);
  });
  add("rename", &EventReader::WideText, [](Attribute& f, const std::u16string& v) {
    bool conflict = false;
    return f.SetFieldName(v, conflict);
  });
  return [=](ScriptedHost& host) {
    const CJXQPDF_Dictionary* const dictionary = host.FindWidget(name, widget);
    const auto attribute =
        dictionary ? officecomp::MakeFieldAttribute({host.ShareEnvironment(), *dictionary}) : nullptr;
    if (!attribute || !attribute->IsValid()) throw Failure("the field cannot be changed, or is not there");
    for (const auto& [what, set] : changes) {
      if (!set(*attribute)) throw Failure("the field refuses its \"" + what + "\"");
    }
  };
}

struct StampLook {
  officecomp::PageRange pages = {};
  std::u16string text = {};
  officecomp::TextStyle style = {};
  float margin = 36, turn = 0, opacity = 1;
  int rows = 0;              // of copies that fill the page
  bool fixed = false;        // printed in one size whatever the paper
  std::optional<float> gap;  // between copies that do so in a grid
};

void AddStamp(ScriptedHost& host, const std::string& kind, const StampLook& look, bool replace) {
  if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
  Stamps& stamps = host.GetStamps();
  const auto add = [&](auto& editor, const auto& settings) {
    const bool is_done = replace ? editor.ReplacePageElements(settings) : editor.AddPageElements(settings);
    if (!is_done) throw Failure("no " + kind + " can be made of this");
  };
  if (kind == "watermark") {
    officecomp::WatermarkSettings settings{.pages = look.pages, .text = look.text, .style = look.style};
    settings.rotation = look.turn;
    settings.fixed_print = look.fixed;
    if (look.rows > 0) settings.tiling = officecomp::Tiling::Rows, settings.rows = look.rows;
    if (look.gap) settings.tiling = officecomp::Tiling::Grid, settings.interval = {*look.gap, *look.gap};
    settings.opacity = look.opacity;
    add(stamps.watermarks, settings);
  } else if (kind == "background") {
    officecomp::BackgroundSettings settings{.pages = look.pages};
    for (int i = 0; i < 3; ++i) settings.colour[i] = static_cast<float>(look.style.colour[i]) / UINT8_MAX;
    settings.opacity = look.opacity;
    add(stamps.backgrounds, settings);
  } else {
    officecomp::HeaderFooterSettings settings{.pages = look.pages, .style = look.style};
    using Slot = officecomp::HeaderFooterSettings::Slot;
    settings.slots[kind == "header" ? Slot::HeaderCentre : Slot::FooterCentre] = {{.text = look.text}};
    settings.margin_top = settings.margin_bottom = look.margin;
    add(stamps.headers, settings);
  }
}

Step ReadStamp(EventReader& event) {
  const std::string kind = event.Text("kind");
  if (kind != "watermark" && kind != "background" && kind != "header" && kind != "footer")
    throw Failure("there is no kind \"" + kind + "\"");
  if (event.Flag("remove")) {
    return [kind](ScriptedHost& host) {
      if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
      Stamps& stamps = host.GetStamps();
      if (kind == "watermark") stamps.watermarks.RemoveAllPageElements();
      if (kind == "background") stamps.backgrounds.RemoveAllPageElements();
      if (kind == "header" || kind == "footer") stamps.headers.RemoveAllPageElements();
    };
  }
  StampLook look;
  look.style.font_name = u"Helvetica";
  if (kind != "background") look.text = event.WideText("text");
  if (event.Has("size")) look.style.size = event.Fraction("size");
  if (event.Has("color")) {
    const std::vector<float> colour = event.Numbers("color", 3, "a colour, [red, green, blue]");
    for (int i = 0; i < 3; ++i)
      look.style.colour[i] = static_cast<uint8_t>(std::clamp(colour[i], 0.0f, 255.0f));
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

// What a command wants to know goes into its record.
constexpr struct {
  const char* name;
  uint32_t bit;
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
       record.background = event.Text(name) == "none" ? -1 : static_cast<int>(event.Colour(name));
     }},
    {"borders", editors::table_command::kBorders,  // 0 none, 1 left, 2 bottom, 4 right, 8 top, 255 all ...
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.border_kind = event.Number(name);
     }},
    {"align", editors::table_command::kAlignment,  // 1 top, 2 middle, 4 bottom; 8 left, 16 centre, 32 right
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.alignment = event.Number(name);
     }},
    {"padding", editors::table_command::kPadding,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       const std::vector<float> sides = event.Numbers(name, 4, "paddings, [left, bottom, right, top]");
       record.padding = {sides[0], sides[1], sides[2], sides[3]};
     }},
    {"row-height", editors::table_command::kRowHeight,  // 0: all the same
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.row_height = event.Fraction(name);
       record.distribute_rows = record.row_height == 0;
     }},
    {"column-width", editors::table_command::kColumnWidth,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.column_width = event.Fraction(name);
       record.distribute_columns = record.column_width == 0;
     }},
    {"calculate", editors::table_command::kCalculate,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.calculation = event.Number(name);
     }},
    {"font-size", editors::table_command::kTextStyle,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       record.text_format.mask = pdf::text_format::kFontSize;
       record.text_format.font_size = event.Fraction(name);
     }},
    {"new", editors::table_command::kInsertTable,
     [](EventReader& event, const char* name, TableCommandRecord& record) {
       const std::vector<float> place = event.Numbers(name, 4, "[left, top, rows, columns]");
       record.position = {place[0], place[1]};
       record.row_count = static_cast<int>(std::clamp(place[2], 0.0f, 1000.0f));
       record.column_count = static_cast<int>(std::clamp(place[3], 0.0f, 1000.0f));
     }},
};

Step ReadTableCommand(EventReader& event) {
  const int page = event.Page(), table = event.Number("table", 1) - 1;
  std::optional<std::array<int, 4>> cells;
  if (event.Has("cells")) {
    const std::vector<float> numbers = event.Numbers("cells", 4, "[row, column, last row, last column]");
    cells.emplace();
    std::ranges::transform(numbers, cells->begin(),
                           [](float number) { return static_cast<int>(std::clamp(number, 0.0f, 1e6f)); });
  }
  const auto* const known =
      std::ranges::find_if(kTableCommands, [&](const auto& entry) { return event.Has(entry.name); });
  if (known == std::end(kTableCommands)) throw Failure("it names no command for a table");
  TableCommandRecord record(known->bit);
  if (known->read) {
    known->read(event, known->name, record);
  } else if (!event.Flag(known->name)) {
    throw Failure(std::string("\"") + known->name + "\" must be true");
  }
  return [=](ScriptedHost& host) {
    if (!MayEditContent(host)) throw Failure("the document does not permit changes of its content");
    const std::optional<bool> done = EditTable(host, page, table, cells, record);
    if (!done)
      throw Failure("page " + std::to_string(page + 1) + " has no table " + std::to_string(table + 1));
    if (!*done)
      std::puts(("{\"refused\": " + JsonString(CJXQ_WideString::FromUTF8(known->name)) + "}").c_str());
  };
}

Step ReadTables(EventReader& event) {
  return [page = event.Page()](ScriptedHost& host) {
    int number = 0;
    for (const auto& table : DescribeTables(host, page)) {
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
  std::string_view name;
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
    {"undo", ReadHistory<&ScriptedHost::Undo>},
    {"redo", ReadHistory<&ScriptedHost::Redo>},
    {"close", ReadClose},
    {"bookmark", ReadBookmark},
    {"wait", ReadWait},
    {"print", ReadPrint},
    {"answer", ReadAnswer},
    {"permit", ReadPermit},
    {"draw", ReadDraw},
    {"edit", ReadEdit},
    {"change", ReadChange},
    {"table", ReadTableCommand},
    {"tables", ReadTables},
    {"field", ReadField},
    {"stamp", ReadStamp},
};

Step ReadEvent(const std::string& line, ScriptedHost& host) {
  EventReader event(line, host);
  const std::string name = event.Text("do");
  const auto* const known =
      std::ranges::find(kEvents, std::string_view(name), [](const auto& entry) { return entry.name; });
  if (known == std::end(kEvents)) throw Failure("there is no event \"" + name + "\"");
  Step step = known->read(event);
  event.FailIfMore();
  return step;
}

// All of them before the first is played.
std::vector<Step> ReadEvents(const std::string& path, ScriptedHost& host) {
  std::ifstream file(path);
  if (!file) throw Failure(path + ": cannot be opened");
  std::vector<Step> steps;
  std::string line;
  for (int number = 1; std::getline(file, line); ++number) {
    if (line.find_first_not_of(" \t\r") == std::string::npos) continue;
    try {
      steps.push_back(ReadEvent(line, host));
    } catch (const Failure& failure) {
      throw Failure(path + ":" + std::to_string(number) + ": " + failure.what());
    }
  }
  return steps;
}

}  // namespace

void RunPlay(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  ScriptedHost host(opened.Document(), PrintCall);
  host.write_png = PngAsBase64;
  host.document_path = CJXQ_WideString::FromUTF8(std::filesystem::absolute(arguments.Operands()[0]).string());
  AllowScripts(host);
  host.OpenDocument();
  for (const Step& step : ReadEvents(arguments.Operands()[1], host)) step(host);
  const std::string& output = arguments.Operands()[2];
  if (!host.Save(output)) throw Failure(output + ": cannot be written");
}

}  // namespace host
