// Alerts of the program's resources, in the middle of the screen, and the road by which the engine shows its own.
#pragma once

#include <string>

#include "macshim/toolboxui/toolboxui.h"

enum class AlertSign { Question, Caution, Note, Stop };

// The number of the button that was pressed. Return and Enter press the first one, Escape the one that refuses. The
// text replaces ^0 of the alert's own.
int16_t ShowAlert(int16_t id, AlertSign sign, const std::string& text = {});
enum class Deleted : int16_t { Here = 1, FromLibrary, Dressed = 72 };
bool AskToDelete(const std::string& name, Deleted from);
// "Save changes?" with its keys: Return, S; D; Escape.
enum class SaveAnswer : int16_t { Save = 1, DontSave, Cancel };
SaveAnswer AskToSave(int16_t alertId, const std::string& name);
int16_t NoteAlertCentered(int16_t id);
int16_t StopAlertCentered(int16_t id);
// One of the texts that have a code of four characters in them, and what belongs to it.
void AlertWithCode(int16_t textNumber, OSType code, const std::string& text);

// In the middle between left and right, and so far down the height that it leaves free. Null without its resource.
DialogPtr CenteredDialog(int16_t id, void* storage, WindowPtr behind, int percent);

// Set by the application. While it answers true, an alert does not bring the windows behind it up to date.
inline bool (*gIsViewBeingDrawn)() = nullptr;

// Alerts and warnings of the engine appear, and its long work can be cancelled.
void ConnectEngineAlerts();
