import type { LineStyleModifierProps } from "#common/symbology/LineStyle.ts";
import {
  LineStyleComponentType as ComponentType,
  type CompoundProps,
  type LineStyleComponent,
  type PointSymbolProps,
  type StrokePatternProps,
  type StrokePointProps,
} from "#common/symbology/LineStyleDefinitionProps.ts";
import { endOfPolyline, VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { ShapeParts } from "./prismShapes.ts";
import type { LineShape, Matrix3x4, Shape } from "./Shape.ts";

/** One of the things that a line style draws along a line. */
export interface LineStyleLayer {
  /** To the left of the line, in metres. */
  readonly offset: number;
  /** One after the other, again and again. Without any, the line is drawn as it is. */
  readonly strokes: readonly Stroke[];
  /** How far into the strokes the line starts, in metres. */
  readonly phase: number;
  /** Whether the strokes are drawn, and not only what stands on them. */
  readonly hasDashes: boolean;
  readonly symbols: readonly LineSymbol[];
}

interface Stroke {
  readonly length: number;
  readonly isDash: boolean;
  /** At its two ends, in metres; 0 for a dash that is a line. */
  readonly widths: readonly [start: number, end: number];
}

/** Stands on the middle of a stroke; without a stroke, once at the start of the line. */
interface LineSymbol {
  readonly part: Id64String;
  readonly scale: number;
  readonly stroke?: number;
  readonly offset: number;
}

/** Styles within styles: more than any needs, so that those that contain themselves end. */
const maxDepth = 6;
/** A line with more dashes is drawn without gaps. */
const maxDashes = 50_000;
/** Strokes that repeat within fewer pixels can't be told apart. */
const minPatternPixels = 4;
/** Dashes that are less broad are lines: parts of them would be missing. */
const minWidthPixels = 2;

/**
 * Finds out what a line style consists of.
 * @param read returns the record of a component; `undefined` when there is none
 */
export function readLineStyle(
  { compId, compType }: LineStyleComponent,
  read: (type: ComponentType, id: number) => object | undefined,
  offset: number = 0,
  depth: number = 0,
): readonly LineStyleLayer[] {
  const props = depth < maxDepth ? read(compType, compId) : undefined;
  const plain = { offset, strokes: [], phase: 0, hasDashes: false, symbols: [] };
  const readSymbol = (id: number, place: Omit<LineSymbol, "part" | "scale">): LineSymbol[] => {
    const symbol = read(ComponentType.PointSymbol, id) as PointSymbolProps | undefined;
    return symbol ? [{ part: symbol.geomPartId, scale: symbol.scale || 1, ...place }] : [];
  };
  switch (compType) {
    case ComponentType.Internal:
      return [{ ...plain, hasDashes: true }];
    case ComponentType.StrokePattern:
      return props ? [{ ...plain, ...readStrokes(props as StrokePatternProps), hasDashes: true }] : [];
    case ComponentType.PointSymbol:
      return [{ ...plain, symbols: readSymbol(compId, { offset: 0 }) }];
    case ComponentType.StrokePoint: {
      const { lcId = -1, symbols = [] } = (props ?? {}) as Partial<StrokePointProps>;
      const pattern = read(ComponentType.StrokePattern, lcId) as StrokePatternProps | undefined;
      const placed = symbols.flatMap(({ symId, strokeNum, xOffset = 0 }) =>
        readSymbol(symId, { stroke: strokeNum, offset: xOffset }),
      );
      return [{ ...plain, ...(pattern && readStrokes(pattern)), symbols: placed }];
    }
    case ComponentType.Compound: {
      const { comps = [] } = (props ?? {}) as Partial<CompoundProps>;
      return comps.flatMap(({ id, type, offset: own = 0 }) =>
        readLineStyle({ compId: id, compType: type }, read, offset + own, depth + 1),
      );
    }
    default:
      return [];
  }
}

function readStrokes({ strokes = [], phase = 0 }: Partial<StrokePatternProps>) {
  return {
    strokes: strokes.map(
      ({ length, strokeMode = 0, orgWidth = 0, endWidth = orgWidth }): Stroke => ({
        length: Math.max(Number(length) || 0, 0),
        isDash: (strokeMode & 1) !== 0,
        widths: [orgWidth, endWidth],
      }),
    ),
    phase,
  };
}

/** What lines in a style consist of. */
export interface StyledLines {
  readonly dashes: LineShape;
  /** Dashes that have a width. */
  readonly areas: Shape | undefined;
  /** From the coordinates of the part to those of the lines. */
  readonly symbols: readonly { readonly part: Id64String; readonly matrix: Matrix3x4 }[];
  /** Whether more is seen from near. */
  readonly isCoarse: boolean;
}

/** Draws lines in a style. @param tolerance the size of a pixel, in metres */
export function applyLineStyle(
  { points, lines }: LineShape,
  layers: readonly LineStyleLayer[],
  modifier: LineStyleModifierProps = {},
  tolerance: number,
): StyledLines {
  const writer = new DashWriter();
  let isCoarse = false;
  for (const layer of layers) {
    const scaled = scaleStrokes(layer, modifier);
    const strokes = scaled.map((stroke) =>
      Math.max(...stroke.widths) < minWidthPixels * tolerance ? { ...stroke, widths: noWidths } : stroke,
    );
    isCoarse ||= strokes.some(({ widths }, i) => widths === noWidths && Math.max(...scaled[i].widths) > 0);
    const length = strokes.reduce((sum, stroke) => sum + stroke.length, 0);
    const isPlain = length < minPatternPixels * tolerance;
    isCoarse ||= length > 0 && isPlain;
    for (const line of splitLines(points, lines)) {
      const path = layer.offset === 0 ? line : moveAside(line, layer.offset * (modifier.scale ?? 1));
      const tooMany = (measure(path) / length) * strokes.length > maxDashes;
      if (isPlain || tooMany) {
        if (layer.hasDashes) writer.addLine(path);
      } else {
        const start = (layer.phase + (modifier.distPhase ?? 0) + (modifier.fractPhase ?? 0) * length) % length;
        drawStrokes(path, strokes, start < 0 ? start + length : start, layer, modifier, writer);
      }
      for (const symbol of layer.symbols)
        if (symbol.stroke === undefined) writer.addSymbol(symbol, path, 0, symbol.offset, modifier);
    }
  }
  return { dashes: writer.toShape(), areas: writer.toAreas(), symbols: writer.symbols, isCoarse };
}

const noWidths: Stroke["widths"] = [0, 0];

function scaleStrokes(
  { strokes }: LineStyleLayer,
  { scale = 1, dashScale = 1, gapScale = 1, startWidth, endWidth = startWidth }: LineStyleModifierProps,
): readonly Stroke[] {
  return strokes.map(({ length, isDash, widths: [start, end] }) => ({
    isDash,
    length: length * scale * (isDash ? dashScale : gapScale),
    widths: [startWidth ?? start * scale, endWidth ?? end * scale],
  }));
}

/** x, y and z of each point. */
type Path = readonly number[];

function* splitLines(points: Float64Array, lines: Uint32Array): Iterable<Path> {
  let path: number[] = [];
  for (const index of lines) {
    if (index !== endOfPolyline) {
      path.push(points[3 * index], points[3 * index + 1], points[3 * index + 2]);
      continue;
    }
    if (path.length > 3) yield path;
    path = [];
  }
  if (path.length > 3) yield path;
}

function measure(path: Path): number {
  let length = 0;
  for (let i = 3; i < path.length; i += 3)
    length += Math.hypot(path[i] - path[i - 3], path[i + 1] - path[i - 2], path[i + 2] - path[i - 1]);
  return length;
}

type Side = readonly [x: number, y: number];

/** A line beside another one, seen from above. */
function moveAside(path: Path, offset: number): Path {
  const moved: number[] = [];
  for (let i = 0; i < path.length; i += 3) {
    const [x, y] = findSide(path, i);
    moved.push(path[i] + x * offset, path[i + 1] + y * offset, path[i + 2]);
  }
  return moved;
}

/**
 * Returns the way from a corner of a path to that of a parallel line one metre to its left. That one is as far from both
 * segments, unless the corner is very sharp.
 */
function findSide(path: Path, corner: number): Side {
  const next = findLeft(path, corner, 3);
  const before = findLeft(path, corner - 3, -3) ?? next ?? noSide;
  const after = next ?? before;
  const [x, y] = [before[0] + after[0], before[1] + after[1]];
  const scale = 2 / Math.max(x * x + y * y, 0.2);
  return [x * scale, y * scale];
}

const noSide: Side = [0, 0];

/**
 * Returns the direction to the left of the segment that begins at a point. One without a direction, such as a vertical one, has
 * that of the nearest one that has.
 * @param step 3 to look for that further on, -3 to look back
 */
function findLeft(path: Path, start: number, step: 3 | -3): Side | undefined {
  for (let i = start; i >= 0 && i + 3 < path.length; i += step) {
    const [x, y] = [path[i + 3] - path[i], path[i + 4] - path[i + 1]];
    const length = Math.hypot(x, y);
    if (length > 0) return [-y / length, x / length];
  }
  return undefined;
}

function drawStrokes(
  path: Path,
  strokes: LineStyleLayer["strokes"],
  start: number,
  { hasDashes, symbols }: LineStyleLayer,
  modifier: LineStyleModifierProps,
  writer: DashWriter,
): void {
  let stroke = 0;
  let rest = start;
  while (rest >= strokes[stroke].length) {
    rest -= strokes[stroke].length;
    stroke = (stroke + 1) % strokes.length;
  }
  // How much of the stroke is still to come.
  let left = strokes[stroke].length - rest;
  const placeSymbols = (segment: number, at: number) => {
    for (const symbol of symbols)
      if (symbol.stroke === stroke)
        writer.addSymbol(symbol, path, segment, at + strokes[stroke].length / 2 + symbol.offset, modifier);
  };
  const isDrawn = () => hasDashes && strokes[stroke].isDash && Math.max(...strokes[stroke].widths) === 0;
  const addArea = (from: StripEnd, to: StripEnd, leftBefore: number, leftAfter: number) => {
    const { length, isDash, widths } = strokes[stroke];
    if (!hasDashes || !isDash || Math.max(...widths) === 0) return;
    const widthAt = (rest: number) => widths[1] + (rest / length) * (widths[0] - widths[1]);
    writer.addStrip(from, to, widthAt(leftBefore), widthAt(leftAfter));
  };
  if (rest === 0) placeSymbols(0, 0);
  if (isDrawn()) writer.addPoint(path[0], path[1], path[2]);
  for (let i = 0; i + 3 < path.length; i += 3) {
    const length = measure(path.slice(i, i + 6));
    let at = 0;
    // Where a dash goes around a corner, its two parts end on the same line.
    let last: StripEnd = { point: path.slice(i, i + 3), side: findSide(path, i) };
    while (length - at > left) {
      at += left;
      const part = at / length;
      const point = [0, 1, 2].map((axis) => path[i + axis] + part * (path[i + 3 + axis] - path[i + axis]));
      if (isDrawn()) {
        writer.addPoint(point[0], point[1], point[2]);
        writer.endLine();
      }
      const end = { point, side: findLeft(path, i, 3) ?? noSide };
      addArea(last, end, left, 0);
      last = end;
      stroke = (stroke + 1) % strokes.length;
      left = strokes[stroke].length;
      if (isDrawn()) writer.addPoint(point[0], point[1], point[2]);
      placeSymbols(i, at);
    }
    const corner = { point: path.slice(i + 3, i + 6), side: findSide(path, i + 3) };
    addArea(last, corner, left, left - (length - at));
    left -= length - at;
    if (isDrawn()) writer.addPoint(path[i + 3], path[i + 4], path[i + 5]);
  }
  writer.endLine();
}

/** An end of a strip along a line. `side` is the way from there to the left side of a strip that is two metres wide. */
interface StripEnd {
  readonly point: readonly number[];
  readonly side: Side;
}

class DashWriter {
  readonly symbols: { readonly part: Id64String; readonly matrix: Matrix3x4 }[] = [];
  private readonly points: number[] = [];
  private readonly lines: number[] = [];
  private isOpen = false;
  private readonly strips = new ShapeParts();

  /** Adds a level strip along a line. */
  addStrip(from: StripEnd, to: StripEnd, startWidth: number, endWidth: number): void {
    if (from.point[0] === to.point[0] && from.point[1] === to.point[1]) return;
    const normal = this.strips.addNormal(0, 0, 1);
    const add = ({ point: [x, y, z], side }: StripEnd, width: number) =>
      this.strips.addVertex(x + (side[0] * width) / 2, y + (side[1] * width) / 2, z, normal);
    const corners = [add(from, -startWidth), add(to, -endWidth), add(to, endWidth), add(from, startWidth)];
    const { Hidden } = VxtlEdgeVisibility;
    this.strips.addTriangle(corners[0], corners[1], corners[2], Hidden, Hidden, Hidden);
    this.strips.addTriangle(corners[0], corners[2], corners[3], Hidden, Hidden, Hidden);
  }

  toAreas(): Shape | undefined {
    return this.strips.vertexCount > 0 ? this.strips.toShape() : undefined;
  }

  addPoint(x: number, y: number, z: number): void {
    this.lines.push(this.points.push(x, y, z) / 3 - 1);
    this.isOpen = true;
  }

  endLine(): void {
    if (this.isOpen) this.lines.push(endOfPolyline);
    this.isOpen = false;
  }

  addLine(path: Path): void {
    for (let i = 0; i < path.length; i += 3) this.addPoint(path[i], path[i + 1], path[i + 2]);
    this.endLine();
  }

  /** Turns a symbol along the line. @param distance from the start of the segment */
  addSymbol(
    { part, scale: own }: LineSymbol,
    path: Path,
    segment: number,
    distance: number,
    { scale = 1 }: LineStyleModifierProps,
  ): void {
    let at = distance;
    let i = segment;
    for (; i + 6 < path.length; i += 3) {
      const length = measure(path.slice(i, i + 6));
      if (at <= length) break;
      at -= length;
    }
    const along = Vector3d.create(path[i + 3] - path[i], path[i + 4] - path[i + 1], path[i + 5] - path[i + 2]);
    // What would stand behind the end is left out.
    if (at > along.magnitude()) return;
    const x = along.normalize();
    const y = x && (Vector3d.unitZ().unitCrossProduct(x) ?? Vector3d.unitY());
    if (!x || !y) return;
    const z = x.crossProduct(y);
    const size = own * scale;
    this.symbols.push({
      part,
      matrix: [
        ...[x.x * size, y.x * size, z.x * size, path[i] + x.x * at],
        ...[x.y * size, y.y * size, z.y * size, path[i + 1] + x.y * at],
        ...[x.z * size, y.z * size, z.z * size, path[i + 2] + x.z * at],
      ],
    });
  }

  toShape(): LineShape {
    return { points: Float64Array.from(this.points), lines: Uint32Array.from(this.lines), isPoints: false };
  }
}
