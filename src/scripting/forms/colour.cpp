// `color`: colours by their names, as arrays.

#include <array>
#include <cmath>

#include "scripting/forms/classes.h"
#include "scripting/forms/colour_arrays.h"

using scripting::Arguments;

namespace {

// The state behind `color`: twelve colours that scripts can read and overwrite by name. Convert
// and compare do not touch it, as they are free functions that work on their arguments alone.
class CJS_Color final : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;

  // Instantiated once for each colour, with the member fixed at compile time, so no lookup by name
  // is needed here.
  template <CPWL_Color CJS_Color::*kColour>
  CJS_ScriptValue Get() {
    return scripting::WidgetColorToArray(this->*kColour);
  }
  template <CPWL_Color CJS_Color::*kColour>
  void Set(const CJS_ScriptValue& value) {
    // Only the type of the value is checked here. An array such as ["XYZ", 1] passes, and
    // ArrayToWidgetColor then leaves the old colour in place without an error.
    if (!value.IsArrayObject()) throw scripting::ScriptError();
    scripting::ArrayToWidgetColor(value, this->*kColour);
  }

  CPWL_Color transparent = {};
  CPWL_Color black = pdf::GrayColor(0), white = pdf::GrayColor(1);
  CPWL_Color red = pdf::RgbColor(1, 0, 0), green = pdf::RgbColor(0, 1, 0), blue = pdf::RgbColor(0, 0, 1);
  // These three stay in CMYK, so a script reading `color.yellow` gets ["CMYK", 0, 0, 1, 0] and no
  // RGB array.
  CPWL_Color cyan = {DAColorType::Cmyk, {1, 0, 0, 0}}, magenta = {DAColorType::Cmyk, {0, 1, 0, 0}},
             yellow = {DAColorType::Cmyk, {0, 0, 1, 0}};
  // The name `dkGray` has the lowest number, 0.25, because 0 is black and 1 is white.
  CPWL_Color dark_gray = pdf::GrayColor(0.25f), gray = pdf::GrayColor(0.5f),
             light_gray = pdf::GrayColor(0.75f);
};

// Starts from a default colour, which is also the result if the array is empty or names an unknown
// space.
CPWL_Color ColourOfArray(const CJS_ScriptValue& array) {
  if (!array.IsArrayObject()) throw scripting::ScriptError();
  CPWL_Color colour;
  scripting::ArrayToWidgetColor(array, colour);
  return colour;
}

CJS_ScriptValue ConvertColour(CJS_Runtime&, const Arguments& arguments) {
  const CPWL_Color colour = ColourOfArray(arguments[0]);
  if (arguments.size() < 2) throw scripting::ScriptError();
  const CJXQ_WideString space = arguments[1].ToWideString();
  // Names must match exactly, capitals included. Whatever is not one of these three, "T" among
  // them, becomes None and raises no error.
  const DAColorType type = space == u"G"      ? DAColorType::Gray
                           : space == u"RGB"  ? DAColorType::Rgb
                           : space == u"CMYK" ? DAColorType::Cmyk
                                              : DAColorType::None;
  return scripting::WidgetColorToArray(ConvertColorType(colour, type));
}

int AreColoursEqual(CJS_Runtime&, const Arguments& arguments) {
  constexpr float kSame = 0.0001f;
  // The second colour is read first because its kind decides what the first is converted to.
  // Swapping the arguments can change the result if their kinds differ.
  const CPWL_Color b = ColourOfArray(arguments[1]), a = ConvertColorType(ColourOfArray(arguments[0]), b.type);
  for (size_t i = 0; i < a.components.size(); ++i) {
    // NaN fails every comparison, so the negation makes it unequal, where a plain "greater or
    // equal" test would let it pass. The tolerance absorbs rounding: a difference of 0.00005 is
    // still equal, one of 0.001 is not.
    if (!(std::abs(a.components[i] - b.components[i]) < kSame)) return 0;
  }
  return 1;
}

// Builds one table entry from a member pointer, so that getter and setter cannot end up on
// different colours.
template <CPWL_Color CJS_Color::*kColour>
constexpr scripting::ClassMember NamedColour(const char* name) {
  return scripting::Property<&CJS_Color::Get<kColour>, &CJS_Color::Set<kColour>>(name);
}

constexpr scripting::ClassMember kColorMembers[] = {
    NamedColour<&CJS_Color::black>("black"),       NamedColour<&CJS_Color::blue>("blue"),
    NamedColour<&CJS_Color::cyan>("cyan"),         NamedColour<&CJS_Color::dark_gray>("dkGray"),
    NamedColour<&CJS_Color::gray>("gray"),         NamedColour<&CJS_Color::green>("green"),
    NamedColour<&CJS_Color::light_gray>("ltGray"), NamedColour<&CJS_Color::magenta>("magenta"),
    NamedColour<&CJS_Color::red>("red"),           NamedColour<&CJS_Color::transparent>("transparent"),
    NamedColour<&CJS_Color::white>("white"),       NamedColour<&CJS_Color::yellow>("yellow"),
    scripting::Method<&ConvertColour>("convert"),  scripting::Method<&AreColoursEqual>("equal"),
};

}  // namespace

const scripting::NativeClass scripting::kColorClass = {
    .name = "color", .members = kColorMembers, .create = scripting::Create<CJS_Color>};
