/* Converts one file again and again in one process: conversions FILE COUNT THREADS. Each thread makes COUNT
 * PDFs in memory. Prints the seconds, the seconds of all processors, and the memory in KB after the first
 * tenth and at the end. */
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>
#include <unistd.h>

#include "vexa/convert.h"

enum { kMostThreads = 64 };

static const char* file;
static int count;

static double seconds(clockid_t clock) {
  struct timespec t;
  clock_gettime(clock, &t);
  return (double)t.tv_sec + (double)t.tv_nsec * 1e-9;
}

static long resident_kb(void) {
  long size = 0, resident = 0;
  FILE* status = fopen("/proc/self/statm", "r");
  if (!status || fscanf(status, "%ld %ld", &size, &resident) != 2) exit(1);
  fclose(status);
  return resident * (sysconf(_SC_PAGESIZE) / 1024);
}

static void convert(void) {
  intptr_t pdf = vexa_CreatePDFFromFileA(file, 0, "CidFontMode=1", NULL, VEXA_SOURCE_IS_FILE, 0, NULL, NULL);
  if (!pdf) {
    fprintf(stderr, "Cannot convert %s\n", file);
    exit(1);
  }
  vexa_MemoryFree(pdf);
}

static void* work(void* early_kb) {
  for (int i = 0; i < count; ++i) {
    convert();
    if (i == count / 10) *(long*)early_kb = resident_kb();
  }
  return NULL;
}

int main(int given, char** arguments) {
  int threads = given == 4 ? atoi(arguments[3]) : 0;
  if (threads < 1 || threads > kMostThreads) {
    fprintf(stderr, "usage: conversions FILE COUNT THREADS\n");
    return 1;
  }
  file = arguments[1];
  count = atoi(arguments[2]);
  convert(); /* finds the fonts */

  pthread_t workers[kMostThreads];
  long early_kb[kMostThreads] = {0};
  double start = seconds(CLOCK_MONOTONIC), cpu_start = seconds(CLOCK_PROCESS_CPUTIME_ID);
  for (int i = 0; i < threads; ++i)
    if (pthread_create(&workers[i], NULL, work, &early_kb[i]) != 0) return 1;
  for (int i = 0; i < threads; ++i) pthread_join(workers[i], NULL);
  printf("%.4f %.4f %ld %ld\n", seconds(CLOCK_MONOTONIC) - start,
         seconds(CLOCK_PROCESS_CPUTIME_ID) - cpu_start, early_kb[0], resident_kb());
  return 0;
}
