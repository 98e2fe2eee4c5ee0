#pragma once

class AM_ViewControl;

/// The height of a control without what playing changes: as if no pane in it were collapsed and no label had grown.
float getOpenHeight(const AM_ViewControl& control);
