#pragma once

class AM_Colour;
class AM_ViewControl;

/// What a control that fills a menu with colours asks them with (AM_Message_ListColours).
struct ColourMenu {
    int menu; // the two sub-menus behind it are for the built-in colours and for the skin's defaults
    int slot; // of the control
};

void offerColour(AM_ViewControl& control, const AM_Colour& colour, const ColourMenu& menu);
