#pragma once

// Draws the rulings and fills of a table on its page.

#include <vector>

#include "editors/section/object_loan.h"

class CJXQPDF_TableEditHandle;

// Fills lie below all contents of the table, and rulings above. Both are made from the cells and the grid:
// call Update after changing those, and do not change the objects themselves.
class TableDrawing {
 public:
  // Copies the dashes of another table.
  void CopyLook(const TableDrawing& other) { dashes_ = other.dashes_; }
  // Sets the rulings and fills that the page contains.
  void SetOriginals(std::vector<CJXQPDF_PageObject*> originals);

  bool IsShown() const { return shown_; }
  // Replaces the originals by rulings and fills that are made from the cells. Returns false without a page.
  bool Show(const CJXQPDF_TableEditHandle& table);
  // Replaces rulings and fills that have changed. Does nothing while the originals are shown.
  void Update(const CJXQPDF_TableEditHandle& table);
  // Restores the originals.
  void ShowOriginals(const CJXQPDF_TableEditHandle& table);
  // Destroys the originals.
  void Keep(const CJXQPDF_TableEditHandle& table);
  // The table moves without any change.
  void MoveBy(CJXQ_PointF by);
  // This is called when the table is deleted or restored.
  void SetRemoved(const CJXQPDF_TableEditHandle& table, bool removed);

  // Returns the rulings and fills that are on the page now.
  std::vector<CJXQPDF_PageObject*> GetObjects() const;

 private:
  struct Shape {  // one ruling or fill
    bool operator==(const Shape&) const = default;
    CJXQ_PointF from, to;  // corners of a filled rectangle, or ends of a line
    int color = 0;
    float line_width = 0;  // 0 for a filled rectangle
    bool is_dashed = false;
  };
  struct Layer {
    std::vector<Shape> shapes;
    std::vector<CJXQPDF_PageObject*> objects;  // on the page, unless they have been destroyed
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
  bool removed_with_originals_ = false;  // the originals return with the table
};
