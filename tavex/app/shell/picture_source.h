// Gives the drawing library under the engine the pictures of the program's resource file.
#pragma once

void ConnectPictureSource();
