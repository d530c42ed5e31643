/*
 * Draws the words "Google Maps" near the lower left corner of views that show a visible layer of
 * this format. A single decorator, `logo`, serves all views: `activate` adds it to the view
 * manager unless it is there already and hands it the map type, and `decorate` then checks each
 * view and picks colours for that type.
 */
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { GoogleMapsMapType } from "./GoogleMapsSession.ts";

export const googleMapsFormatId = "GoogleMaps";

/** Writes the name of the service into views that show its pictures, as it wants. */
export class GoogleMapsLogoDecorator implements ViewDecorator {
  private mapType: GoogleMapsMapType = "satellite";

  /** Returns whether views can show it. */
  static activate(mapType: GoogleMapsMapType): boolean {
    const { viewManager } = AppServices;
    if (!viewManager.decorators.includes(logo)) viewManager.addDecorator(logo);
    // The shared `logo` holds one map type, so the latest call decides the colours in all views.
    logo.mapType = mapType;
    return true;
  }

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (!viewport.viewFlags.backgroundMap || !this.isShown(context)) return;
    const isDark = this.mapType === "satellite";
    context.addCanvasDecoration({
      position: Point3d.create(12, viewport.viewRect.height - 12, 0),
      drawDecoration: (canvas) => {
        canvas.font = "500 16px Roboto, sans-serif";
        canvas.fillStyle = isDark ? "white" : "#5e5e5e";
        canvas.shadowColor = isDark ? "black" : "white";
        canvas.shadowBlur = 3;
        canvas.fillText("Google Maps", 0, 0);
      },
    });
  }

  private isShown({ viewport }: DecorateContext): boolean {
    const { backgroundBase, backgroundLayers, overlayLayers } = viewport.displayStyle.settings.mapImagery;
    return [backgroundBase, ...backgroundLayers, ...overlayLayers].some(
      (layer) => layer instanceof ImageMapLayerSettings && layer.formatId === googleMapsFormatId && layer.visible,
    );
  }
}

/**
 * `activate` looks for this very object among the decorators, so there must be only one.
 */
const logo = new GoogleMapsLogoDecorator();
