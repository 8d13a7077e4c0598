/*
 * Passes tokens on to a handler and checks that start and end tags match. The names of open
 * elements wait in `open_`, which outlives a pause, so the next call goes on where the last one
 * stopped.
 */
#include "xfa/xml/xml_parser.h"

int CFDE_XMLSAXParser::DoParser(IJXQ_Pause* pause) {
  constexpr int kElementsBeforePause = 500;
  // Counts anew in each call, so every call gets some work done before it may pause.
  int closed_elements = 0;
  while (!has_failed_) {
    switch (tokens_.ParseNext()) {
      case xfa::XmlToken::kInstruction:
        handler_.AddInstruction(tokens_.GetName(), tokens_.GetText());
        break;
      case xfa::XmlToken::kElementStart:
        open_.push_back(tokens_.GetName());
        handler_.EnterTag(tokens_.GetName(), tokens_.GetTokenStart());
        break;
      case xfa::XmlToken::kAttribute:
        handler_.AddAttribute(tokens_.GetName(), tokens_.GetText());
        break;
      case xfa::XmlToken::kStartTagEnd:
        handler_.StartTagDone();
        break;
      case xfa::XmlToken::kElementEnd:
        // An empty name means that the element ended in its own start tag, so the handler must
        // first hear that this tag is done.
        if (tokens_.GetName().empty()) {
          handler_.StartTagDone();
        } else if (tokens_.GetName() != open_.back()) {
          has_failed_ = true;
          break;
        }
        open_.pop_back();
        handler_.CloseTag(tokens_.GetCharPosition());
        ++closed_elements;
        break;
      case xfa::XmlToken::kText:
        handler_.AddText(tokens_.GetText(), false);
        break;
      case xfa::XmlToken::kCData:
        handler_.AddText(tokens_.GetText(), true);
        break;
      case xfa::XmlToken::kError:
        has_failed_ = true;
        break;
      case xfa::XmlToken::kEnd:
        // The text may not end while elements are open.
        has_failed_ = !open_.empty();
        return has_failed_ ? -1 : 100;
    }
    if (closed_elements > kElementsBeforePause && base::ShouldPause(pause)) {
      // 100 is kept for the end, so a pause reports 99 at most.
      return std::min(tokens_.GetProgress(), 99);
    }
  }
  return -1;
}
