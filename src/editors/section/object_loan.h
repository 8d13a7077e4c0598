#pragma once

// An editor borrows objects from a page: while it shows their content itself, they are off the page's list.

#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "pdf/page/page.h"

namespace editors {

// Remembers where each object stood, whatever happens to the page and to other loans meanwhile. Objects that
// are neither given back nor replaced go back when the loan ends, so no content can get lost between page and
// editor.
//
//   loan.Take(page, objects);                      // the editor opens
//   loan.SetStandIns(make_objects(words));         // it has new content ...
//   loan.ShowStandIns();                           // ... and lets the page draw that while nobody types
//   loan.Replace();  or  loan.GiveBack();          // the editor closes
//
// Once the page has gone, there is nothing left to do: the objects are destroyed with the loan.
class ObjectLoan {
 public:
  using Objects = std::vector<std::unique_ptr<CJXQPDF_PageObject>>;

  ObjectLoan();
  ObjectLoan(ObjectLoan&&) noexcept;
  ObjectLoan& operator=(ObjectLoan&&) noexcept;
  ~ObjectLoan();

  // ---- The borrowed objects ----
  // Those that the page does not list are passed over. All loans of one ObjectLoan are from one page.
  void Take(CJXQPDF_Page& page, std::span<CJXQPDF_PageObject* const> objects);
  std::span<const std::unique_ptr<CJXQPDF_PageObject>> GetObjects() const { return objects_; }
  // Gives the borrowed objects back to their places, and destroys the stand-ins. False if the page has gone.
  bool GiveBack();
  // They stand on the page themselves until HideStandIns takes them off again. Stand-ins are destroyed.
  void ShowBorrowed();

  // ---- What stands in their place ----
  using Places = std::vector<const CJXQPDF_PageObject*>;

  // Destroys the present ones. `places` has for each of the first ones the borrowed object right above which
  // it comes.
  void SetStandIns(Objects stand_ins, const Places& places = {});
  const std::vector<CJXQPDF_PageObject*>& GetStandIns() const { return stand_ins_; }  // on the page or off it
  // The stand-ins without a place of their own come, in order, where the topmost borrowed object stood: lower
  // down, the ground of a table's next row would hide them. On top of the page if nothing is borrowed.
  // `was_moved`: somebody has put them elsewhere, and nothing hides them there.
  void ShowStandIns(CJXQPDF_Page& page, bool was_moved = false);
  // Hands the stand-ins to somebody who puts them elsewhere on the page.
  Objects ShowStandInsElsewhere(CJXQPDF_Page& page);
  void HideStandIns();
  bool AreStandInsShown() const { return shown_; }
  // Returns whether the page shows the stand-ins, which may be none, or the borrowed objects.
  bool IsShown() const { return shown_ || !shown_borrowed_.empty(); }
  // The borrowed objects and the stand-ins, on the page or off it.
  std::vector<CJXQPDF_PageObject*> GetAll() const;
  // Takes the stand-ins off the page, for somebody who puts them elsewhere.
  Objects TakeStandIns();

  // Puts objects on the page while others are lent: right beneath, or above, all of `neighbours`, whether
  // those are on the page or off it. They come on top of the page if it knows none of them. With `form`, the
  // list of a form on the page, this and the next two are about that.
  static void PutBeside(CJXQPDF_Page& page, Objects objects,
                        std::span<const CJXQPDF_PageObject* const> neighbours, bool above,
                        CJXQPDF_PageObjects* form = nullptr);
  // To be called before an object is taken off that may be put back. As long as the result is kept, the page
  // knows the object's place, whatever is lent, moved or deleted around it.
  using KeptPlace = std::shared_ptr<const void>;
  static KeptPlace KeepPlace(CJXQPDF_Page& page, const CJXQPDF_PageObject& object,
                             CJXQPDF_PageObjects* form = nullptr);
  // Puts such an object back. Does nothing if the page does not know its place.
  static bool PutBack(CJXQPDF_Page& page, std::unique_ptr<CJXQPDF_PageObject>& object,
                      CJXQPDF_PageObjects* form = nullptr);
  // To be called before the page gets other objects. Its loans are then as if it had gone, until it has the
  // same objects again and Attach is called with the result.
  static std::shared_ptr<void> Detach(CJXQPDF_Page& page);
  static void Attach(CJXQPDF_Page& page, const std::shared_ptr<void>& detached);
  // The page keeps the stand-ins for good, and the borrowed objects are destroyed. Without stand-ins the page
  // then has nothing in this place.
  void Replace(CJXQPDF_Page& page);

 private:
  class DrawingOrder;

  bool HasPage() const;

  std::shared_ptr<DrawingOrder> order_;
  Objects objects_;
  std::vector<CJXQPDF_PageObject*> shown_borrowed_;
  std::vector<CJXQPDF_PageObject*> stand_ins_;
  Objects hidden_stand_ins_;                                                         // those off the page
  std::unordered_map<const CJXQPDF_PageObject*, const CJXQPDF_PageObject*> places_;  // of stand-ins
  bool shown_ = false;
};

}  // namespace editors
