// Makes the embedded objects of this folder known to the registry, and the form fields to the painter.
#pragma once

namespace vexa {

void StartObjects();

}  // namespace vexa
