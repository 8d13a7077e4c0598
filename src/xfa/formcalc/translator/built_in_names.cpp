/*
 * Answers the translator's questions about names from two fixed tables, searched from front to
 * back. Built-in functions match in any case and come back in the table's spelling, while methods
 * of objects must match exactly. A name that isn't found gives an empty view or a mask of 0.
 */
#include "xfa/formcalc/translator/built_in_names.h"

#include <algorithm>

#include "base/ascii.h"

namespace {

// The spelling here is what callers get, so it has to be the runtime's own. Order doesn't matter
// as long as no two entries differ only in case.
constexpr std::u16string_view kBuiltIns[] = {
    u"At",           u"FV",     u"If",       u"PV",          u"Encode",    u"DateFmt",     u"Abs",
    u"Apr",          u"Avg",    u"Get",      u"Len",         u"Max",       u"Min",         u"Mod",
    u"NPV",          u"Pmt",    u"Put",      u"Ref",         u"Str",       u"Sum",         u"Cterm",
    u"Exists",       u"Post",   u"PPmt",     u"Right",       u"Rate",      u"IsoTime2Num", u"TimeFmt",
    u"LocalDateFmt", u"Format", u"Term",     u"Time",        u"Num2Time",  u"Ceil",        u"LocalTimeFmt",
    u"Round",        u"Eval",   u"Date2Num", u"Concat",      u"UnitValue", u"Lower",       u"WordNum",
    u"Ipmt",         u"Count",  u"Within",   u"IsoDate2Num", u"UnitType",  u"Uuid",        u"Date",
    u"Num2Date",     u"Upper",  u"Oneof",    u"Space",       u"HasValue",  u"Floor",       u"Time2Num",
    u"Num2GMTime",   u"Decode", u"Substr",   u"Stuff",       u"Rtrim",     u"Parse",       u"Choose",
    u"Replace",      u"Left",   u"Ltrim"};

struct ObjectArguments {
  std::u16string_view method;
  uint32_t mask;
};

// Bit n stands for argument n, counted from 0. For "verify", 0xD is binary 1101: the first, third
// and fourth arguments are objects and the second is a value. For "sign", 0x61 is 1100001: the
// first, sixth and seventh.
constexpr ObjectArguments kObjectArguments[] = {{u"h", 1},
                                                {u"w", 1},
                                                {u"x", 1},
                                                {u"y", 1},
                                                {u"pageSpan", 1},
                                                {u"page", 1},
                                                {u"absPageSpan", 1},
                                                {u"verify", 0xD},
                                                {u"formNodes", 1},
                                                {u"absPageInBatch", 1},
                                                {u"setElement", 1},
                                                {u"insert", 3},
                                                {u"sheetInBatch", 1},
                                                {u"sheet", 1},
                                                {u"saveFilteredXML", 1},
                                                {u"remove", 1},
                                                {u"sign", 0x61},
                                                {u"isRecordGroup", 1},
                                                {u"clear", 1},
                                                {u"append", 1},
                                                {u"absPage", 1}};

}  // namespace

std::u16string_view MatchBuiltInFunction(std::u16string_view name) {
  const auto* const found = std::ranges::find_if(kBuiltIns, [&](std::u16string_view built_in) {
    // Both sides are lowered, so "SUM" and "sum" both find "Sum". Lengths must agree too: "Su"
    // finds nothing.
    return std::ranges::equal(name, built_in, {}, base::ToAsciiLower<char16_t>, base::ToAsciiLower<char16_t>);
  });
  // The result views the table's static text and not the argument, so it stays valid after name is
  // gone.
  return found == std::end(kBuiltIns) ? std::u16string_view() : *found;
}

uint32_t ObjectArgumentMask(std::u16string_view method) {
  const auto* const found = std::ranges::find(kObjectArguments, method, &ObjectArguments::method);
  // With 0, every argument is taken as its value.
  return found == std::end(kObjectArguments) ? 0 : found->mask;
}
