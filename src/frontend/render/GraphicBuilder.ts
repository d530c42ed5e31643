import type { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import type { GraphicParams } from "#common/render/mesh/DisplayParams.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { Path } from "#geometry/curves/chains/Path.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import type { GraphicPrimitive } from "./GraphicPrimitive.ts";
import type { RenderGraphic } from "./RenderGraphic.ts";

/** Where a graphic is drawn. */
export const GraphicType = {
  /** Behind everything, in view coordinates. */
  ViewBackground: 0,
  /** With the model, in world coordinates. */
  Scene: 1,
  /** With the model, coloured without regard to the view's settings. For lit bodies, see `wantNormals`. */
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
  /** Whether surfaces are lit; only those of type `Scene` unless given. `RenderSystem.createGraphic` takes this. */
  readonly wantNormals?: boolean;
  /** How the view will move the vertices of meshes that bring channels for that. */
  readonly analysisStyle?: AnalysisStyle;
  /** Returns the size of a pixel in metres, which decides how fine curves become. */
  readonly computeChordTolerance?: (range: Range3d) => number;
}

/** Collects geometry in the symbology that was set last, and turns it into a graphic. */
export abstract class GraphicBuilder {
  abstract readonly type: GraphicType;
  /** `lineWidth` is in pixels. */
  abstract setSymbology(lineColor: ColorDef, fillColor: ColorDef, lineWidth: number, linePixels?: LinePixels): void;
  /** Sets the symbology with all that it may have. */
  abstract activateGraphicParams(params: GraphicParams): void;
  abstract addLineString(points: readonly Point3d[]): void;
  abstract addLineString2d(points: readonly Point2d[], zDepth: number): void;
  /** Adds points that are drawn as dots of the line width. */
  abstract addPointString(points: readonly Point3d[]): void;
  abstract addPointString2d(points: readonly Point2d[], zDepth: number): void;
  /** Adds a filled polygon. */
  abstract addShape(points: readonly Point3d[]): void;
  abstract addShape2d(points: readonly Point2d[], zDepth: number): void;
  /** Adds an arc as a line or, as an ellipse or filled, as a region. A filled arc is closed by its chord. */
  abstract addArc(arc: Arc3d, isEllipse: boolean, filled: boolean): void;
  abstract addArc2d(arc: Arc3d, isEllipse: boolean, filled: boolean, zDepth: number): void;
  /** Adds an open chain of curves. */
  abstract addPath(path: Path): void;
  /** Adds a filled region. */
  abstract addLoop(loop: Loop): void;
  abstract addCurvePrimitive(curve: CurvePrimitive): void;
  /** @param filled whether wireframe views fill the facets, too */
  abstract addPolyface(polyface: IndexedPolyface, filled?: boolean): void;
  abstract addSolidPrimitive(solid: SolidPrimitive): void;
  /** Adds the edges of a box. */
  abstract addRangeBox(range: Range3d): void;
  /** Adds the edges of a box with the corners of `Npc`. */
  abstract addRangeBoxFromCorners(corners: readonly Point3d[]): void;

  addPrimitive(primitive: GraphicPrimitive): void {
    switch (primitive.type) {
      case "linestring":
        this.addLineString(primitive.points);
        break;
      case "linestring2d":
        this.addLineString2d(primitive.points, primitive.zDepth);
        break;
      case "pointstring":
        this.addPointString(primitive.points);
        break;
      case "pointstring2d":
        this.addPointString2d(primitive.points, primitive.zDepth);
        break;
      case "shape":
        this.addShape(primitive.points);
        break;
      case "shape2d":
        this.addShape2d(primitive.points, primitive.zDepth);
        break;
      case "arc":
        this.addArc(primitive.arc, primitive.isEllipse === true, primitive.filled === true);
        break;
      case "arc2d":
        this.addArc2d(primitive.arc, primitive.isEllipse === true, primitive.filled === true, primitive.zDepth);
        break;
      case "path":
        this.addPath(primitive.path);
        break;
      case "loop":
        this.addLoop(primitive.loop);
        break;
      case "polyface":
        this.addPolyface(primitive.polyface, primitive.filled);
        break;
      case "solidPrimitive":
        this.addSolidPrimitive(primitive.solidPrimitive);
        break;
    }
  }

  /** Returns the graphic, which the caller owns; `undefined` if nothing was added. The builder is empty afterwards. */
  abstract finish(): RenderGraphic | undefined;
}
