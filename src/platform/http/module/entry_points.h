// What a download module exports. A connection is used by one thread at a time.
#pragma once

extern "C" {

// A connection, or a null pointer.
void* qxhttp_Init(const char* access, void* user);
// Fetches the body and answers its length; 0 or less for a failure. A time of 0 is the module's own limit.
int qxhttp_get(void* connection, const char* address, int milliseconds);
// Hands over the fetched bytes, once, and answers how many.
int qxhttp_copydata(void* connection, void* buffer, int size);
void qxhttp_Exit(void* connection);
}
