// Format and FormatV of both strings. One walk over the format serves both; numbers are printed by
// the C library, one conversion at a time.

#include <cstdio>
#include <cstring>
#include <optional>

#include "base/ascii.h"
#include "base/byte_string.h"
#include "base/limits.h"
#include "base/wide_string.h"

namespace {

enum class Size { Default, Short, Long, LongLong };

// What follows a "%".
struct Conversion {
  std::string flags;
  int width = 0;
  // Absent is not the same as 0: "%.f" has a precision of 0 and prints no decimals, "%f" prints
  // the usual six.
  std::optional<int> precision;
  Size size = Size::Default;
  // Stays 0 if the format ends within a conversion; Write then prints nothing.
  char32_t kind = 0;
};

bool IsOneOf(char32_t c, std::string_view set) {
  // The range is checked before the cast, which would otherwise cut U+0164 down to "d".
  return c < 0x80 && set.find(static_cast<char>(c)) != set.npos;
}

// Negative counts can come from a "*" argument. They are refused here, although C gives them a
// meaning.
bool IsSaneCount(int count) { return count >= 0 && count <= base::limits::kMaxFormatWidth; }

// Rebuilds the conversion for the C library with width and precision as arguments: "%05.2f"
// becomes "%0*.*f" with 5 and 2. `size` has to fit the type of `value`, since snprintf can't check
// it.
template <class Value>
std::string PrintNumber(const Conversion& conversion, std::string_view size, Value value) {
  const std::string format = std::string("%").append(conversion.flags).append("*.*").append(size) +
                             static_cast<char>(conversion.kind);
  // C takes a negative precision as none given.
  const int precision = conversion.precision.value_or(-1);
  // The first call only measures. The second writes the text, and its closing zero lands on the
  // string's own terminator.
  std::string text(std::snprintf(nullptr, 0, format.c_str(), conversion.width, precision, value), '\0');
  std::snprintf(text.data(), text.size() + 1, format.c_str(), conversion.width, precision, value);
  return text;
}

template <class String>
class Formatter {
 public:
  using Char = typename String::value_type;
  static constexpr bool kIsWide = std::is_same_v<Char, char16_t>;

  // Works on a copy of the list, so the caller's own is not used up and the destructor has one to
  // end.
  Formatter(const Char* format, va_list arguments) : next_(format) { va_copy(arguments_, arguments); }
  ~Formatter() { va_end(arguments_); }

  String Run() {
    while (*next_) {
      if (!Take('%')) {
        result_ += *next_++;
        continue;
      }
      const Conversion conversion = ReadConversion();
      // The message replaces the whole result, including text that was already written. The
      // argument of this conversion is not read.
      if (!IsSaneCount(conversion.width)) return Converted("Bad width");
      if (!IsSaneCount(conversion.precision.value_or(0))) return Converted("Bad precision");
      Write(conversion);
    }
    // Moves the result out, so a Formatter is good for one run.
    return std::move(result_);
  }

 private:
  static String Converted(std::string_view text) {
    if constexpr (kIsWide)
      return CJXQ_WideString::FromLocal(text);
    else
      return text;
  }
  static String Converted(std::u16string_view text) {
    if constexpr (kIsWide)
      return text;
    else
      return CJXQ_ByteString::FromUnicode(text);
  }

  // Steps forward only on a match. As `c` is never zero here, it can't step over the end of the
  // format.
  bool Take(char c) { return *next_ == c && ++next_; }

  int ReadCount() {
    if (Take('*')) return va_arg(arguments_, int);
    int count = 0;
    for (; base::IsAsciiDigit(*next_); ++next_) {
      // Digits beyond the limit are skipped but still consumed. The count stops growing, yet stays
      // too large, so Run refuses it.
      if (IsSaneCount(count)) count = count * 10 + (*next_ - '0');
    }
    return count;
  }

  Size ReadSize() {
    // Reads ahead unit by unit and stops at the first mismatch, so a format that ends here is not
    // overrun.
    if (next_[0] == 'I' && next_[1] == '6' && next_[2] == '4') {
      next_ += 3;
      return Size::LongLong;
    }
    if (Take('h')) return Size::Short;
    if (Take('l')) return Take('l') ? Size::LongLong : Size::Long;
    return Take('z') ? Size::Long : Size::Default;
  }

