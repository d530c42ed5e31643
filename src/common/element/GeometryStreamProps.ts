import type { AreaPatternProps } from "#common/symbology/AreaPattern.ts";
import type { GradientSymbProps } from "#common/symbology/Gradient.ts";
import type { LineStyleModifierProps } from "#common/symbology/LineStyle.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { TransformProps } from "#geometry/matrices/Transform.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

/**
 * One step of a geometry stream, with a single key that says what it is. Besides the kinds that are named here there
 * are pieces of geometry, each under the key of its own format.
 */
export interface GeometryStreamEntryProps {
  /** Only as the first entry. */
  readonly header?: { readonly flags: number };
  /** How the entries after it look. What it leaves out is as the sub-category says. */
  readonly appearance?: {
    readonly subCategory?: Id64String;
    readonly color?: unknown;
    readonly weight?: number;
    /** The id of a line style. */
    readonly style?: Id64String;
    readonly transparency?: number;
    readonly displayPriority?: number;
    readonly geometryClass?: number;
  };
  /** How the areas after it are filled, until the next `appearance`; in drawings, areas without it are outlines. */
  readonly fill?: {
    /** A `FillDisplay`. */
    readonly display: number;
    /** The number of a `ColorDef`; the sub-category's fill colour unless given. */
    readonly color?: number;
    /** From 0, opaque, to 1. */
    readonly transparency?: number;
    /** A `BackgroundFill`: the view's background colour in place of a colour. */
    readonly backgroundFill?: number;
    readonly gradient?: GradientSymbProps;
  };
  /** Changes to the line style that `appearance` names. */
  readonly styleMod?: LineStyleModifierProps;
  /** What the areas after it are hatched with, until the next `appearance`. */
  readonly pattern?: AreaPatternProps;
  readonly material?: { readonly materialId: Id64String };
  /** Geometry that several elements share, placed in the element's coordinates. */
  readonly geomPart?: {
    readonly part: Id64String;
    readonly origin?: XYZProps;
    readonly rotation?: YawPitchRollProps;
    readonly scale?: number;
  };
  readonly textString?: TextStringProps;
  readonly brep?: BRepDataProps;
  readonly image?: ImageGraphicProps;
  readonly [kind: string]: unknown;
}

/** A run of text in one font and size. */
export interface TextStringProps {
  readonly text: string;
  /** The id of the font in the model's font table. */
  readonly font: number;
  /** In metres, like all lengths here. */
  readonly height: number;
  /** As multiple of what the font has. */
  readonly widthFactor?: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  /** Where the first letter begins on its base line. */
  readonly origin?: XYZProps;
  readonly rotation?: YawPitchRollProps;
}

/** A body in the form of a solid modeller, which is stored but not looked into. */
export interface BRepDataProps {
  readonly data?: string;
  readonly type?: number;
  /** From the body's own coordinates to those of the stream. */
  readonly transform?: TransformProps;
  readonly faceSymbology?: readonly unknown[];
}

/** A picture on a flat quadrilateral. */
export interface ImageGraphicProps {
  readonly textureId: Id64String;
  /** The lower left, lower right, upper left and upper right corner of the picture. */
  readonly corners: readonly [XYZProps, XYZProps, XYZProps, XYZProps];
  readonly hasBorder?: boolean;
}

/** The geometry of an element or a geometry part, in its own coordinates and in the order of drawing. */
export type GeometryStreamProps = readonly GeometryStreamEntryProps[];

/** One piece of geometry, or a change of appearance, as bytes. */
export interface ElementGeometryDataEntry {
  /** Says what the bytes hold. */
  readonly opcode: number;
  readonly data: Uint8Array;
}

/** Another form in which records bring geometry to the database. */
export interface ElementGeometryBuilderParams {
  readonly entryArray: readonly ElementGeometryDataEntry[];
}
