/*
 * Writes a web page to the log that puts links on a picture of the panel. The hotspot that was
 * pressed writes the frame and sends a message through its parent for each part; a hotspot that
 * receives one adds its own piece through writePart(). The parts are called for one after another,
 * so the pieces of several hotspots end up grouped by part.
 */
#include "editor/panels/Hotspot.h"

#include "editor/controls/Painting.h"
#include "editor/graphics/Graphic.h"
#include "foundation/Log.h"

using AM_STD::debugLog;

const AM_ControlTypeInfo AM_View_Hotspot::typeInfo = {"Hotspot", 24, 24, 0, createControlOf<AM_View_Hotspot>};

static constexpr const char* k_Graphics[] = {"HotSpotBackground"};

enum PagePart { Page_Styles, Page_Links, Page_Tips };
static constexpr char k_ImageFolder[] = "images/"; // beside the page

AM_View_Hotspot::AM_View_Hotspot(AM_ViewMan* viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds) {
    setupControl({.graphics = k_Graphics});
    setNumberedName("Hotspot");
}

void AM_View_Hotspot::draw(AM_Context& context) {
    paintGraphic(*this, context, 0, 1);
}

bool AM_View_Hotspot::mouseDown(AM_Point, int) {
    AM_ViewControl* const panel = getParentControl();
    // Without a parent the page takes the hotspot's own size and name, and the parts stay empty.
    const AM_Rect& size = panel ? panel->getBounds() : bounds;
    const AM_Graphic* const background = panel ? panel->getGraphic(0) : nullptr;
    const char* const image = background ? background->getName() : getName();
    const auto collect = [panel](PagePart part) {
        if (panel)
            panel->sendMessage(0, AM_Message_HotspotExport, part, nullptr);
    };

    debugLog("<HTML><HEAD></HEAD><BODY>");
    debugLog("<style type=\"text/css\">");
    debugLog("DIV.image_map {display:block; width:%dpx; height:%dpx; background:url(%s%s.jpg); "
             "position:relative; margin:2px auto 2px auto;}",
             static_cast<int>(size.width), static_cast<int>(size.height), k_ImageFolder,
             *image ? image : "bg_graphicname");
    debugLog("a.HotSpot { display:block;width: 24px; height: 24px; background:url(%sHotSpot.png); padding-top:2px; "
             "overflow:visible; }",
             k_ImageFolder);
    collect(Page_Styles);
    debugLog("</style>");
    debugLog("<DIV class=\"image_map\">");
    // These have to stand inside the image_map DIV: it is positioned, so the absolute left and top
    // of the hotspots count from its corner.
    collect(Page_Links);
    debugLog("</DIV>");
    collect(Page_Tips);
    return true;
}

void AM_View_Hotspot::receiveMessage(AM_Object* sender, int message, int value, void* data) {
    if (message == AM_Message_HotspotExport)
        writePart(value);
    else
        AM_ViewControl::receiveMessage(sender, message, value, data);
}

void AM_View_Hotspot::writePart(int part) const {
    // The name ties the parts together: hotspot_ joins style and link, tipContainer_ joins link
    // and tip. Two hotspots with the same name would share both ids. An unknown part writes
    // nothing.
    const char* const name = getName();
    switch (part) {
    case Page_Styles:
        debugLog("#hotspot_%s { display:block; left: %dpx; top: %dpx; width: %dpx; height: %dpx; padding-top:2px; "
                 "overflow:hidden; position:absolute;}",
                 name, static_cast<int>(getRelativeX()), static_cast<int>(getRelativeY()),
                 static_cast<int>(bounds.width), static_cast<int>(bounds.height));
        break;
    case Page_Links:
        debugLog("\t<DIV id=\"hotspot_%s\"><a class=\"HotSpot\" rel=\"{content:'tipContainer_%s',position:-1}\"></a>"
                 "</DIV>",
                 name, name);
        break;
    case Page_Tips:
        debugLog("\t<DIV id=\"tipContainer_%s\" class=\"tipContainer\">", name);
        debugLog("\t\t<H3>%s</H3>", name);
        debugLog("\t\tsome text about %s", name);
        debugLog("\t</DIV>");
    }
}
