/*
 * Keeps a clipboard in plain members, so that a test can fill it before a paste and look at it
 * after a copy.
 */
#pragma once

// Adds a clipboard to the host of a test:
//
//   struct Session : test::WithClipboard<test::EditSession> { ... };

#include "testing/form_session.h"

namespace test {

template <class Session>
class WithClipboard : public Session {
 public:
  using Session::Session;

  std::u16string GetClipboardText() override { return text; }
  // An unknown format gives an empty string, just like one stored empty.
  std::string GetClipboardFormat(std::string_view name) override {
    const auto found = formats.find(std::string(name));
    return found == formats.end() ? std::string() : found->second;
  }
  bool SetClipboardData(std::u16string_view new_text,
                        const std::map<std::string, std::string>& data) override {
    // A refusal leaves the earlier text and formats in place.
    if (!takes_clipboard) return false;
    text = new_text;
    formats = data;
    return true;
  }

  std::u16string text;
  std::map<std::string, std::string> formats;
  bool takes_clipboard = true;
};

using ClipboardSession = WithClipboard<FormSession>;

}  // namespace test
