// What an editor can be asked to bring up to date. Hosts hold the numbers. Kinds marked "told" make the
// editor do nothing: they are for descendants and for the two events of the queue.
#pragma once

namespace vexa {

enum UpdateKind : int {
  QXUPD_NONE = 0,
  QXUPD_REFORMAT = 1,  // when the document needs it
  QXUPD_PAGES = 2,     // arranges the pages on the desktop
  QXUPD_REPAINT = 3,
  QXUPD_ATTRIBUTES = 4,
  QXUPD_SELECTION = 5,
  QXUPD_SHOWCURSOR = 6,
  QXUPD_UNDOSTATE = 7,
  QXUPD_NEEDFOCUS = 8,
  QXUPD_PAGESREORDERED = 9,  // told
  QXUPD_CARET = 10,
  QXUPD_SCROLLBARS = 11,
  QXUPD_LOCATEPOSITION = 12,
  QXUPD_SCROLLEDHORIZONTALLY = 13,  // told
  QXUPD_AFTERCURSORMOVE = 14,       // told
  QXUPD_TEXTLOADED = 15,
  QXUPD_REFORMATPAGES = 16,
  QXUPD_DELAYEDINVALIDATE = 17,  // no request: the argument of DelayedInvalidate
  QXUPD_CHECKBODY = 18,
  QXUPD_RESETSCROLLBARS = 19,
  QXUPD_RESIZE = 20,
  QXUPD_SELECTIONDELETED = 21,
  QXUPD_CHANGED = 22,       // told
  QXUPD_STYLESHEET = 23,    // told
  QXUPD_CTRLSPACE = 50,     // told
  QXUPD_CTRLSHIFTTAB = 51,  // told
  QXUPD_FILENAME = 52,      // told
  QXUPD_MODIFIED = 53,      // told, with the new value
  QXUPD_REFORMATALL = 54,
  QXUPD_INITREFORMATALL = 55,
  QXUPD_SYNCRONIZE = 70,  // told
  QXUPD_INVALIDATE = 71,
  QXUPD_DORESIZE = 72,
  // Steps of automatic scrolling. They are neither merged nor recorded.
  QXUPD_SCROLLUP = 201,
  QXUPD_SCROLLDOWN = 202,
  QXUPD_SCROLLLEFT = 203,
  QXUPD_SCROLLRIGHT = 204,
};

constexpr int kLastRecordedUpdate = 200;

}  // namespace vexa
