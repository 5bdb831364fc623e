// What the desktop asks of the program, at any moment: to open a file, to end. Both close the document, so they wait
// until no dialog, drag or long work stands on it.
#pragma once

struct SFReply;

void RequestOpening(const SFReply& file);
void RequestQuitting();
void ForgetQuitRequest();  // the user has just answered the same question

bool AreRequestsWaiting();
void ServeWaitingRequests();  // only between two events of the outermost loop
