import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { uncrossFacet } from "#geometry/mesh/uncrossFacet.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";

/** A length, an area or a volume, with its middle. */
export interface Mass {
  readonly amount: number;
  readonly centroid: Point3d;
}

// Both count from a point of the mesh itself: far from the origin, products of large numbers would drown the result.

/** Returns the area of all facets; `undefined` when they have none. */
export function sumAreas(mesh: IndexedPolyface): Mass | undefined {
  const { point, pointIndexToRead: pointIndex } = mesh.data;
  const xyz = point.float64Data;
  const x0 = xyz[0];
  const y0 = xyz[1];
  const z0 = xyz[2];
  let amount = 0;
  let x = 0;
  let y = 0;
  let z = 0;
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const begin = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const a = 3 * pointIndex[begin];
    const ax = xyz[a] - x0;
    const ay = xyz[a + 1] - y0;
    const az = xyz[a + 2] - z0;
    let normalX = 0;
    let normalY = 0;
    let normalZ = 0;
    let sum = 0;
    let sumX = 0;
    let sumY = 0;
    let sumZ = 0;
    let isFolded = false;
    // First the normal of the facet: triangles in a hollow corner count against it.
    for (let pass = 0; pass < 2; pass++) {
      const length = Math.sqrt(normalX * normalX + normalY * normalY + normalZ * normalZ);
      if (pass > 0 && length === 0) {
        isFolded = true;
        break;
      }
      for (let corner = begin + 2; corner < end; corner++) {
        const b = 3 * pointIndex[corner - 1];
        const c = 3 * pointIndex[corner];
        const ux = xyz[b] - x0 - ax;
        const uy = xyz[b + 1] - y0 - ay;
        const uz = xyz[b + 2] - z0 - az;
        const vx = xyz[c] - x0 - ax;
        const vy = xyz[c + 1] - y0 - ay;
        const vz = xyz[c + 2] - z0 - az;
        const crossX = uy * vz - uz * vy;
        const crossY = uz * vx - ux * vz;
        const crossZ = ux * vy - uy * vx;
        if (pass === 0) {
          normalX += crossX;
          normalY += crossY;
          normalZ += crossZ;
          continue;
        }
        const doubleArea = (crossX * normalX + crossY * normalY + crossZ * normalZ) / length;
        if (doubleArea < 0) isFolded = true;
        sum += doubleArea;
        sumX += doubleArea * (3 * ax + ux + vx);
        sumY += doubleArea * (3 * ay + uy + vy);
        sumZ += doubleArea * (3 * az + uz + vz);
      }
    }
    const polygons =
      isFolded &&
      uncrossFacet(
        xyz,
        Array.from({ length: end - begin }, (_, i) => pointIndex[begin + i]),
      );
    if (polygons) {
      [sum, sumX, sumY, sumZ] = [0, 0, 0, 0];
      for (const polygon of polygons) {
        const { origin, a: area = 0 } = PolygonOps.centroidAreaNormal(polygon) ?? Ray3d.createZero();
        sum += 2 * area;
        sumX += 6 * area * (origin.x - x0);
        sumY += 6 * area * (origin.y - y0);
        sumZ += 6 * area * (origin.z - z0);
      }
    }
    amount += sum;
    x += sumX;
    y += sumY;
    z += sumZ;
  }
  if (!(amount > 0)) return undefined;
  const scale = 1 / (3 * amount);
  return { amount: amount / 2, centroid: Point3d.create(x0 + x * scale, y0 + y * scale, z0 + z * scale) };
}

/** Returns the volume of one body, whose facets may go round either way; `undefined` when it has none. */
export function sumVolumes(mesh: IndexedPolyface): Mass | undefined {
  const mass = sumSignedVolumes(mesh);
  return mass && { ...mass, amount: Math.abs(mass.amount) };
}

/**
 * Returns the volume inside closed facets, negative when they face inwards; `undefined` when they have none.
 * @param facets their indices, or all
 */
export function sumSignedVolumes(mesh: IndexedPolyface, facets?: Uint32Array): Mass | undefined {
  const { point, pointIndexToRead: pointIndex } = mesh.data;
  const xyz = point.float64Data;
  const x0 = xyz[0];
  const y0 = xyz[1];
  const z0 = xyz[2];
  let amount = 0;
  let x = 0;
  let y = 0;
  let z = 0;
  const count = facets?.length ?? mesh.facetCount;
  for (let i = 0; i < count; i++) {
    const facet = facets ? facets[i] : i;
    const begin = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const a = 3 * pointIndex[begin];
    const ax = xyz[a] - x0;
    const ay = xyz[a + 1] - y0;
    const az = xyz[a + 2] - z0;
    for (let corner = begin + 2; corner < end; corner++) {
      const b = 3 * pointIndex[corner - 1];
      const c = 3 * pointIndex[corner];
      const bx = xyz[b] - x0;
      const by = xyz[b + 1] - y0;
      const bz = xyz[b + 2] - z0;
      const cx = xyz[c] - x0;
      const cy = xyz[c + 1] - y0;
      const cz = xyz[c + 2] - z0;
      // Six times the volume of the tetrahedron that the triangle makes with the first point.
      const volume = ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
      amount += volume;
      x += volume * (ax + bx + cx);
      y += volume * (ay + by + cy);
      z += volume * (az + bz + cz);
    }
  }
  if (!(amount !== 0)) return undefined;
  const scale = 1 / (4 * amount);
  return { amount: amount / 6, centroid: Point3d.create(x0 + x * scale, y0 + y * scale, z0 + z * scale) };
}
