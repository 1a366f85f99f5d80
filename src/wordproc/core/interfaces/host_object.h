// The base of the objects through which a host reads and edits a document. Each of their methods is one of
// three verbs, which do all that must happen around it:
//
//   Read         answers
//   ReadLaidOut  answers after the pages have been brought up to date
//   Edit         is refused while the document is busy. Afterwards the document counts as modified, and the
//                next question about its pages has it laid out. An answer of false or 0 means that nothing
//                was changed
//
// What they throw is logged, and the result is then zero.
#pragma once

#include <type_traits>

#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/interfaces/component.h"

namespace vexa {

// For edits of which a part is made elsewhere. A layout, load or save that is under way sees them by itself.
void NoteEdit(TQXRTFDataCollectionBase* document);
void NoteSetting(TQXRTFDataCollectionBase* document);  // it only changes the pages
// The events of a layout, a load or a save answer from what there is.
void BringUpToDate(TQXRTFDataCollectionBase* document);

template <class Interface>
class HostObject : public QXDispatch<Interface> {
 public:
  using QXDispatch<Interface>::QXDispatch;

 protected:
  virtual TQXRTFDataCollectionBase* EditedDocument() const = 0;  // may be null
  virtual void RequireEditable() const { BusyText::Refuse(EditedDocument()); }

  template <class Body>
  Status Read(Body&& body) const noexcept {
    return this->Guard(body);
  }
  template <class Result, class Body>
  Status Read(Result* result, Body&& body) const noexcept {
    return this->Answer(result, body);
  }

  template <class Body>
  Status ReadLaidOut(Body&& body) const noexcept {
    return this->Guard([&] {
      BringUpToDate(EditedDocument());
      body();
    });
  }
  template <class Result, class Body>
  Status ReadLaidOut(Result* result, Body&& body) const noexcept {
    return this->Answer(result, [&] {
      BringUpToDate(EditedDocument());
      return body();
    });
  }

  template <class Body>
  Status Edit(Body&& body) const noexcept {
    return this->Guard([&] {
      RequireEditable();
      bool done = true;
      if constexpr (std::is_same_v<decltype(body()), bool>)
        done = body();
      else
        body();
      if (done) NoteChange();
    });
  }
  template <class Result, class Body>
  Status Edit(Result* result, Body&& body) const noexcept {
    return this->Answer(result, [&] {
      RequireEditable();
      const auto done = body();
      if (done) NoteChange();
      return done;
    });
  }

 private:
  virtual void NoteChange() const { NoteEdit(EditedDocument()); }
};

// For what no file keeps, such as the sheet of labels: the document does not count as modified.
template <class Interface>
class HostSettings : public HostObject<Interface> {
 public:
  using HostObject<Interface>::HostObject;

 private:
  void NoteChange() const override { NoteSetting(this->EditedDocument()); }
};

}  // namespace vexa
