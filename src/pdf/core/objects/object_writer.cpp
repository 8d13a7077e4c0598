#include "pdf/core/objects/object_writer.h"

#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

using pdf::ObjectType;

void WritePdfObject(std::string& text, const CJXQPDF_Object* object) {
  switch (object ? object->GetType() : ObjectType::Null) {
    case ObjectType::Null:
      text += " null";
      break;
    case ObjectType::Boolean:
    case ObjectType::Number:
      text.append(" ").append(object->GetString());
      break;
    case ObjectType::String:
      text += PdfEncodeString(object->GetConstString(), object->AsString()->IsHex());
      break;
    case ObjectType::Name:
      text.append("/").append(PdfNameEncode(object->GetConstString()));
      break;
    case ObjectType::Array:
      text += '[';
      for (const pdf::ObjectPtr& element : *object->AsArray()) WritePdfObject(text, element.get());
      text += ']';
      break;
    case ObjectType::Dictionary:
      text += "<<";
      for (const auto& [key, value] : *object->AsDictionary()) {
        text.append("/").append(PdfNameEncode(key));
        WritePdfObject(text, value.get());
      }
      text += ">>";
      break;
    case ObjectType::Stream:
      WritePdfObject(text, object->GetDict());
      text += "stream\r\n";
      text += CJXQPDF_StreamReader(object->AsStream(), {.raw = true}).GetText();
      text += "\r\nendstream";
      break;
    case ObjectType::Reference:
      text.append(" ").append(std::to_string(object->AsReference()->GetRefObjNum())).append(" 0 R ");
      break;
  }
}
