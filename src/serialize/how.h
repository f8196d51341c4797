// How much of a record is written into its message.
#pragma once

enum class How : char {
  Filled,  // texts that are not empty, and every number
  All,     // empty texts too
  Sparse,  // neither empty texts nor zeros
};
