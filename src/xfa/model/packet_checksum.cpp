/*
 * Reduces a packet to one canonical text and feeds that to SHA-1, so that "<a b='1'/>" and "<a
 * b="1"></a>" give the same digest. Step runs a state machine over single bytes; each '<' in text
 * pushes an entry onto open_, and the top of that stack decides whether text, tags and CDATA
 * count. Pieces gather in token_, move to canonical_ and reach the digest through Flush. The
 * digest goes on from packet to packet until Finish.
 */
#include "xfa/model/packet_checksum.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/base64.h"

namespace {

// Stored checksums depend on every quirk of this reader: which blanks count, that quotes in a CDATA section
// swallow text, that an end tag closes whatever is open. It is no XML parser and must not become one.
class CanonicalReader {
 public:
  explicit CanonicalReader(Sha1Context& digest) : digest_(digest) {}

  void Read(std::string_view bytes) {
    for (const char byte : bytes) Step(byte);
  }

 private:
  enum class State {
    kText,
    kTagOpen,
    kBang,
    kCommentOpen,
    kComment,
    kTagName,
    kAttributeName,
    kAfterAttributeName,
    kAttributeValue,
    kSlash,
    kEndTagName,
    kInstructionData,
    kDeclaration
  };
  enum class Kind { kPlain, kInstruction, kComment, kElement };

  // Control characters and zero count too. The cast is needed where char is signed: bytes of UTF-8
  // sequences would be negative there and pass as blanks.
  static bool IsBlank(char byte) { return static_cast<uint8_t>(byte) <= ' '; }
  Kind Context() const { return open_.back(); }
  bool InElement() const { return Context() == Kind::kElement; }
  bool InInstruction() const { return Context() == Kind::kInstruction; }
  // The bottom kPlain stays, so Context() has something to return even with more end tags than
  // start tags.
  void DropContext() {
    if (open_.size() > 1) open_.pop_back();
  }

  std::string Take() {
    entity_start_ = std::string::npos;
    return std::exchange(token_, {});
  }

  // Of all references, only those of quotes are resolved.
  void Append(char byte) {
    token_ += byte;
    // Holds the first '&' until a ';' comes. In "a&quot;b" it is at 1, and the six characters from
    // there become one quote. In "&&quot;" the text from the first '&' matches neither name and
    // stays as it is.
    if (byte == '&' && entity_start_ == std::string::npos) entity_start_ = token_.size() - 1;
    if (byte != ';' || entity_start_ == std::string::npos) return;
    const std::string_view entity = std::string_view(token_).substr(entity_start_);
    const char quote = entity == "&apos;" ? '\'' : entity == "&quot;" ? '"' : '\0';
    if (quote) token_.replace(entity_start_, std::string::npos, 1, quote);
    entity_start_ = std::string::npos;
  }

  void Flush() {
    digest_.Update(base::AsBytes(canonical_));
    canonical_.clear();
  }

  // Pending text of nothing but blanks is overwritten here, so indentation before a start tag does
  // not count; before an end tag it does. Other text goes to the digest first.
  void StartTag(const std::string& name) {
    if (!std::ranges::all_of(canonical_, IsBlank)) Flush();
    canonical_ = InInstruction() ? "<?" : "<";
    canonical_ += name;
    started_name_ = name;
    started_instruction_ = InInstruction();
  }

  void EndStartTag() {
    if (!InElement()) return;
    canonical_ += '>';
    Flush();
  }

  // An empty element is written as a pair of tags: "<a/>" becomes "<a></a>". An instruction gets
  // its data and "?>".
  void CloseEmpty() {
    if (InInstruction()) (canonical_ += ' ') += Take();
    // For an element, this drops an attribute name that never got a value.
    Take();
    if (InElement() || InInstruction()) {
      canonical_ += started_instruction_ ? "?>" : "></" + started_name_ + ">";
      Flush();
    }
    DropContext();
    state_ = State::kText;
  }

  void Step(char byte) {
    switch (state_) {
      case State::kText:
        if (byte != '<') return Append(byte);
        if (const std::string text = Take(); InElement()) canonical_ += text;
        // Stands for the tag just opened until its kind is known.
        open_.push_back(Kind::kPlain);
        state_ = State::kTagOpen;
        return;
      case State::kTagOpen:
        return StepTagOpen(byte);
      case State::kBang:
        if (byte == '-') {
          open_.back() = Kind::kComment;
          dashes_ = 0;
          state_ = State::kCommentOpen;
          return;
        }
        closers_ = ">";
        state_ = State::kDeclaration;
        return StepDeclaration(byte);
      case State::kCommentOpen:
        state_ = State::kComment;
        return;
      case State::kComment:
        return StepComment(byte);
      case State::kTagName:
        return StepTagName(byte);
      case State::kAttributeName:
        return StepAttributeName(byte);
      case State::kAfterAttributeName:
        if (byte == '=') {
          quote_ = '\0';
          state_ = State::kAttributeValue;
        } else if (InInstruction()) {
          // No '=' follows the first word, so it was data. In "<?acrobat JavaScript
          // strictScoping?>" the word "JavaScript" goes back into the token, and the byte at hand
          // is read again as data.
          token_ = attribute_name_ + ' ';
          state_ = State::kInstructionData;
          Step(byte);
        }
        return;
      case State::kAttributeValue:
        return StepAttributeValue(byte);
      case State::kSlash:
        if (byte == '>') return CloseEmpty();
        token_ += state_before_slash_ == State::kInstructionData ? '?' : '/';
        state_ = state_before_slash_;
        return Step(byte);
      case State::kEndTagName:
        if (IsBlank(byte)) return;
        if (byte != '>') return Append(byte);
        // Two levels go: first the kPlain that this tag's own '<' pushed, then the element that it
        // closes. In between, that element is on top, as InElement() needs. The name is compared
        // with nothing.
        DropContext();
        if (const std::string name = Take(); InElement()) {
          canonical_ += "</" + name + ">";
          Flush();
        }
        DropContext();
        state_ = State::kText;
        return;
      case State::kInstructionData:
        if (byte == '?') return Slash();
        token_ += byte;
        return;
      case State::kDeclaration:
        return StepDeclaration(byte);
    }
  }

