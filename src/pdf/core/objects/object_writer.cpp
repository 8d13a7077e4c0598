/*
 * Turns an object tree into PDF text by appending to one string and calling itself for array
 * elements, dictionary values and a stream's dictionary. A reference is written as a number and
 * not followed, which keeps objects that point at each other from recursing without end. Numbers,
 * booleans, nulls and references bring a space in front, the other kinds start with a delimiter,
 * so neighbours need no separator between them.
 */
#include "pdf/core/objects/object_writer.h"

#include <charconv>
#include <cmath>

#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

using pdf::ObjectType;

namespace {

std::string NumberText(const CJXQPDF_Number& number, pdf::Reals reals) {
  const float value = number.GetNumber();
  // An infinity or NaN stays with GetString(), because to_chars would spell it as a word, which is
  // no PDF number.
  if (number.IsInteger() || reals == pdf::Reals::Short || !std::isfinite(value)) return number.GetString();
  char digits[64];
  const double exact = number.GetExactReal();
  // The type passed decides how many digits come out. A float 0.1 gives "0.1", while the same
  // value passed as a double gives 0.10000000149011612. Fixed format is needed since PDF has no
  // exponents.
  const auto end = exact == value ? std::to_chars(digits, std::end(digits), value, std::chars_format::fixed)
                                  : std::to_chars(digits, std::end(digits), exact, std::chars_format::fixed);
  std::string text(digits, end.ptr);
  if (text.find('.') == text.npos) text += ".0";  // a large real is no integer that other readers accept
  return text;
}

}  // namespace

void WritePdfObject(std::string& text, const CJXQPDF_Object* object, pdf::Reals reals) {
  switch (object ? object->GetType() : ObjectType::Null) {
    case ObjectType::Null:
      text += " null";
      break;
    case ObjectType::Boolean:
      text.append(" ").append(object->GetString());
      break;
    case ObjectType::Number:
      text.append(" ").append(NumberText(*object->AsNumber(), reals));
      break;
    case ObjectType::String:
      text += PdfEncodeString(object->GetConstString(), object->AsString()->IsHex());
      break;
    case ObjectType::Name:
      text.append("/").append(PdfNameEncode(object->GetConstString()));
      break;
    case ObjectType::Array:
      text += '[';
      for (const pdf::ObjectPtr& element : *object->AsArray()) WritePdfObject(text, element.get(), reals);
      text += ']';
      break;
    case ObjectType::Dictionary:
      text += "<<";
      for (const auto& [key, value] : *object->AsDictionary()) {
        text.append("/").append(PdfNameEncode(key));
        WritePdfObject(text, value.get(), reals);
      }
      text += ">>";
      break;
    case ObjectType::Stream:
      // The data follow undecoded because the dictionary written here still names their filters.
      WritePdfObject(text, object->GetDict(), reals);
      text += "stream\r\n";
      text += CJXQPDF_StreamReader(object->AsStream(), {.raw = true}).GetText();
      text += "\r\nendstream";
      break;
    case ObjectType::Reference:
      text.append(" ").append(std::to_string(object->AsReference()->GetRefObjNum())).append(" 0 R ");
      break;
  }
}
