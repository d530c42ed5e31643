/*
 * Describes one piece of geometry as a plain record whose `type` tells which other fields it
 * carries, so that a check of `type` narrows the record to the right shape.
 * `GraphicBuilder.addPrimitive` switches on it and hands the fields to the matching method. A new
 * kind needs a case there as well, because that switch has no default branch.
 */
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { Path } from "#geometry/curves/chains/Path.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";

/** A piece of geometry as a record, for code that collects what is drawn later, see `GraphicBuilder.addPrimitive`. */
export type GraphicPrimitive =
  | { readonly type: "linestring" | "pointstring" | "shape"; readonly points: readonly Point3d[] }
  | {
      readonly type: "linestring2d" | "pointstring2d" | "shape2d";
      readonly points: readonly Point2d[];
      readonly zDepth: number;
    }
  | { readonly type: "arc"; readonly arc: Arc3d; readonly isEllipse?: boolean; readonly filled?: boolean }
  | {
      readonly type: "arc2d";
      readonly arc: Arc3d;
      /**
       * When left out, `addPrimitive` passes false, and likewise for `filled`.
       */
      readonly isEllipse?: boolean;
      readonly filled?: boolean;
      readonly zDepth: number;
    }
  | { readonly type: "path"; readonly path: Path }
  | { readonly type: "loop"; readonly loop: Loop }
  | { readonly type: "polyface"; readonly polyface: IndexedPolyface; readonly filled?: boolean }
  | { readonly type: "solidPrimitive"; readonly solidPrimitive: SolidPrimitive };
