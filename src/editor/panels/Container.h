#pragma once

class AM_Context;
class AM_Object;
class AM_ViewControl;

// What panes and racks do alike.

/// Takes a control from elsewhere as a child, but none that contains the pane itself.
void embedControl(AM_ViewControl& container, AM_Object* object, unsigned layers, const char* logPrefix = "");
/// The selected controls come into the current layer.
void embedSelection(AM_ViewControl& container);
/// The name and the current layer, for edit mode.
void drawContainerName(AM_ViewControl& container, AM_Context& context);
