// What SDL leaves out on X. Apart, because the names of Xlib and of this program don't go together.
#pragma once

struct SDL_Window;

namespace host {

// Asks the window manager to show the window, and does not wait for it as SDL does: one that is just starting may lose
// the request. False on other screens than X.
bool AskForShowing(SDL_Window* window);

// SDL reads the layout of the keyboard anew when that itself changes. This makes it do so when the user has chosen
// another of several layouts.
void FollowKeyboardLayout(SDL_Window* window);

// Once the screen is gone, the program ends at once. What it would close at its end waits for answers from there.
void EndWithScreen();

// How much larger than at 96 dots an inch the desktop wants everything to be. 1 when it does not say.
double ScaleOfXDesktop();

}  // namespace host
