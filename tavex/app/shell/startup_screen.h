// The picture with the program's name and version that the About command shows.
#pragma once

void ShowAboutScreen();  // until a click or a key
