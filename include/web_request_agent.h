// Business calls under a common name, by which they can be cancelled together.
#pragma once

#include <memory>

#include "callbackable_entity.h"

class IqWebServiceMeeting;
class IqWebServicePT;

/// Its calls end with its last owner.
class qWebRequestAgent {
 public:
  virtual ~qWebRequestAgent() = default;

  /// 0: nothing was sent.
  virtual int32_t SendRequest(std::shared_ptr<NV_webservice::CallbackableEntity> entity) = 0;
  /// Reason 0 cancels all of them; any other leaves them alone. Nobody is told, and transfers that
  /// are under way go on.
  virtual int32_t CancelRequests(int32_t reason) = 0;
  /// Reasons are those of INVWebServiceAPI::PostToClientThread.
  virtual void CancelRequest(const Welm::CStringT& requestId, int32_t reason) = 0;
  /// 0: its calls go on when the user signs out. It is 1 at first.
  virtual void SetOption(int32_t option) = 0;

  // Business services whose calls are this agent's.

  virtual IqWebServicePT& GetPTService() = 0;
  virtual IqWebServiceMeeting& GetMeetingService() = 0;
};

class qWebRequestAgentFactory {
 public:
  virtual ~qWebRequestAgentFactory() = default;

  /// There is one for each name; it is made when somebody asks for it.
  virtual std::shared_ptr<qWebRequestAgent> GetWebRequestAgent(const Welm::CStringT& name) = 0;
  /// 0: there is none of that name.
  virtual int32_t ReleaseWebRequestAgent(const Welm::CStringT& name) = 0;
};