  void Slash() {
    state_before_slash_ = state_;
    state_ = State::kSlash;
  }

  void StepTagOpen(char byte) {
    if (IsBlank(byte)) return;
    switch (byte) {
      case '!':
        state_ = State::kBang;
        return;
      case '/':
        state_ = State::kEndTagName;
        return;
      case '>':
        DropContext();
        state_ = State::kText;
        return;
      case '?':
        open_.back() = Kind::kInstruction;
        break;
      default:
        open_.back() = Kind::kElement;
        token_ += byte;
    }
    state_ = State::kTagName;
  }

  // Dashes are held back until the next byte shows whether they are text: "a-b" gets its dash
  // back, while "-->" leaves none in the token. A comment is written in any context.
  void StepComment(char byte) {
    if (byte == '-') {
      ++dashes_;
    } else if (byte == '>' && dashes_ == 2) {
      canonical_ += "<!--" + Take() + "-->";
      Flush();
      DropContext();
      state_ = State::kText;
    } else {
      token_.append(dashes_, '-');
      token_ += byte;
      dashes_ = 0;
    }
  }

  void StepTagName(char byte) {
    if (!IsBlank(byte) && byte != '/' && byte != '>' && byte != '?') {
      token_ += byte;
      return;
    }
    StartTag(Take());
    if (byte == '>') {
      EndStartTag();
      state_ = State::kText;
    } else if (IsBlank(byte)) {
      state_ = State::kAttributeName;
    } else {
      Slash();
    }
  }

  void StepAttributeName(char byte) {
    if (IsBlank(byte) && token_.empty()) return;
    if (IsBlank(byte) || byte == '=') {
      attribute_name_ = Take();
      quote_ = '\0';
      state_ = byte == '=' ? State::kAttributeValue : State::kAfterAttributeName;
    } else if (byte == '/' || byte == '?') {
      Slash();
    } else if (byte == '>') {
      Take();
      EndStartTag();
      state_ = State::kText;
    } else {
      token_ += byte;
    }
  }

  // A value is written in double quotes behind one space, whatever the source has: "b = 'x'"
  // becomes "b="x"". Bytes before the opening quote are skipped.
  void StepAttributeValue(char byte) {
    if (!quote_) {
      if (byte == '"' || byte == '\'') quote_ = byte;
    } else if (byte == quote_) {
      canonical_ += ' ' + attribute_name_ + "=\"" + Take() + '"';
      state_ = State::kAttributeName;
    } else {
      Append(byte);
    }
  }

  // closers_ is a stack of the signs still awaited, the declaration's own '>' at the bottom, and
  // is never empty on entry. An opening quote is kept, but all up to and including its partner is
  // swallowed: "[CDATA[a"b"c]]" leaves "[CDATA[a"c]]".
  void StepDeclaration(char byte) {
    const char closer = closers_.back();
    if (closer == '"' || closer == '\'') {
      if (byte == closer) closers_.pop_back();
      return;
    }
    if (byte == closer) {
      closers_.pop_back();
      if (!closers_.empty()) return Append(byte);
      const std::string text = Take();
      // Only after this is the surrounding element on top again for InElement().
      DropContext();
      if (text.size() >= 9 && text.starts_with("[CDATA[") && text.ends_with("]]") && InElement()) {
        canonical_ += "<!" + text + ">";
      }
      state_ = State::kText;
      return;
    }
    constexpr std::string_view kOpeners = "\"'(<[", kClosers = "\"')>]";
    if (const size_t kind = kOpeners.find(byte); kind != kOpeners.npos) closers_ += kClosers[kind];
    Append(byte);
  }

  Sha1Context& digest_;
  std::string canonical_;  // not yet in the digest
  std::string token_, attribute_name_, started_name_;
  std::string closers_;
  std::vector<Kind> open_ = {Kind::kPlain};
  size_t entity_start_ = std::string::npos;
  size_t dashes_ = 0;
  State state_ = State::kText;
  State state_before_slash_ = State::kText;
  char quote_ = '\0';
  bool started_instruction_ = false;
};

}  // namespace

// With a new reader for each packet, an element left open in one can't change how the next is
// read.
void CXFA_ChecksumContext::HashRange(std::string_view packet) { CanonicalReader(digest_).Read(packet); }

std::string CXFA_ChecksumContext::Finish() {
  const Sha1Context::Value digest = digest_.Finish();
  return Base64Encode({reinterpret_cast<const char*>(digest.data()), digest.size()});
}
