import type { Id64String } from "#core/ids/Id64.ts";
import { LinePixels } from "./LinePixels.ts";

/** What a line style is made of. The numbers are stored in models. */
export const LineStyleComponentType = {
  /** A geometry part that stands on a line. */
  PointSymbol: 1,
  Compound: 2,
  /** Dashes and gaps. */
  StrokePattern: 3,
  /** Symbols on a stroke pattern. */
  StrokePoint: 4,
  /** A simple pattern of pixels: the id is its line code. */
  Internal: 6,
  RasterImage: 7,
} as const;
export type LineStyleComponentType = (typeof LineStyleComponentType)[keyof typeof LineStyleComponentType];

/** Names a component of a line style. */
export interface LineStyleComponent {
  readonly compId: number;
  readonly compType: LineStyleComponentType;
}

/** Bits. The numbers are stored in models. */
export const LineStyleFlags = {
  None: 0,
  /** Tools snap to the line itself, not to its dashes and symbols. */
  NoSnap: 4,
} as const;

/** What the element of a line style holds. */
export interface LineStyleProps extends LineStyleComponent {
  flags?: number;
}

/** One dash or gap of a pattern. Lengths are in metres. */
export interface StrokeProps {
  readonly length: number;
  /** A gap unless given: 1 for a dash. */
  readonly strokeMode?: number;
  /** The width at the start of a dash that is drawn as an area. */
  readonly orgWidth?: number;
  readonly endWidth?: number;
}

export interface StrokePatternProps {
  readonly descr?: string;
  readonly strokes: readonly StrokeProps[];
  readonly phase?: number;
}

export interface PointSymbolProps {
  readonly geomPartId: Id64String;
  baseX?: number;
  baseY?: number;
  baseZ?: number;
  sizeX?: number;
  sizeY?: number;
  sizeZ?: number;
  readonly scale?: number;
}

/** Which symbols stand on which strokes. */
export interface StrokePointProps {
  readonly descr?: string;
  /** The stroke pattern that the symbols stand on. */
  readonly lcId: number;
  readonly symbols?: readonly { readonly symId: number; readonly strokeNum?: number; readonly xOffset?: number }[];
}

export interface CompoundProps {
  readonly comps: readonly { readonly id: number; readonly type: LineStyleComponentType; readonly offset?: number }[];
}

export interface RasterImageProps {
  readonly x: number;
  readonly y: number;
  imageId?: number;
}

const codes = [1, 2, 3, 4, 5, 6, 7] as const;

/** The line code of a simple pattern; `undefined` for solid and hidden lines. */
export function lineCodeOf(linePixels: number): number | undefined {
  return codes.find((code) => LinePixels[`Code${code}`] === linePixels);
}

/** The pattern of a line code; solid for one that isn't known. */
export function linePixelsOfCode(lineCode: number): number {
  const known = codes.find((code) => code === lineCode);
  return known === undefined ? LinePixels.Solid : LinePixels[`Code${known}`];
}
