/*
 * Maps every MessageId to a fixed English text, used both for errors thrown at scripts and for the
 * results of runs. The texts are string literals, so a caller may keep the pointer and must not
 * free it. Those with a "%s" are patterns and have to be formatted before anyone sees them; the
 * enum notes which arguments they take.
 */
#include "scripting/engine/messages.h"

namespace scripting {

const char16_t* JSGetMessage(MessageId id) {
  switch (id) {
    case MessageId::Alert:
      return u"Alert";
    case MessageId::WrongParameterCount:
      return u"Incorrect number of parameters passed to function.";
    case MessageId::InvalidValue:
      return u"The input value is invalid.";
    case MessageId::InputError:
      return u"Input error !";
    case MessageId::ValueTooLong:
      return u"The input value is too long.";
    case MessageId::NoDate:
      return u"The input value can't be parsed as a valid date/time (%s).";
    // The least value fills the first "%s" and the most the second: 1 and 10 give "greater than or
    // equal to 1 and less than or equal to 10". Swapped arguments would still format without an
    // error.
    case MessageId::OutOfRange:
      return u"The input value must be greater than or equal to %s and less than or equal to %s.";
    case MessageId::BelowLeast:
      return u"The input value must be greater than or equal to %s.";
    case MessageId::AboveMost:
      return u"The input value must be less than or equal to %s.";
    case MessageId::RangeError:
      return u"Range Error";
    case MessageId::CannotOpenFile:
      return u"Opening file failed.";
    case MessageId::Attention:
      return u"Attention";
    case MessageId::Submitted:
      return u"Submit form successfully!";
    case MessageId::NotSubmitted:
      return u"Submit form failed!";
    case MessageId::NotSupported:
      return u"Operation not supported.";
    case MessageId::SystemBusy:
      return u"System is busy.";
    case MessageId::DuplicateEvent:
      return u"Duplicate formfield event found.";
    case MessageId::RanSuccessfully:
      return u"Script ran successfully.";
    case MessageId::UnhandledError:
      return u"An unhandled error!";
    case MessageId::SecondNoDate:
      return u"The second parameter can't be converted to a Date.";
    case MessageId::SecondInvalidDate:
      return u"The second parameter is an invalid Date!";
    // The line breaks put the address on a line of its own, however long it is.
    case MessageId::Connecting:
      return u"The Document is trying to connect to \r\n%s\r\nIf you trust the site, choose OK. If you don't "
             u"trust the site, choose Cancel.";
    case MessageId::WrongParameter:
      return u"The parameter you inputted is incorrect!";
    case MessageId::SecureReading:
      return u"Secure reading mode";
    case MessageId::NoGlobalValue:
      return u"Global value not found.";
    case MessageId::ReadOnlyProperty:
      return u"Cannot assign to readonly property.";
    case MessageId::WrongParameterType:
      return u"Incorrect parameter type.";
    case MessageId::WrongParameterValue:
      return u"Incorrect parameter value.";
    case MessageId::TookTooLong:
      return u"A script of the document took too long. Its scripts are switched off.";
    case MessageId::OutOfMemory:
      return u"A script of the document needs too much memory. Its scripts are switched off.";
    case MessageId::Unstoppable:
      return u"A script of the document needs too much time or memory. It was undone, and the document's "
             u"scripts "
             u"are switched off.";
    case MessageId::Stopped:
      return u"The scripts of the document are switched off.";
  }
  // Reached only by a number cast to MessageId that has no enumerator, so the result is never
  // null. Leaving out a default label lets compilers that check enum switches report a new id
  // without a text.
  return u"";
}

}  // namespace scripting
