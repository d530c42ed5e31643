import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";

/** A length, an area or a volume, with its middle. */
export interface Mass {
  readonly amount: number;
  readonly centroid: Point3d;
}

/** Takes a triangle, seen from the first point of the mesh: `cross` is twice its area along its normal. */
type TakeTriangle = (
  sumX: number,
  sumY: number,
  sumZ: number,
  crossX: number,
  crossY: number,
  crossZ: number,
  ax: number,
  ay: number,
  az: number,
) => void;

/** Returns the area of all facets; `undefined` when they have none. */
export function sumAreas(mesh: IndexedPolyface): Mass | undefined {
  let [amount, x, y, z] = [0, 0, 0, 0];
  // The triangles of one facet: those of a hollow corner count against the others.
  let [facetX, facetY, facetZ] = [0, 0, 0];
  const corners: number[] = [];
  const endFacet = () => {
    const length = Math.hypot(facetX, facetY, facetZ);
    for (let i = 0; length > 0 && i < corners.length; i += 6) {
      const area = (corners[i] * facetX + corners[i + 1] * facetY + corners[i + 2] * facetZ) / length;
      amount += area;
      x += area * corners[i + 3];
      y += area * corners[i + 4];
      z += area * corners[i + 5];
    }
    corners.length = facetX = facetY = facetZ = 0;
  };
  const take: TakeTriangle = (sumX, sumY, sumZ, crossX, crossY, crossZ) => {
    facetX += crossX;
    facetY += crossY;
    facetZ += crossZ;
    corners.push(crossX, crossY, crossZ, sumX, sumY, sumZ);
  };
  visitTriangles(mesh, take, endFacet);
  return createMass(mesh, amount / 2, x / 6, y / 6, z / 6);
}

/** Returns the volume inside a closed mesh; `undefined` when it has none. */
export function sumVolumes(mesh: IndexedPolyface): Mass | undefined {
  let [amount, x, y, z] = [0, 0, 0, 0];
  const take: TakeTriangle = (sumX, sumY, sumZ, crossX, crossY, crossZ, ax, ay, az) => {
    const volume = ax * crossX + ay * crossY + az * crossZ;
    amount += volume;
    x += volume * sumX;
    y += volume * sumY;
    z += volume * sumZ;
  };
  visitTriangles(mesh, take, () => {});
  // Facets may go round either way.
  const sign = Math.sign(amount);
  return createMass(mesh, (sign * amount) / 6, (sign * x) / 24, (sign * y) / 24, (sign * z) / 24);
}

/** About a point of the mesh itself: far from the origin, products of large numbers would drown the result. */
function createMass(mesh: IndexedPolyface, amount: number, x: number, y: number, z: number): Mass | undefined {
  const origin = mesh.data.getPoint(0);
  if (!origin || !(amount > 0)) return undefined;
  return { amount, centroid: Point3d.create(origin.x + x / amount, origin.y + y / amount, origin.z + z / amount) };
}

function visitTriangles(mesh: IndexedPolyface, take: TakeTriangle, endFacet: () => void): void {
  const { point, pointIndex } = mesh.data;
  const xyz = point.float64Data;
  const [x0, y0, z0] = xyz;
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const begin = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const a = 3 * pointIndex[begin];
    const [ax, ay, az] = [xyz[a] - x0, xyz[a + 1] - y0, xyz[a + 2] - z0];
    for (let corner = begin + 2; corner < end; corner++) {
      const b = 3 * pointIndex[corner - 1];
      const c = 3 * pointIndex[corner];
      const [bx, by, bz] = [xyz[b] - x0, xyz[b + 1] - y0, xyz[b + 2] - z0];
      const [cx, cy, cz] = [xyz[c] - x0, xyz[c + 1] - y0, xyz[c + 2] - z0];
      const [ux, uy, uz] = [bx - ax, by - ay, bz - az];
      const [vx, vy, vz] = [cx - ax, cy - ay, cz - az];
      const [crossX, crossY, crossZ] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
      take(ax + bx + cx, ay + by + cy, az + bz + cz, crossX, crossY, crossZ, ax, ay, az);
    }
    endFacet();
  }
}
