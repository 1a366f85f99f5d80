// All options and kinds that hosts and files hold by number. Who needs one group includes its own header.
#pragma once

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/basics/file_options.h"
#include "wordproc/core/basics/format_options.h"
#include "wordproc/core/basics/print_options.h"
#include "wordproc/core/basics/view_options.h"
