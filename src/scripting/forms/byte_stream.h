#pragma once

#include <string>

#include "scripting/engine/native_classes.h"

// Data that scripts hand on, such as those of an embedded file.
class CJS_ByteStream final : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;
  static CJS_ScriptValue Make(CJS_Runtime& runtime, std::string bytes);

  const std::string& GetBytes() const { return bytes_; }
  // The next ones, in hexadecimal; nothing at the end.
  CJXQ_WideString Read(const scripting::Arguments& arguments);

 private:
  std::string bytes_;
  size_t position_ = 0;
};
