#pragma once

// Which class edits which kind of page object, and the order in which the keyboard reaches them.

#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "editors/page_objects/sdk_page_object.h"

class IPDFSDK_PageObjectHandler {
 public:
  virtual ~IPDFSDK_PageObjectHandler() = default;
  virtual std::string_view GetType() const = 0;  // of the objects: "PathObject"
  virtual std::string_view GetName() const = 0;
  virtual std::shared_ptr<CPDFSDK_PageObject> NewPageObject(CJXQPDF_PageObject& object,
                                                            CPDFSDK_ViewPage& view) const = 0;
};

class CPDFSDK_PageObjectHandlerMgr {
 public:
  CPDFSDK_PageObjectHandlerMgr();  // with the handlers of text, paths and shadings

  // A later handler of the same type takes over.
  void Register(std::unique_ptr<IPDFSDK_PageObjectHandler> handler);
  const IPDFSDK_PageObjectHandler* FindHandler(std::string_view type) const;

  // An object without a handler gets a wrapper that refuses all events.
  std::shared_ptr<CPDFSDK_PageObject> CreatePageObject(CJXQPDF_PageObject& object,
                                                       CPDFSDK_ViewPage& view) const;

  // An event, such as Forward(&CPDFSDK_PageObject::OnChar, object, 'a', 0). Neither null nor an object
  // without a handler uses it.
  template <class Result, class... Parameters, class... Arguments>
  Result Forward(Result (CPDFSDK_PageObject::*event)(Parameters...), CPDFSDK_PageObject* object,
                 Arguments&&... arguments) const {
    if (!object || !FindHandler(object->GetKindName())) return Result();
    return (object->*event)(std::forward<Arguments>(arguments)...);
  }

 private:
  std::vector<std::unique_ptr<IPDFSDK_PageObjectHandler>> handlers_;
};

// The objects of a list, the last first. What has the focus comes before all others, unless it is to stay in
// place.
class CPDFSDK_PageObjectIterator {
 public:
  using Objects = std::vector<std::shared_ptr<CPDFSDK_PageObject>>;
  struct Options {
    bool backward = false;
    bool focus_in_place = false;
    bool wrap = false;
  };
  CPDFSDK_PageObjectIterator(const Objects& objects, const CPDFSDK_PageObject* focus, const Options& options)
      : options_(options) {
    Rebuild(objects, focus);
  }

  void Rebuild(const Objects& objects, const CPDFSDK_PageObject* focus);
  const std::vector<CPDFSDK_PageObject*>& GetObjects() const { return objects_; }
  int Count() const { return static_cast<int>(objects_.size()); }
  // A position below 0 starts anew; past the end it becomes -1, with a null object.
  CPDFSDK_PageObject* Next(int& position) const { return Step(position, !options_.backward); }
  CPDFSDK_PageObject* Previous(int& position) const { return Step(position, options_.backward); }
  // Returns null past the end. From an object that is not in the list, or from null, it starts anew.
  CPDFSDK_PageObject* NextAfter(const CPDFSDK_PageObject* object) const {
    return StepFrom(object, !options_.backward);
  }
  CPDFSDK_PageObject* PreviousBefore(const CPDFSDK_PageObject* object) const {
    return StepFrom(object, options_.backward);
  }

 private:
  CPDFSDK_PageObject* Step(int& position, bool forward) const;
  CPDFSDK_PageObject* StepFrom(const CPDFSDK_PageObject* object, bool forward) const;

  const Options options_;
  std::vector<CPDFSDK_PageObject*> objects_;
};
