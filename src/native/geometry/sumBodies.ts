import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { type Mass, sumSignedVolumes } from "./sumFacets.ts";

/** Facets that hang together. */
interface Shell {
  readonly facets: Uint32Array;
  /** Its volume is negative when the facets face inwards. */
  readonly mass: Mass;
  readonly box: Range3d;
}

/**
 * Returns the volume inside a closed mesh, which may have several bodies; `undefined` when it has none. The facets of each body
 * may go round either way: a hollow is a shell inside another one that goes round the other way.
 */
export function sumBodies(mesh: IndexedPolyface): Mass | undefined {
  const shells = listShells(mesh).sort((a, b) => Math.abs(b.mass.amount) - Math.abs(a.mass.amount));
  const isInverted = ({ mass }: Shell) => mass.amount < 0;
  const isMixed = shells.some(isInverted) && !shells.every(isInverted);
  let amount = 0;
  const centroid = Point3d.createZero();
  for (const [i, shell] of shells.entries()) {
    const outermost = isMixed ? shells.find((other, k) => k < i && contains(mesh, other, shell)) : undefined;
    const isHollow = outermost !== undefined && isInverted(outermost) !== isInverted(shell);
    const volume = Math.abs(shell.mass.amount) * (isHollow ? -1 : 1);
    amount += volume;
    centroid.plusScaled(shell.mass.centroid, volume, centroid);
  }
  if (!(amount > 0)) return undefined;
  centroid.scaleInPlace(1 / amount);
  return { amount, centroid };
}

function listShells(mesh: IndexedPolyface): Shell[] {
  return listConnectedFacets(mesh).flatMap((facets) => {
    const mass = sumSignedVolumes(mesh, facets);
    return mass ? [{ facets, mass, box: measureBox(mesh, facets) }] : [];
  });
}

/** Returns the indices of the facets, in a list for each group that shares points. */
function listConnectedFacets(mesh: IndexedPolyface): Uint32Array[] {
  const { pointCount, pointIndexToRead: corners } = mesh.data;
  // Each point leads to another one of its group, and at last to the one that represents all.
  const links = Uint32Array.from({ length: pointCount }, (_, i) => i);
  const findGroup = (point: number) => {
    let at = point;
    while (links[at] !== at) {
      links[at] = links[links[at]];
      at = links[at];
    }
    return at;
  };
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const begin = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const group = findGroup(corners[begin]);
    for (let i = begin + 1; i < end; i++) links[findGroup(corners[i])] = group;
  }
  const groups = Uint32Array.from({ length: mesh.facetCount }, (_, facet) =>
    findGroup(corners[mesh.facetIndex0(facet)]),
  );
  const sorted = Uint32Array.from(groups.keys()).sort((a, b) => groups[a] - groups[b] || a - b);
  const lists: Uint32Array[] = [];
  for (let begin = 0, end = 1; begin < sorted.length; begin = end++) {
    while (end < sorted.length && groups[sorted[end]] === groups[sorted[begin]]) end++;
    lists.push(sorted.subarray(begin, end));
  }
  return lists;
}

function measureBox(mesh: IndexedPolyface, facets: Uint32Array): Range3d {
  const { point, pointIndexToRead: corners } = mesh.data;
  const box = new Range3d();
  for (const facet of facets) {
    const end = mesh.facetIndex1(facet);
    for (let i = mesh.facetIndex0(facet); i < end; i++) {
      const at = corners[i];
      box.extendXYZ(
        point.getXAtUncheckedPointIndex(at),
        point.getYAtUncheckedPointIndex(at),
        point.getZAtUncheckedPointIndex(at),
      );
    }
  }
  return box;
}

/** Whether a shell lies inside another one; the two don't cross. */
function contains(mesh: IndexedPolyface, outer: Shell, inner: Shell): boolean {
  return (
    outer.box.containsPoint(inner.box.low) &&
    outer.box.containsPoint(inner.box.high) &&
    isInside(mesh, outer.facets, findCenter(mesh, inner.facets[0]))
  );
}

function findCenter(mesh: IndexedPolyface, facet: number): Point3d {
  const { point, pointIndexToRead: corners } = mesh.data;
  const [begin, end] = [mesh.facetIndex0(facet), mesh.facetIndex1(facet)];
  const center = Point3d.createZero();
  for (let i = begin; i < end; i++)
    center.plusScaled(point.getPoint3dAtUncheckedPointIndex(corners[i]), 1 / (end - begin), center);
  return center;
}

/** Whether a shell surrounds a place: seen from there it covers all directions, from outside none in sum. */
function isInside(mesh: IndexedPolyface, facets: Uint32Array, { x, y, z }: Point3d): boolean {
  const { point, pointIndexToRead: corners } = mesh.data;
  const xyz = point.float64Data;
  let solidAngle = 0;
  for (const facet of facets) {
    const begin = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const a = 3 * corners[begin];
    const ax = xyz[a] - x;
    const ay = xyz[a + 1] - y;
    const az = xyz[a + 2] - z;
    const sizeA = Math.hypot(ax, ay, az);
    for (let corner = begin + 2; corner < end; corner++) {
      const b = 3 * corners[corner - 1];
      const c = 3 * corners[corner];
      const bx = xyz[b] - x;
      const by = xyz[b + 1] - y;
      const bz = xyz[b + 2] - z;
      const cx = xyz[c] - x;
      const cy = xyz[c + 1] - y;
      const cz = xyz[c + 2] - z;
      const sizeB = Math.hypot(bx, by, bz);
      const sizeC = Math.hypot(cx, cy, cz);
      // Van Oosterom and Strackee, "The solid angle of a plane triangle" (1983).
      const volume = ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
      const divisor =
        sizeA * sizeB * sizeC +
        (ax * bx + ay * by + az * bz) * sizeC +
        (bx * cx + by * cy + bz * cz) * sizeA +
        (cx * ax + cy * ay + cz * az) * sizeB;
      solidAngle += 2 * Math.atan2(volume, divisor);
    }
  }
  return Math.abs(solidAngle) > 2 * Math.PI;
}
