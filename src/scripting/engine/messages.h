#pragma once

#include "base/wide_string.h"

namespace scripting {

enum class MessageId {
  Alert,
  WrongParameterCount,
  InvalidValue,
  InputError,
  ValueTooLong,
  NoDate,      // format: the expected form
  OutOfRange,  // format: least, most
  BelowLeast,  // format: least
  AboveMost,   // format: most
  RangeError,
  CannotOpenFile,
  Attention,
  Submitted,
  NotSubmitted,
  NotSupported,
  SystemBusy,
  DuplicateEvent,
  RanSuccessfully,
  UnhandledError,
  SecondNoDate,
  SecondInvalidDate,
  Connecting,  // format: the address
  WrongParameter,
  SecureReading,
  NoGlobalValue,
  ReadOnlyProperty,
  WrongParameterType,
  WrongParameterValue,
  TookTooLong,
  OutOfMemory,
  Unstoppable,
  Stopped,
};

// Each "%s" takes a wide text (const char16_t*): see CJXQ_WideString::Format.
const char16_t* JSGetMessage(MessageId id);

}  // namespace scripting
