// Names of files and what the file system says of them. "/" and "\" both separate folders on input.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/runtime/dates.h"

namespace vexa {

std::string NativePath(std::u16string_view path);  // UTF-8 with "/", for the system's own calls

bool FileExists(std::u16string_view path);
bool IsRegularFile(std::u16string_view path);  // no device or pipe, whose reading might never end
bool FolderExists(std::u16string_view path);
std::optional<DateTime> FileModified(std::u16string_view path);     // local time
bool SameFile(std::u16string_view a, std::u16string_view b);        // behind both names, or to be made there
bool MakeFolders(std::u16string_view path);                         // with its parents
bool RemoveFile(std::u16string_view path);                          // leaves devices, pipes and links alone
bool RenameFile(std::u16string_view from, std::u16string_view to);  // in place of one that is there
std::string ReadWholeFile(std::u16string_view path);                // raises a StreamError
// All of the bytes, or a StreamError and the file as it was. Devices and pipes are written where they are.
void ReplaceFile(std::u16string_view path, std::string_view bytes);
// An empty file that only this user can read, whose path starts so. Raises a StreamError.
std::u16string CreateUniqueFile(std::u16string_view pathStart);

std::u16string FileExtension(std::u16string_view path);  // with its dot, as written; empty when none
std::u16string FileFolder(std::u16string_view path);     // without the last separator
std::u16string FileNameOnly(std::u16string_view path);
std::u16string JoinPath(std::u16string_view folder, std::u16string_view name);

std::u16string TemporaryFolder();  // private to this user
std::u16string LibraryFolder();    // where libvexa.so lies

}  // namespace vexa