  // The parts have to be read in this order, also because each "*" takes its argument at once:
  // width, then precision, then the value itself.
  Conversion ReadConversion() {
    Conversion conversion;
    while (IsOneOf(*next_, "-+0 #")) conversion.flags += static_cast<char>(*next_++);
    conversion.width = ReadCount();
    if (Take('.')) conversion.precision = ReadCount();
    conversion.size = ReadSize();
    // The terminator is left in place for the loop in Run to find.
    if (*next_) conversion.kind = *next_++;
    return conversion;
  }

  // Each branch has to take just the arguments its conversion stands for, or all later ones would
  // be read from the wrong place. An unknown kind takes none and prints nothing.
  void Write(const Conversion& conversion) {
    const char32_t kind = conversion.kind;
    if (kind == '%') {
      result_ += '%';
    } else if (IsOneOf(kind, "diouxX")) {
      result_ += Converted(PrintInteger(conversion));
    } else if (IsOneOf(kind, "aAeEfFgG")) {
      result_ += Converted(PrintNumber(conversion, "", va_arg(arguments_, double)));
    } else if (IsOneOf(kind, "cC")) {
      // Characters reach a variable argument list as int, so they must be read as int.
      WritePadded(conversion, String(1, static_cast<Char>(va_arg(arguments_, int))));
    } else if (IsOneOf(kind, "sS")) {
      WritePadded(conversion,
                  TakesWideText(conversion) ? ReadText<char16_t>(conversion) : ReadText<char>(conversion));
    } else if (kind == 'p') {
      result_ += Converted(PrintNumber(conversion, "", va_arg(arguments_, void*)));
    } else if (kind == 'n') {
      // The argument is taken all the same, to keep later conversions in step.
      va_arg(arguments_, void*);  // a format never writes through a pointer
    }
  }

  std::string PrintInteger(const Conversion& conversion) {
    if (conversion.size == Size::LongLong)
      return PrintNumber(conversion, "ll", va_arg(arguments_, long long));
    if (conversion.size == Size::Long) return PrintNumber(conversion, "l", va_arg(arguments_, long));
    // A short is passed as int, and "h" makes the library cut it back: 70000 prints as 4464 with
    // "%hd".
    return PrintNumber(conversion, conversion.size == Size::Short ? "h" : "", va_arg(arguments_, int));
  }

  // "%s" is text as wide as the format and "%S" the other kind, unless "h" or "l" says which.
  static bool TakesWideText(const Conversion& conversion) {
    if (conversion.size != Size::Default) return conversion.size != Size::Short;
    // In a wide format "%S" is therefore narrow text, and in a narrow format it is wide.
    return (conversion.kind == 's') == kIsWide;
  }

  // With a precision the text need not be terminated.
  template <class Unit>
  String ReadText(const Conversion& conversion) {
    const Unit* const text = va_arg(arguments_, const Unit*);
    // The placeholder is not cut to the precision, but it is padded like other text.
    if (!text) return Converted("(null)");
    // The length is compared before the unit is read, so a precision of 3 never touches a fourth
    // unit. Without a precision the comparison is always unequal, and the terminator ends the
    // text.
    int length = 0;
    while (length != conversion.precision && text[length]) ++length;
    return Converted(std::basic_string_view<Unit>(text, length));
  }

  void WritePadded(const Conversion& conversion, const String& text) {
    // Text that is longer than the width gives a negative difference; it is written whole, without
    // padding.
    const size_t padding = std::max(conversion.width - text.GetLength(), 0);
    if (base::Contains(conversion.flags, "-")) {
      result_.append(text).append(padding, ' ');
    } else {
      result_.append(padding, ' ').append(text);
    }
  }

  const Char* next_;
  va_list arguments_;
  String result_;
};

}  // namespace

CJXQ_ByteString CJXQ_ByteString::FormatV(const char* format, va_list arguments) {
  return Formatter<CJXQ_ByteString>(format, arguments).Run();
}

CJXQ_WideString CJXQ_WideString::FormatV(const char16_t* format, va_list arguments) {
  return Formatter<CJXQ_WideString>(format, arguments).Run();
}

CJXQ_ByteString CJXQ_ByteString::Format(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  // Kept in a variable so that va_end runs before the return.
  CJXQ_ByteString text = FormatV(format, arguments);
  va_end(arguments);
  return text;
}

CJXQ_WideString CJXQ_WideString::Format(const char16_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  CJXQ_WideString text = FormatV(format, arguments);
  va_end(arguments);
  return text;
}
