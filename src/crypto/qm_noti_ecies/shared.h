// What both halves share: the header, curves and how a failure is reported.
#pragma once

#include <openssl/err.h>
#include <openssl/objects.h>

#include <cstdio>
#include <source_location>

#include "crypto/qm_noti_ecies/qm_noti_ecies.h"

namespace ecies {

/// The first bytes of every full message, which are also what its seal covers beside the payload.
inline constexpr uint8_t header[] = {0x5A, 0xEC, 0x1E, 0x01};

/// Null for a number that is no curve.
inline const char* CurveName(int32_t nid) {
  EC_GROUP* group = EC_GROUP_new_by_curve_name(nid);
  EC_GROUP_free(group);
  return group ? OBJ_nid2sn(nid) : nullptr;
}

struct Message {
  Message(const char* text, std::source_location where = std::source_location::current())
      : format(text), line(where.line()) {}
  const char* format;
  unsigned line;
};

/// Always -1, so that a caller returns it.
template <class... Values>
int FailIn(const char* source, const Message& message, Values... values) {
  char text[1024];
  if constexpr (sizeof...(values) == 0) {
    snprintf(text, sizeof text, "%s", message.format);
  } else {
    snprintf(text, sizeof text, message.format, values...);
  }
  ERR_print_errors_fp(stderr);
  fprintf(stderr, "[error] %s:%-4u %s", source, message.line, text);

  // Readers of the hook's log expect each failure as a pair of lines.
  dump_qm_log("%s", text);
  dump_qm_log("%s", text);
  return -1;
}

}  // namespace ecies
