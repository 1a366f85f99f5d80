// The base of the objects through which a host reads and edits a document. Each of their methods goes through
// one of these doors, which do all that must happen around it:
//
//   Read          answers
//   ReadLaidOut   answers after the pages have been brought up to date
//   Move          takes the cursor elsewhere, and ends the selection
//   Type          puts something in at the cursor, in place of what is selected
//   Erase         deletes what is selected, or what stands there
//   Add           adds a paragraph, row, table or section, and takes the cursor there
//   Mark          marks a place: a note
//   MarkSelected  marks what is selected: a link, a merged cell
//   Edit          changes what it names. Cursor and selection stay with their text
//   Load          gives a document another text, or an earlier one
//
// Additions and marks delete nothing. After a mark typing goes on behind it, while a look that is set next
// still reaches what was selected.
//
// All from Type on are refused while the document is busy, and what they change in a text is one step of
// undo, but for Load. Afterwards the document counts as modified, and the next question about its pages has
// it laid out. An answer of false or 0 means that nothing was changed.
//
// What they throw is logged, and the result is then zero.
#pragma once

#include <type_traits>

#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/interfaces/component.h"
#include "wordproc/core/interfaces/host_call.h"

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
  virtual TQXRTFDataCollectionBase* EditedDocument() const = 0;    // may be null
  virtual TQXRTFDataBlock* EditedText() const { return nullptr; }  // whose changes are recorded for undo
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
  Status Move(Body&& body) const noexcept {
    return this->Guard([&] {
      const HostMove move(EditedDocument());
      body();
    });
  }
  template <class Result, class Body>
  Status Move(Result* result, Body&& body) const noexcept {
    return this->Answer(result, [&] {
      const HostMove move(EditedDocument());
      return body();
    });
  }

  template <class Body>
  Status Type(Body&& body) const noexcept {
    return Change<HostInput>(body);
  }
  template <class Result, class Body>
  Status Type(Result* result, Body&& body) const noexcept {
    return Change<HostInput>(result, body);
  }

  template <class Body>
  Status Erase(Body&& body) const noexcept {
    return Change<HostInput>(body, HostInput::Needs::Nothing);
  }

  template <class Body>
  Status Add(Body&& body) const noexcept {
    return Change<HostAddition>(body);
  }
  template <class Result, class Body>
  Status Add(Result* result, Body&& body) const noexcept {
    return Change<HostAddition>(result, body);
  }

  template <class Result, class Body>
  Status Mark(Result* result, Body&& body) const noexcept {
    return Change<HostMark>(result, body, HostMark::Selection::Passed);
  }
  template <class Result, class Body>
  Status MarkSelected(Result* result, Body&& body) const noexcept {
    return Change<HostMark>(result, body, HostMark::Selection::Meant);
  }

  template <class Body>
  Status Edit(Body&& body) const noexcept {
    return Change<HostEdit>(body);
  }
  template <class Result, class Body>
  Status Edit(Result* result, Body&& body) const noexcept {
    return Change<HostEdit>(result, body);
  }

  template <class Body>
  Status Load(Body&& body) const noexcept {
    return Change<NoStep>(body);
  }
  template <class Result, class Body>
  Status Load(Result* result, Body&& body) const noexcept {
    return Change<NoStep>(result, body);
  }

 private:
  struct NoStep {
    NoStep(TQXRTFDataCollectionBase*, TQXRTFDataBlock*) {}
  };

  virtual void NoteChange() const { NoteEdit(EditedDocument()); }

  template <class Door, class Body, class... How>
  Status Change(Body& body, How... how) const noexcept {
    return this->Guard([&] {
      RequireEditable();
      const bool done = [&] {
        [[maybe_unused]] const Door door(EditedDocument(), EditedText(), how...);
        if constexpr (std::is_same_v<decltype(body()), bool>) return body();
        body();
        return true;
      }();
      if (done) NoteChange();
    });
  }
  template <class Door, class Result, class Body, class... How>
  Status Change(Result* result, Body& body, How... how) const noexcept {
    return this->Answer(result, [&] {
      RequireEditable();
      const auto done = [&] {
        [[maybe_unused]] const Door door(EditedDocument(), EditedText(), how...);
        return body();
      }();
      if (done) NoteChange();
      return done;
    });
  }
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
