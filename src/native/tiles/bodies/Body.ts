import type { GeometryStreamEntryProps } from "#common/element/GeometryStreamProps.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { GradientSymbProps } from "#common/symbology/Gradient.ts";
import type { LineStyleModifierProps } from "#common/symbology/LineStyle.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { LineShape, Matrix3x4, Shape } from "#native/tiles/shapes/Shape.ts";
import type { Surface } from "#native/tiles/shapes/Surface.ts";

/** What a geometry stream says of how a piece looks. What is absent is as the sub-category says. */
export interface Look {
  /** Absent for the default one of the element's category. */
  readonly subCategory?: Id64String;
  readonly geometryClass: number;
  /** The number of a `ColorDef`. */
  readonly color?: number;
  /** From 0, opaque, to 1; on top of the sub-category's. */
  readonly transparency: number;
  /** The width of lines, in pixels. */
  readonly weight?: number;
  readonly style?: Id64String;
  readonly styleMod?: LineStyleModifierProps;
  readonly material?: Id64String;
  readonly displayPriority?: number;
  readonly fill?: GeometryStreamEntryProps["fill"];
  /** What the reference to a part decides, as the part's stream hasn't said it: all that is absent here, or one thing. */
  readonly open?: "all" | "subCategory";
}

/** How geometry looks in a stream until the stream says otherwise. In a part: as the reference to it says. */
export const plainLook: Look = { geometryClass: GeometryClass.Primary, transparency: 0, open: "all" };

/** How a piece of a part looks where a reference with a look of its own shows the part. */
export function completeLook(look: Look, reference: Look): Look {
  if (look === plainLook) return reference;
  if (!look.open) return look;
  let ofReference = completedLooks.get(reference);
  if (!ofReference) {
    ofReference = new WeakMap();
    completedLooks.set(reference, ofReference);
  }
  let completed = ofReference.get(look);
  if (!completed) {
    const isSaid = ([name, value]: [string, unknown]) => value !== undefined && value !== plainLook[name as keyof Look];
    completed =
      look.open === "subCategory"
        ? { ...look, subCategory: reference.subCategory }
        : { ...reference, ...Object.fromEntries(Object.entries(look).filter(isSaid)) };
    ofReference.set(look, completed);
  }
  return completed;
}

/** Keyed by the look of the reference, then by that of the piece: what looks alike has one look, see `Appearances`. */
const completedLooks = new WeakMap<Look, WeakMap<Look, Look>>();

/** A picture that fills the square from 0 to 1 in a plane z = 0: that of a texture element, or a gradient. */
export interface BodyPicture {
  readonly textureId?: Id64String;
  readonly gradient?: GradientSymbProps;
  /** Whether the origin is the picture's upper right corner, with x to the left and y downwards; else the lower left. */
  readonly isUpperRight?: boolean;
}

/** What lies on a body and isn't shown by itself. */
export interface BodyOverlay {
  readonly look: Look;
  /** Which part of the body it covers, from 0 to 1. */
  readonly share: number;
}

/** One piece of the geometry of an element or a part. */
export interface Body {
  readonly look: Look;
  /** The second largest of its three extents, in metres: long thin bodies have a small one. */
  readonly breadth: number;
  /** The area that it covers at most, in square metres, if that is known. */
  readonly cover?: number;
  /** From the shape's coordinates to those of the stream. */
  readonly matrix: Matrix3x4;
  /** Whether it has curves, so that a smaller tolerance gives more facets. */
  readonly isCurved: boolean;
  /** With a larger tolerance, in metres, the shape lacks its thickness, its ends or small holes; absent when it never does. */
  readonly exactTolerance?: number;
  /** Facets or lines that are off by at most the tolerance, in metres; `undefined` when there is nothing to show. */
  getShape(tolerance: number): Shape | LineShape | undefined;
  /** Whether it has a shape at some tolerances only, or in some places. What else has none is reported as missing. */
  readonly isOptional?: boolean;
  /** Whether it has its colour from all sides, as texts do. */
  readonly isUnlit?: boolean;
  /** In the body's own coordinates. */
  readonly picture?: BodyPicture;
  /** Whether it is a symbol of a line style, whose own lines are plain. */
  readonly isOnLine?: boolean;
  /** What the facets of a mesh are made of. */
  readonly surface?: Surface;
  /** Whether it is a mesh that says nothing of its edges. Wireframe views show the net of its triangles, see `EdgeParams`. */
  readonly hasNet?: boolean;
  /** What lies on the body, and changes its colours. */
  readonly overlays?: readonly BodyOverlay[];
  /** Returns a mesh with all of its facets, however small. */
  getFullShape?(): Shape;
  /** For very large meshes: whether they enclose a body. */
  readonly isClosed?: boolean;
  /** For very large meshes: the boxes around pieces of it, as low and high x, low and high y, low and high z. */
  readonly pieceBoxes?: readonly (readonly number[])[];
  /**
   * For very large meshes: returns the pieces whose boxes are near. `getShape` returns all of them, and may be coarser.
   * @param range low x, y, z, high x, y, z: triangles that lie outside of it may be left out
   */
  getNearShapes?(tolerance: number, isNear: (box: readonly number[]) => boolean, range?: Float64Array): Iterable<Shape>;
  /** What drawings show instead; absent when it is the same. */
  getOutline?(tolerance: number): LineShape;
}

/** A reference to geometry that several elements share. */
export interface PartReference {
  readonly part: Id64String;
  readonly look: Look;
  /** From the part's coordinates to those of the stream. */
  readonly matrix: Matrix3x4;
  /** Whether it is one of the symbols that fill an area. Parts hold no other references. */
  readonly isSymbol?: boolean;
}

/** A geometry stream that was read. */
export interface StreamContent {
  readonly bodies: readonly Body[];
  readonly parts: readonly PartReference[];
  /** Kinds of entries that could not be read, once each. */
  readonly unreadable: readonly string[];
  /** Whether it always faces the viewer, turned about its origin. */
  readonly facesViewer?: boolean;
}
