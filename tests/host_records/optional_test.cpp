#include <gtest/gtest.h>

#include "records/all.h"
#include "serialize_util.h"

#ifdef GOOGLE_PROTOBUF_VERSION
#error "The headers of records must do without protobuf."
#endif

namespace {

TEST(Optional, KnowsAbsentFromEmpty) {
  Optional<Welm::CStringT> text;
  EXPECT_FALSE(text.present);

  text = "";
  EXPECT_TRUE(text.present);

  text = "secret";
  text = {};
  EXPECT_FALSE(text.present);
  EXPECT_EQ(text.value, "");

  OptionalField<std::vector<int>> list;
  list.Fill().push_back(1);
  EXPECT_TRUE(list.present);
}

}  // namespace
