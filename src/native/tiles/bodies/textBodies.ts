import type { TextStringProps } from "#common/element/GeometryStreamProps.ts";
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import { measureGlyphs, placeGlyphs, underlineOf } from "#native/fonts/measureText.ts";
import type { GlyphContour, TrueTypeFont } from "#native/fonts/TrueTypeFont.ts";
import { type Shape, toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/** Texts whose capitals are smaller aren't shown, in multiples of the tolerance: they can't be read. */
const minHeight = 2;

/** In letters: the rest of longer texts isn't drawn, as there may be no memory for it. */
const longestText = 10_000;

/** A text with the outlines of its letters; `undefined` when it shows nothing. */
export function createTextBody(props: TextStringProps, look: Look, fonts: TextFonts): Body | undefined {
  const { height } = props;
  const range = measureGlyphs(fonts, props);
  if (range.isNull || !(height > 0)) return undefined;
  const matrix = YawPitchRollAngles.fromJSON(props.rotation).toMatrix3d();
  return {
    look,
    matrix: toMatrix3x4(Transform.createOriginAndMatrix(Point3d.fromJSON(props.origin), matrix)),
    // Letters have no edges.
    breadth: 0,
    isCurved: true,
    isUnlit: true,
    // Spaces have none, and small letters.
    isOptional: true,
    getShape: keepByTolerance((tolerance) =>
      height < minHeight * tolerance ? undefined : createTextShape(props, fonts, tolerance),
    ),
  };
}

function createTextShape(props: TextStringProps, fonts: TextFonts, tolerance: number): Shape {
  const { text, font: fontId, bold = false, italic = false, height, widthFactor = 1, underline } = props;
  const font = fonts.getFace(fontId, bold, italic);
  const scale = height / font.capHeight;
  const points: number[] = [];
  const triangles: number[] = [];
  const add = ({ xy, triangles: corners }: GlyphMesh, x: number, size: number) => {
    const first = points.length / 3;
    for (let i = 0; i < xy.length; i += 2)
      points.push((x + size * xy[i]) * scale * widthFactor, size * xy[i + 1] * scale, 0);
    for (const corner of corners) triangles.push(first + corner);
  };
  let end = 0;
  for (const placed of placeGlyphs(font, text.slice(0, longestText))) {
    add(getGlyphMesh(placed.font, placed.glyph, tolerance / (scale * placed.scale)), placed.x, placed.scale);
    end = placed.end;
  }
  if (underline) {
    const [low, high] = underlineOf(font);
    add({ xy: [0, low, end, low, end, high, 0, high], triangles: [0, 1, 2, 0, 2, 3] }, 0, 1);
  }
  return {
    points: Float64Array.from(points),
    normals: Float64Array.of(0, 0, 1),
    normalOfVertex: new Uint32Array(points.length / 3),
    triangles: Uint32Array.from(triangles),
    edges: new Uint8Array(triangles.length).fill(VxtlEdgeVisibility.Hidden),
    silhouettes: new Uint32Array(),
  };
}

/** The area of a glyph in units of its font. */
interface GlyphMesh {
  readonly xy: ArrayLike<number>;
  readonly triangles: ArrayLike<number> & Iterable<number>;
}

const meshes = new WeakMap<TrueTypeFont, Map<string, GlyphMesh>>();

function getGlyphMesh(font: TrueTypeFont, glyph: number, tolerance: number): GlyphMesh {
  let ofFont = meshes.get(font);
  if (!ofFont) {
    ofFont = new Map();
    meshes.set(font, ofFont);
  }
  // In steps of a factor of two, so that texts of similar size share their letters. Finer ones look the same.
  const level = Math.max(0, Math.floor(Math.log2(tolerance)));
  const key = `${glyph} ${level}`;
  let mesh = ofFont.get(key);
  if (!mesh) {
    mesh = createGlyphMesh(font.getContours(glyph), 2 ** level);
    ofFont.set(key, mesh);
  }
  return mesh;
}

function createGlyphMesh(contours: readonly GlyphContour[], tolerance: number): GlyphMesh {
  const loops = contours.map((contour) => strokeContour(contour, tolerance)).filter((loop) => loop.length >= 6);
  return fillLoops(loops) ?? fillCrossingLoops(loops);
}

function fillLoops(loops: readonly (readonly number[])[]): GlyphMesh | undefined {
  const starts: number[] = [];
  const xy: number[] = [];
  for (const loop of loops) {
    starts.push(xy.length / 2);
    for (const value of loop) xy.push(value);
  }
  const triangles = loops.length > 0 ? triangulateLoops(xy, starts) : new Uint32Array();
  return triangles && { xy, triangles };
}

/** The corners of a polygon that is off by at most the tolerance. */
function strokeContour({ xy, isOn }: GlyphContour, tolerance: number): number[] {
  const count = isOn.length;
  const corners: number[] = [];
  const add = (x: number, y: number) => {
    const last = corners.length - 2;
    if (last < 0 || corners[last] !== x || corners[last + 1] !== y) corners.push(x, y);
  };
  for (let i = 0; i < count; i++) {
    const [x, y] = [xy[2 * i], xy[2 * i + 1]];
    if (isOn[i]) {
      add(x, y);
      continue;
    }
    // Between two points that pull, the curve passes their middle.
    const [before, after] = [(i + count - 1) % count, (i + 1) % count];
    const endOf = (other: number) => (isOn[other] ? 0 : 0.5);
    const startX = xy[2 * before] + endOf(before) * (x - xy[2 * before]);
    const startY = xy[2 * before + 1] + endOf(before) * (y - xy[2 * before + 1]);
    const endX = xy[2 * after] + endOf(after) * (x - xy[2 * after]);
    const endY = xy[2 * after + 1] + endOf(after) * (y - xy[2 * after + 1]);
    const bend = Math.hypot(startX - 2 * x + endX, startY - 2 * y + endY);
    const steps = Math.min(Math.max(1, Math.ceil(Math.sqrt(bend / (4 * tolerance)))), 16);
    for (let step = 0; step <= steps; step++) {
      const t = step / steps;
      const [a, b, c] = [(1 - t) * (1 - t), 2 * t * (1 - t), t * t];
      add(a * startX + b * x + c * endX, a * startY + b * y + c * endY);
    }
  }
  const last = corners.length - 2;
  if (last > 0 && corners[last] === corners[0] && corners[last + 1] === corners[1]) corners.length = last;
  return corners;
}

/** An edge that goes up from `lowY` to `highY`. */
interface Edge {
  readonly lowY: number;
  readonly highY: number;
  readonly lowX: number;
  /** How far x moves while y grows by 1. */
  readonly slope: number;
  /** -1 when the loop goes down along it. */
  readonly winding: number;
}

/**
 * Some letters consist of strokes that cross each other or themselves. These are cut into bands in which no edges cross;
 * an area belongs to the letter unless the loops go around it as often one way as the other.
 */
function fillCrossingLoops(loops: readonly (readonly number[])[]): GlyphMesh {
  const edges = loops.flatMap(listEdges);
  const heights = listHeights(edges);
  const xy: number[] = [];
  const triangles: number[] = [];
  for (let band = 1; band < heights.length; band++) {
    const [low, high] = [heights[band - 1], heights[band]];
    const middle = (low + high) / 2;
    const crossed = edges.filter((edge) => edge.lowY < middle && edge.highY > middle);
    crossed.sort((a, b) => xAt(a, middle) - xAt(b, middle));
    let winding = 0;
    let left = crossed[0];
    for (const edge of crossed) {
      if (winding === 0) left = edge;
      winding += edge.winding;
      if (winding !== 0) continue;
      const first = xy.length / 2;
      xy.push(xAt(left, low), low, xAt(edge, low), low, xAt(edge, high), high, xAt(left, high), high);
      triangles.push(first, first + 1, first + 2, first, first + 2, first + 3);
    }
  }
  return { xy, triangles };
}

function listEdges(xy: readonly number[]): Edge[] {
  const edges: Edge[] = [];
  for (let i = 0, last = xy.length - 2; i < xy.length; last = i, i += 2) {
    if (xy[i + 1] === xy[last + 1]) continue;
    const [low, high] = xy[i + 1] < xy[last + 1] ? [i, last] : [last, i];
    const [lowY, highY] = [xy[low + 1], xy[high + 1]];
    const slope = (xy[high] - xy[low]) / (highY - lowY);
    edges.push({ lowY, highY, lowX: xy[low], slope, winding: low === last ? 1 : -1 });
  }
  return edges;
}

/** Where edges begin, end or cross, from the lowest. */
function listHeights(edges: readonly Edge[]): number[] {
  const heights = new Set<number>();
  for (const [i, a] of edges.entries()) {
    heights.add(a.lowY).add(a.highY);
    for (let j = 0; j < i; j++) {
      const b = edges[j];
      const y = (xAt(b, 0) - xAt(a, 0)) / (a.slope - b.slope);
      if (y > Math.max(a.lowY, b.lowY) && y < Math.min(a.highY, b.highY)) heights.add(y);
    }
  }
  return [...heights].sort((a, b) => a - b);
}

function xAt(edge: Edge, y: number): number {
  return edge.lowX + (y - edge.lowY) * edge.slope;
}
