#pragma once

// What an edit engine tells its owner. Every report may be left out.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/edit/text/records.h"

class IJXQ_Edit_UndoItem;

namespace pdf {

// How far the text reaches along one axis, for a scroll bar.
struct ScrollRange {
  float plate_begin = 0, plate_end = 0;
  float content_begin = 0, content_end = 0;
  float small_step = 0, big_step = 0;
  bool is_empty = false;
};

// A character that a font change left in its old font.
struct FontFallback {
  enum class Reason : uint8_t {
    kNoFont = 1,  // no font shows it; the requested one is embedded or drawn by the document
    kNoInstalledFont = 2,
    kNotInOwnFont = 3,  // not even the font that it has
  };
  Reason reason = Reason::kNoFont;
  char32_t character = 0;
  std::u16string font_name;
};

}  // namespace pdf

// What is to be shown. Points and rectangles are those of the page, as the text is scrolled. While a report
// is under way there is no second one.
class IJXQ_Edit_Notify {
 public:
  virtual ~IJXQ_Edit_Notify() = default;

  virtual void OnHorzScrollRange(const pdf::ScrollRange& /*range*/) {}
  virtual void OnVertScrollRange(const pdf::ScrollRange& /*range*/) {}
  virtual void OnHorzScrollPos(float /*x*/) {}
  virtual void OnVertScrollPos(float /*y*/) {}
  // The caret is a line from `head` down to `foot`; it hides while text is selected.
  virtual void OnCaret(bool /*is_visible*/, CJXQ_PointF /*head*/, CJXQ_PointF /*foot*/,
                       const CJXQPVT_WordPlace& /*place*/) {}
  // This is called for rich text when the caret has moved: what is typed there looks so.
  virtual void OnCaretProps(const CJXQPVT_SecProps& /*section*/, const CJXQPVT_WordProps& /*words*/) {}
  virtual void OnContentRect(const CJXQ_FloatRect& /*content*/) {}  // not scrolled
  virtual void OnInvalidateRect(const CJXQ_FloatRect& /*rect*/) {}
};

// What was edited; told afterwards. The places are the new and the old caret, if not said otherwise.
class IJXQ_Edit_OprNotify {
 public:
  using Place = CJXQPVT_WordPlace;

  virtual ~IJXQ_Edit_OprNotify() = default;

  virtual void OnInsertWord(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnInsertReturn(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnBackspace(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnDelete(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnClear(const Place& /*begin*/, const Place& /*end*/) {}  // what was removed
  virtual void OnInsertText(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnSetText(const Place& /*caret*/, const Place& /*old_caret*/) {}
  virtual void OnReplaceRange(const Place& /*begin*/, const Place& /*end*/) {}

  // The engine keeps the item.
  virtual void OnAddUndo(IJXQ_Edit_UndoItem& /*item*/) {}
  virtual CJXQ_FloatRect GetPageRect() { return {}; }
  // Returns whether somebody has chosen how large the box of the text is. Else it closes around the text when
  // that is aligned.
  virtual bool HasBoxOfItsOwn() { return false; }
  // Returns between which margins a new text stands that was begun in `box`; nothing for one that was there
  // before. If the text begins at the left of its column, their left sides are the same.
  virtual std::optional<CJXQ_FloatRect> GetColumn(const CJXQ_FloatRect& /*box*/) { return std::nullopt; }
  // Returns whether text outside this one begins with the next label of its list, whose last one is `label`.
  virtual bool ListGoesOnElsewhere(std::u16string_view /*next*/, std::u16string_view /*label*/) {
    return false;
  }
  // Returns whether texts outside this one begin with numbers of the form of `label`, but none of them
  // follows another, nor `label` one of them. Times, prices and dates are like that.
  virtual bool StandsAmongOtherNumbers(std::u16string_view /*label*/) { return false; }
  virtual void OnFontFallback(const std::vector<pdf::FontFallback>& /*characters*/) {}
};
