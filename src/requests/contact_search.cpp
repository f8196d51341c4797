#include "requests/contact_search.h"

bool IsTooShortOrLong(const CNVWebServiceContext& context, const Welm::CStringT& key) {
  const int32_t shortest = context.user.shortestSearch, longest = context.user.longestSearch;
  const size_t least = shortest == 1 || shortest == 2 ? shortest : 3;
  const size_t most = longest >= 64 ? longest : 63;
  return !key.empty() && (key.size() < least || key.size() > most);
}
