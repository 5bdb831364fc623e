// A window that names the textures and bump maps which the program knows just now.
#pragma once

class CDirectorOwner;

void OpenImageMapsWindow(CDirectorOwner& supervisor);
