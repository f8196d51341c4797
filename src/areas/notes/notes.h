// The service for notes: a token for them, and notes that are shared in a meeting.
#pragma once

#include "core/hub_core.h"
#include "notes/notes_service.h"

class CQuroNotesWebService : public IQuroNotesWebService, public HubService {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;

  explicit CQuroNotesWebService(HubCore& core);

  void Open() { m_isOpen = m_knowsSession = true; }
  void Close() { m_isOpen = false; }

  void AddSink(IQuroNotesWebServiceSink* sink) override { m_sinks.Add(sink); }
  void RemoveSink(IQuroNotesWebServiceSink* sink) override { m_sinks.Remove(sink); }

  void SetNotesSettings(bool inMeeting, const NotesSettings& settings) override {
    m_settings[inMeeting] = settings;
  }
  const NotesSettings& GetNotesSettings(bool inMeeting) override { return m_settings[inMeeting]; }
  void SetQmkToken(const Welm::CSensitiveStringT& token) override { m_qmkToken = token; }
  bool HasValidWebSession() override;

  bool GetNotesTokenRequest(bool inMeeting, Text& id) override;
  bool GetStartCollaborationRequest(const NotesCollaborationParams& params, Text& id) override;

  // As a part of the hub.
  void BeforeTerm() override { m_sinks.Clear(); }
  /// Without a part about notes, the reply switches them off.
  void ServerSettings(const com::norvane::webapp::proto::Response& reply, bool inMeeting) override;

 private:
  void RequestDoneForNotesToken(CHttpRequest& request, bool failed);
  void RequestDoneForStartCollaboration(CHttpRequest& request, bool failed);

  HubCore& m_core;
  SinkList<IQuroNotesWebServiceSink> m_sinks;
  bool m_isOpen = false;
  bool m_knowsSession = false;  // since it was opened for the first time
  Welm::CSensitiveStringT m_qmkToken;
  NotesSettings m_settings[2];  // outside meetings, and in one
};

class Notes : public virtual INVNotes {
 public:
  explicit Notes(HubCore& core) : m_service(core) { core.services.push_back(&m_service); }

  IQuroNotesWebService* GetNotesWebService() override { return &m_service; }
  void InitNotesService() override { m_service.Open(); }
  void ReleaseNotesService() override { m_service.Close(); }

 private:
  CQuroNotesWebService m_service;
};
