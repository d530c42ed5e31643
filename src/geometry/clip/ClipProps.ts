import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

// The JSON forms of clippers. Files keep them, so names and meanings never change.

export interface ClipPlaneProps {
  readonly normal?: XYZProps;
  readonly dist?: number;
  readonly invisible?: boolean;
  readonly interior?: boolean;
}

export type ConvexClipPlaneSetProps = readonly ClipPlaneProps[];

export type UnionOfConvexClipPlaneSetsProps = readonly ConvexClipPlaneSetProps[];

/** A primitive that is given by its planes. */
export interface ClipPrimitivePlanesProps {
  readonly planes: {
    readonly clips?: UnionOfConvexClipPlaneSetsProps;
    readonly invisible?: boolean;
  };
}

/** A primitive that is given by a polygon. */
export interface ClipPrimitiveShapeProps {
  readonly shape: {
    readonly points?: readonly XYZProps[];
    readonly invisible?: boolean;
    /** The rows of the transform from the polygon's coordinates to the world. */
    readonly trans?: readonly (readonly number[])[];
    readonly mask?: boolean;
    readonly zlow?: number;
    readonly zhigh?: number;
  };
}

export type ClipPrimitiveProps = ClipPrimitivePlanesProps | ClipPrimitiveShapeProps;

export type ClipVectorProps = readonly ClipPrimitiveProps[];

/** The value of a JSON object's property; `undefined` for anything that is no object. */
export function readProperty(json: unknown, name: string): unknown {
  return typeof json === "object" && json !== null ? (json as Record<string, unknown>)[name] : undefined;
}
