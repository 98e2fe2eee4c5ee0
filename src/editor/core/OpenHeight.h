#pragma once

class AM_ViewControl;

/// The height of a control as if no pane in it were collapsed: that changes while the skin plays.
float getOpenHeight(const AM_ViewControl& control);
