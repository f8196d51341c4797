// The codes that sinks and records bring. Others are the server's own and pass through as they are,
// or tell where a transfer has failed (from 100,000 on). Some calls have codes of their own, which
// stand beside them or here:
//
//     -1  the request was given up, or no other code tells what went wrong
//   5, 6  no reply to a business call, or none that can be read; 5 also for codes of a sign-in
//    111  a calendar refuses the login or the token; 112: it doesn't understand the request
//    112  from others than calendars: the server only names another address
//   1204  the server makes no calendar file for that meeting
//   4039  a calendar wants a new access token
//   5000  the server refuses the text of a QR code
//   5005  another way was faster to start or join the meeting, or no proxy was found in time
//   5006  the server wants an id of the client that it can't get
//   5019  Google answers no more today
//   5021  calendars of the product: no permission; 5022: no such calendar; 5023: it exists already;
//         5024: it takes no attachments; 5025: a wrong time; 5026: too many requests
//   5026  rules of the company forbid the meeting
//   5030  contacts behind the notification service: they are busy, so ask for that page once more
//   5031  Exchange refuses the login; 5032: no such folder; 5033: no right to act for that mailbox;
//         5034: no such mailbox; 5037: this way to log in isn't offered any more
//   5035  the event has been deleted
//   5060  a file of the chat can't be written; 5061: it is gone; 5062: this user may not have it;
//         5063: the server can't get it from its storage
#pragma once

#include <cstdint>

namespace ResultCode {

constexpr int32_t kGood = 0;
constexpr int32_t kUnreadable = 100;   // the reply
constexpr int32_t kIncomplete = 5002;  // the reply lacks what was asked for
constexpr int32_t kNoReply = 5003;

}  // namespace ResultCode
