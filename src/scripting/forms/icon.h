#pragma once

#include "base/wide_string.h"
#include "scripting/engine/native_classes.h"

// The face of a button, which scripts hand on from one button to another.
class CJS_Icon final : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;

  CJXQ_WideString GetName() { return name_; }
  void SetName(CJXQ_WideString name) { name_ = std::move(name); }
  // A form of the document, by its object number; 0 for none, which leaves the old one.
  unsigned GetStream() const { return stream_; }
  void AttachStream(unsigned stream) { stream_ = stream != 0 ? stream : stream_; }

 private:
  CJXQ_WideString name_;
  unsigned stream_ = 0;
};
