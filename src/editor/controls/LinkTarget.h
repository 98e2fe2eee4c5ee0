#pragma once

class AM_ViewControl;

/// A control that a control link can drive adds itself to the link's menu, checked when it is linked already.
void offerToLink(AM_ViewControl& control, int menu, const void* linked);
