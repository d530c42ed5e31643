import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderGraphic } from "./RenderGraphic.ts";

/** Where a graphic is drawn. */
export const GraphicType = {
  /** Behind everything, in view coordinates. */
  ViewBackground: 0,
  /** With the model, in world coordinates. */
  Scene: 1,
  /** With the model, lit and coloured without regard to the view's settings. */
  WorldDecoration: 2,
  /** Over the model, in world coordinates. */
  WorldOverlay: 3,
  /** Over everything, in view coordinates. */
  ViewOverlay: 4,
} as const;
export type GraphicType = (typeof GraphicType)[keyof typeof GraphicType];

/** Makes a graphic one that can be located. */
export interface PickableGraphicOptions {
  /** Its id among the elements of the view. Other things than elements take a transient id. */
  readonly id: Id64String;
  readonly subCategoryId?: Id64String;
  readonly geometryClass?: GeometryClass;
  /** The model that it counts to; `id` when absent. */
  readonly modelId?: Id64String;
}

export interface GraphicBuilderOptions {
  readonly type: GraphicType;
  /** From the coordinates of the geometry that is added to those of `type`. */
  readonly placement?: Transform;
  readonly pickable?: PickableGraphicOptions;
  /** Whether surfaces get edges. */
  readonly wantEdges?: boolean;
  /** Whether what is added later lies over what was added before. */
  readonly preserveOrder?: boolean;
  /** Whether surfaces are lit. */
  readonly wantNormals?: boolean;
  /** Returns the size of a pixel in metres, which decides how fine curves become. */
  readonly computeChordTolerance?: (range: Range3d) => number;
}

/** Collects geometry in the symbology that was set last, and turns it into a graphic. */
export abstract class GraphicBuilder {
  abstract readonly type: GraphicType;
  abstract setSymbology(lineColor: ColorDef, fillColor: ColorDef, lineWidth: number, linePixels?: LinePixels): void;
  abstract addLineString(points: readonly Point3d[]): void;
  abstract addLineString2d(points: readonly Point2d[], zDepth: number): void;
  abstract addPointString(points: readonly Point3d[]): void;
  /** Adds a filled polygon. */
  abstract addShape(points: readonly Point3d[]): void;
  abstract addRangeBox(range: Range3d): void;
  /** Adds the edges of a box with the corners of `Npc`. */
  abstract addRangeBoxFromCorners(corners: readonly Point3d[]): void;
  /** Returns the graphic, which the caller owns. The builder is empty afterwards. */
  abstract finish(): RenderGraphic;
}
