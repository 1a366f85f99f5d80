// The numbered errors that hosts are told, and their messages. Hosts hold the numbers: never reorder.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

namespace vexa {

enum TQXErrGroup : uint8_t {
  errException,
  errLogging,  // these two are only logged
  errLoggingX,
  errLoggingAPI,
  errErrFatal,
  errErrProblem,
  errErrFormat,
  errParameter,
  errNotImplement,
};

enum TQXErrNr : uint8_t {
  errNoError,
  errNoErrorReturnInt,
  errNoErrorReturnName,
  errNoErrorReturnBuffer2,
  errNoErrorDataStrReturn,
  errNoErrorHGLOBALReturn,
  errNoErrorInterfaceReturn,
  errNoErrorExtReturn,
  errDialogIsOpen,
  errMessage,
  errExceptionMsg,
  errParamIsNULL,
  errParamBufferUnexpected,
  errParamNotExpected,
  errSParamNotExpected,
  errIOExceptionMsg,
  errEditorIsNotInitialized,
  errNotImplemented,
  errCommandIDtooLarge,
  errDontFindCommand,
  errFileNotFound,
  errEntryNotFound,
  errIllegalParameter,
  errUnknownPropertyId,
  errPropertyNotSelected,
  errNoStyleSelected,
  errCannotFindStyle,
  errThereIsNoCurrentBlock,
  errXMLDataNotLoaded,
  errEditorNotInCorrectState,
  errInterfaceNotDefined,
  errDialogNotImplemented,
  errLast,
};

using ErrorArguments = std::initializer_list<std::variant<int, std::u16string_view>>;

// The message with the arguments in place of its %d and %s. When they do not fit, a text that says so.
std::u16string ErrorText(TQXErrNr number, ErrorArguments arguments);

}  // namespace vexa
