import type { Id64String } from "#core/ids/Id64.ts";
import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import type { GraphicBuilder, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** What tools draw in a viewport with. */
export interface DecorateContext {
  readonly viewport: ScreenViewport;
  /** `undefined` when the render system draws nothing. */
  createGraphicBuilder(type: GraphicType, transform?: Transform, pickableId?: Id64String): GraphicBuilder | undefined;
  addDecorationFromBuilder(builder: GraphicBuilder): void;
  /** `atFront` puts it over all that is there already. */
  addCanvasDecoration(decoration: CanvasDecoration, atFront?: boolean): void;
}
