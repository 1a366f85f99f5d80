// Fetching from web addresses, through a module that lies beside the library. Until a host asks for the
// module nothing is ever fetched.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vexa {

constexpr std::u16string_view kDownloadModuleName = u"libqxhttpget64.so";

// Loads the module of that name from the library's own folder, once; a folder in the name is ignored. False
// when it is no download module or does not work; throws "Cannot load HTTP DLL" when it is not there.
// The access text goes to the module with every connection. Ours asks for none.
bool LoadHTTPHelperDLL(std::u16string_view fileName = kDownloadModuleName,
                       std::u16string_view accessText = {});
void UnloadHTTPHelperDLL();  // downloads that are running still end
bool DownloadsAvailable();

// The body behind an http or https address; blocks until it is there. Nothing without the module, for an
// error of the server, an empty body, and a download that takes too long or is too large. Any thread may
// call.
// A time of 0 is the module's own limit.
std::optional<std::string> Download(std::u16string_view url, int milliseconds = 0);

bool IsWebAddress(std::u16string_view name);  // begins with http:// or https://
// A server that lacks a picture often sends a page: "<" comes first, behind blanks and a byte-order mark.
bool LooksLikeMarkup(std::string_view bytes);

}  // namespace vexa
