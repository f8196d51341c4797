// An emitter whose call is answered with the generic message. The hub parses it, and looks after
// the web session first.
#pragma once

#include "qNet/emitters/base_emitter.h"

namespace com::norvane::webapp::proto {
class Response;
}

namespace NV_webservice {

class qWebserviceBaseEmitterInterface {
 public:
  virtual ~qWebserviceBaseEmitterInterface() = default;
  virtual EmitterResult HandleResponse(httprequest::CHttpRequest& request,
                                       const com::norvane::webapp::proto::Response& response) = 0;
};

}  // namespace NV_webservice
