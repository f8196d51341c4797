// Many requests to a mailbox as one, each a part of the body.
#pragma once

#include "areas/calendar_mail/mail/mail_row.h"

void WriteLabelQueries(Draft& draft, MailLabelsRequest& r);
void WriteLabelDeletions(Draft& draft, MailLabelsRequest& r);
void WriteLabelUpdates(Draft& draft, MailLabelUpdatesRequest& r);
void WriteSettingQueries(Draft& draft, MailSettingsRequest& r);
void WriteThreadQueries(Draft& draft, MailThreadsRequest& r);
void WriteMessageQueries(Draft& draft, MailMessagesRequest& r);
