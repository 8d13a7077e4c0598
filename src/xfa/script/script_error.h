#pragma once

#include <vector>

#include "base/wide_string.h"

namespace xfa {

// What a script gets to see as an exception. Members of objects and built-in functions throw it, at any
// depth; whoever was called by the script engine catches it and asks the application for the message's text.
struct ScriptError {
  int message;  // of IXFA_AppProvider::LoadString
  std::vector<CJXQ_WideString> arguments = {};
};

inline constexpr int kMessageReadOnlyNodes = 8;
inline constexpr int kMessageReadOnly = 13;
inline constexpr int kMessageNoDefaultProperty = 14;
inline constexpr int kMessageCompilerError = 35;
inline constexpr int kMessageDivideByZero = 44;
inline constexpr int kMessageNoObject = 61;
inline constexpr int kMessageIndexOutOfBounds = 64;
inline constexpr int kMessageArgumentCount = 65;  // takes the method's name
inline constexpr int kMessageArgumentMismatch = 66;
inline constexpr int kMessageNoProperty = 70;          // takes the name of the object, then of the property
inline constexpr int kMessageOccurrenceViolated = 72;  // takes "min" or "max"
inline constexpr int kMessageOutOfMemory = 99;
inline constexpr int kMessageNoFile = 100;  // takes the method's name

}  // namespace xfa

[[noreturn]] inline void ThrowScriptError(int message, std::vector<CJXQ_WideString> arguments = {}) {
  throw xfa::ScriptError{message, std::move(arguments)};
}
