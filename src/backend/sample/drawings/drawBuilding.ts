import type { BuildingPart } from "#backend/sample/building/BuildingPart.ts";
import type { GeometryStreamEntryProps } from "#common/element/GeometryStreamProps.ts";
import { Placement3d } from "#common/element/Placement3d.ts";
import { GeometryStreamIterator } from "#common/stream/GeometryStreamIterator.ts";
import { FillDisplay } from "#common/symbology/GeometryParams.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceClip } from "#geometry/mesh/PolyfaceClip.ts";
import { ConvexPolygon2d } from "#geometry/polygons/ConvexPolygon2d.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";

/** What a drawing shows of one part. */
export interface DrawnPart {
  readonly label: string;
  readonly isCut: boolean;
  readonly geom: GeometryStreamEntryProps[];
}

export interface DrawingPlane {
  /** From the world to the drawing: x to the right, y up, and z towards the viewer. The cut is at z = 0. */
  readonly toDrawing: Transform;
  /** How far behind the cut parts are still shown, in metres. */
  readonly depth: number;
}

/** An outline with its holes, and how near to the viewer it is. */
interface Piece {
  readonly loops: readonly (readonly Point2d[])[];
  readonly nearest: number;
}

/** The line weight around parts that are cut; others have 1. */
const cutWeight = 2;
const colors = { cut: 0x8c8378, seen: 0xfbf9f7, line: 0x6b5b4a };

/** Draws the building as a plan, a section or an elevation: parts that are cut are filled, and those behind them outlined. */
export function drawBuilding(parts: readonly BuildingPart[], plane: DrawingPlane): DrawnPart[] {
  const seen: { readonly part: BuildingPart; readonly pieces: readonly Piece[]; readonly nearest: number }[] = [];
  const cut: DrawnPart[] = [];
  for (const part of parts.flatMap(withChildren)) {
    const bodies = listBodies(part, plane.toDrawing);
    const sections = bodies.flatMap(({ mesh }) => cutMesh(mesh));
    if (sections.length > 0) cut.push({ label: part.label, isCut: true, geom: drawCut(sections) });
    const pieces = bodies.filter(({ nearest }) => nearest <= 0 && nearest > -plane.depth).map(projectBody);
    if (pieces.length > 0 && sections.length === 0)
      seen.push({ part, pieces, nearest: Math.max(...pieces.map((piece) => piece.nearest)) });
  }
  // What is nearer covers what is behind it.
  seen.sort((a, b) => a.nearest - b.nearest);
  const drawn = seen.map(({ part, pieces }, i) => ({
    label: part.label,
    isCut: false,
    geom: pieces
      .toSorted((a, b) => a.nearest - b.nearest)
      .flatMap(({ loops }) => drawArea(loops, 1 + i, 1, colors.seen)),
  }));
  return [...drawn, ...cut];
}

function withChildren(part: BuildingPart): BuildingPart[] {
  return [part, ...(part.children ?? []).flatMap(withChildren)];
}

interface DrawnBody {
  readonly geometry: GeometryQuery;
  readonly mesh: IndexedPolyface;
  readonly nearest: number;
}

function listBodies({ placement, geom }: BuildingPart, toDrawing: Transform): DrawnBody[] {
  const bodies: DrawnBody[] = [];
  const place = toDrawing.multiplyTransformTransform(Placement3d.fromJSON(placement).transform);
  for (const { primitive } of new GeometryStreamIterator(geom)) {
    const geometry = primitive.type === "geometryQuery" ? primitive.geometry.cloneTransformed(place) : undefined;
    const builder = PolyfaceBuilder.create();
    if (!geometry || !builder.addGeometryQuery(geometry)) continue;
    bodies.push({ geometry, mesh: builder.claimPolyface(), nearest: geometry.range().high.z });
  }
  return bodies;
}

const cutPlane = ClipPlane.createNormalAndDistance(Vector3d.unitZ(), 0);

function cutMesh(mesh: IndexedPolyface): Point2d[][] {
  if (!cutPlane) return [];
  const { low, high } = mesh.range();
  if (low.z >= 0 || high.z <= 0) return [];
  return PolyfaceClip.sectionPolyfaceClipPlane(mesh, cutPlane).map(({ points }) =>
    points.map(({ x, y }) => new Point2d(x, y)),
  );
}

/** Walls keep their openings; of other bodies, the outline around them is enough. */
function projectBody({ geometry, mesh, nearest }: DrawnBody): Piece {
  if (geometry instanceof LinearSweep && Math.abs(geometry.cloneSweepVector().normalize()?.z ?? 0) > 0.99) {
    const loops = geometry
      .getCurvesRef()
      .collectCurvePrimitives()
      .map((curve) => ("points" in curve ? (curve.points as Point3d[]) : []));
    if (loops.every((loop) => loop.length > 3)) return { loops: loops.map((loop) => loop.map(flatten)), nearest };
  }
  const points = mesh.data.point.getPoint3dArray().map(flatten);
  const hull = ConvexPolygon2d.computeConvexHull(points) ?? points;
  return { loops: [[...hull, hull[0]]], nearest };
}

const flatten = ({ x, y }: Point3d) => new Point2d(x, y);

function drawCut(loops: readonly (readonly Point2d[])[]): GeometryStreamEntryProps[] {
  return loops.flatMap((loop) => drawArea([loop], 5000, cutWeight, colors.cut));
}

function drawArea(
  loops: readonly (readonly Point2d[])[],
  displayPriority: number,
  weight: number,
  color: number,
): GeometryStreamEntryProps[] {
  const outlines = loops.map((loop) => ({ loop: [{ lineString: loop.map(({ x, y }) => [round(x), round(y), 0]) }] }));
  return [
    { appearance: { color: colors.line, weight, displayPriority } },
    { fill: { display: FillDisplay.Always, color } },
    outlines.length === 1 ? outlines[0] : { parityRegion: outlines },
  ];
}

/** Drawings are exact to a hundredth of a millimetre. */
const round = (value: number) => Math.round(value * 1e5) / 1e5;
