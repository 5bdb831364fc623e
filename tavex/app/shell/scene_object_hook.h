// Gives new scene objects the classes of the interface, which have handles in the view.
#pragma once

void InstallObjectHook();
