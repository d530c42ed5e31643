/*
 * Draws the origin of a view's coordinate system as a point in the world overlay and returns that
 * same point as geometry for snapping. Both happen only while the viewport requires context
 * rotation, and drawing also needs snapping to be on.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";

/** The point where the coordinate system of a view begins. Tools can snap to it while people see that system. */
export class AcsOrigin {
  pickId: Id64String | undefined;

  getGeometry(viewport: ScreenViewport): GeometryProps[] | undefined {
    if (!viewport.isContextRotationRequired) return undefined;
    return [{ pointString: [viewport.getAuxCoordOrigin().toArray()] }];
  }

  decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (!viewport.isContextRotationRequired || !ToolServices.ferrix.isSnapEnabled) return;
    // The id is taken at the first drawing and then kept, so a hit can be matched with it in later
    // frames.
    this.pickId ??= viewport.varnix.transientIds.getNext();
    const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, undefined, this.pickId);
    if (!builder) return;
    const color = viewport.getContrastToBackgroundColor();
    builder.setSymbology(color, color, 5);
    builder.addPointString([viewport.getAuxCoordOrigin()]);
    context.addDecorationFromBuilder(builder);
  }
}
