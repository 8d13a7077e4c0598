/*
 * Reads one JSON event into typed values and notes which members were read. A ReadStep takes what
 * it needs from an EventReader and returns a Step, so an event can be checked before it acts on
 * the host. Get is the one place that notes a name, and the typed readers go through it, directly
 * or by way of each other. FailIfMore compares these notes with the event, so it belongs after the
 * last read.
 */
#pragma once

// One line of a file of events, as a JSON object.

#include <algorithm>
#include <charconv>
#include <functional>
#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "host/command_line/arguments.h"
#include "host/command_line/form_values.h"
#include "host/session/scripted_host.h"

namespace host {

// What an event does.
using Step = std::function<void(ScriptedHost&)>;

// One event, whose members are asked for by name. Whatever is missing or wrong is a Failure, and so is a
// member that nobody has asked for.
class EventReader {
 public:
  EventReader(const std::string& line, ScriptedHost& host) : host_(host) {
    // A syntax error gives a discarded value instead of an exception; that is no object either, so
    // both cases end in the same Failure.
    event_ = nlohmann::json::parse(line, nullptr, /*allow_exceptions=*/false);
    if (!event_.is_object()) throw Failure("not a JSON object");
  }

  std::string Text(const char* name) {
    const nlohmann::json& value = Get(name);
    if (!value.is_string()) throw Failure(std::string("\"") + name + "\" must be a text");
    return value.get<std::string>();
  }
  std::u16string WideText(const char* name) { return CJXQ_WideString::FromUTF8(Text(name)); }

  int Number(const char* name) {
    const nlohmann::json& value = Get(name);
    // The range is tested as a double, before the conversion to int could overflow. 3.0 is refused
    // too, since it is held as a floating-point number.
    if (!value.is_number_integer() || value.get<double>() < -1e6 || value.get<double>() > 1e6)
      throw Failure(std::string("\"") + name + "\" must be a whole number");
    return value.get<int>();
  }
  int Number(const char* name, int otherwise) { return event_.contains(name) ? Number(name) : otherwise; }

  bool Flag(const char* name) {
    if (!event_.contains(name)) return false;
    const nlohmann::json& value = Get(name);
    if (!value.is_boolean()) throw Failure(std::string("\"") + name + "\" must be true or false");
    return value.get<bool>();
  }
  pdf::EventFlags KeyFlags() {
    // Joined with | and not ||, so that all three members are asked for and none is left for
    // FailIfMore to refuse.
    return (Flag("shift") ? pdf::kShiftKey : 0) | (Flag("ctrl") ? pdf::kCtrlKey : 0) |
           (Flag("alt") ? pdf::kAltKey : 0);
  }

  int Page() {
    // Events count pages from 1, the host from 0: a "page" of 3 yields 2.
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
    const nlohmann::json& value = Get(name);
    if (!value.is_number()) throw Failure(std::string("\"") + name + "\" must be a number");
    return value.get<float>();
  }
  std::uint32_t Color(const char* name) {
    const std::string text = Text(name);
    std::uint32_t rgb = 0;
    const char* const end = text.data() + text.size();
    // With the length fixed at 7, reaching the end means six hex digits, which fit in 32 bits:
    // "#ff8000" gives 0xff8000.
    if (text.size() != 7 || text[0] != '#' || std::from_chars(text.data() + 1, end, rgb, 16).ptr != end)
      throw Failure(std::string("\"") + name + "\" must be a colour, \"#rrggbb\"");
    return rgb;
  }
  // Reads `count` numbers or, without a count, as many as there are.
  std::vector<float> Numbers(const char* name, std::optional<size_t> count, const char* what) {
    const nlohmann::json& value = Get(name);
    const auto is_number = [](const nlohmann::json& each) { return each.is_number(); };
    if (!value.is_array() || (count && value.size() != *count) || !std::ranges::all_of(value, is_number))
      throw Failure(std::string("\"") + name + "\" must be " + what);
    return value.get<std::vector<float>>();
  }

  // Does not note the name as asked for: a member that is only tested here still fails in
  // FailIfMore.
  bool Has(const char* name) const { return event_.contains(name); }

  // A point on a page, or the middle of a field.
  ScriptedHost::Place Place() {
    // With a "field", "page" and "at" stay unread here, so FailIfMore refuses them unless
    // something else asks for them.
    if (!event_.contains("field")) {
      const int page = Page();
      return {page, Point("at")};
    }
    const std::string name = Text("field");
    const auto place = host_.FindField(CJXQ_WideString::FromUTF8(name), Number("widget", 1) - 1);
    if (!place) FailForField(host_, name, "there is no field \"" + name + "\"");
    return *place;
  }

  void FailIfMore() const {
    for (const auto& [name, value] : event_.items()) {
      if (!asked_.contains(name)) throw Failure("\"" + name + "\" has no meaning here");
    }
  }

 private:
  const nlohmann::json& Get(const char* name) {
    if (!event_.contains(name)) throw Failure(std::string("\"") + name + "\" is missing");
    asked_.insert(name);
    return event_[name];
  }

  ScriptedHost& host_;
  nlohmann::json event_;
  std::set<std::string, std::less<>> asked_;
};

using ReadStep = Step (*)(EventReader&);

// Whether a guide for users has an example of each event.
constexpr bool ShowsAll(std::string_view guide, const auto& events) {
  // The guide has to match to the letter, with "do" first and one space after the colon. The
  // closing quote keeps a name from matching a longer one that begins with it.
  return std::ranges::all_of(events, [&](const auto& event) {
    return guide.find("{\"do\": \"" + std::string(event.name) + '"') != guide.npos;
  });
}

std::string JoinNames(const auto& entries) {
  std::string names;
  for (const auto& entry : entries) names.append(names.empty() ? "" : ", ").append(entry.name);
  return names;
}

}  // namespace host
