// What a walk over a list of the scene does to each object: scene->figures.ForEach(FigureRotationTrack).
#pragma once

class actor;
class figure;

void FigureRefreshFromKeys(figure* object);
void FigureClampKeys(figure* object);
void FigureRotationTrack(figure* object);

void ActorClampKeys(actor* object);
void ActorKeyAtCurrentFrame(actor* object);

// These pass over everything that is no light.
void LightRefreshChannels(actor* object);
void LightReapplyAndUpdate(actor* object);
void LightRotationTrack(actor* object);
void LightApplyDisplaySetting(actor* object);
