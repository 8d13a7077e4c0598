#pragma once

// The rulings and fills that show a table on its page.

#include <vector>

#include "editors/section/object_loan.h"

class CJXQPDF_TableEditHandle;

// Fills lie beneath everything that is in the table, rulings above. All of them are made from the table's
// cells and grid: whoever changes those calls Update, and never touches the objects.
class TableDrawing {
 public:
  // For a copy of another table.
  void CopyLook(const TableDrawing& other) { dashes_ = other.dashes_; }
  // The rulings and fills that the page came with.
  void SetOriginals(std::vector<CJXQPDF_PageObject*> originals);

  bool IsShown() const { return shown_; }
  // Takes the originals off the page, and shows what is made from the cells. False without a page.
  bool Show(const CJXQPDF_TableEditHandle& table);
  // Makes anew what has changed. Nothing happens while it is not shown.
  void Update(const CJXQPDF_TableEditHandle& table);
  // The other way round: the page is as it was before Show.
  void ShowOriginals(const CJXQPDF_TableEditHandle& table);
  // The originals will not be wanted any more.
  void Keep(const CJXQPDF_TableEditHandle& table);
  // The table is deleted, or comes back.
  void SetRemoved(const CJXQPDF_TableEditHandle& table, bool removed);

  // On the page now: what is made from the cells, or the originals.
  std::vector<CJXQPDF_PageObject*> GetObjects() const;

 private:
  struct Shape {  // one ruling or fill
    bool operator==(const Shape&) const = default;
    CJXQ_PointF from, to;  // corners of a filled rectangle, or ends of a line
    int colour = 0;
    float line_width = 0;  // 0 for a filled rectangle
    bool is_dashed = false;
  };
  struct Layer {
    std::vector<Shape> shapes;
    std::vector<CJXQPDF_PageObject*> objects;  // on the page, unless somebody has destroyed them
  };
  static std::vector<Shape> FillsOf(const CJXQPDF_TableEditHandle& table);
  static std::vector<Shape> RulingsOf(const CJXQPDF_TableEditHandle& table);
  std::unique_ptr<CJXQPDF_PageObject> MakeObject(const Shape& shape) const;
  void Set(CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table, Layer& layer, std::vector<Shape> shapes);

  std::vector<CJXQPDF_PageObject*> originals_;
  editors::ObjectLoan loan_;
  std::vector<float> dashes_ = {1.44f, 0.48f};  // or those of the originals
  Layer fills_, rulings_;
  bool shown_ = false;
  bool removed_ = false;
  bool removed_with_originals_ = false;  // which come back with the table
};
