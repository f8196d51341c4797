#include "requests/web_files.h"

Draft GetWebFile(CNVWebServiceContext& context, const Welm::CStringT& url, int32_t type) {
  Welm::CStringT lower = url;
  Welm::welm_astr_lwr(lower);
  const bool isWhole = lower.starts_with("http://") || lower.starts_with("https://");
  Draft draft =
      isWhole ? Get(context, url, "", type) : Get(context, context.GetWebServerURL(), url, type);
  draft.Needs(url).Policy();
  return draft;
}
