/** Directions are told apart by their place on an octahedron, which is unfolded to a square of this many fields each way. */
const fieldsPerSide = 64;

/** Returns the number of the directions that are about like this one, which may have any length. It takes 12 bits. */
export function findFacing(x: number, y: number, z: number): number {
  const sum = Math.abs(x) + Math.abs(y) + Math.abs(z) || 1;
  const u = x / sum;
  const v = y / sum;
  if (z >= 0) return findField(u) + fieldsPerSide * findField(v);
  return (
    findField((1 - Math.abs(v)) * (u < 0 ? -1 : 1)) + fieldsPerSide * findField((1 - Math.abs(u)) * (v < 0 ? -1 : 1))
  );
}

function findField(place: number): number {
  return Math.min(((place + 1) * (fieldsPerSide / 2)) | 0, fieldsPerSide - 1);
}

/** x, y and z of the unit vector in the middle of each field. */
export const facingVectors = Float64Array.from({ length: 3 * fieldsPerSide ** 2 }, (_, i) => {
  const field = Math.floor(i / 3);
  const toPlace = (number: number) => (2 * number + 1) / fieldsPerSide - 1;
  const [u, v] = [toPlace(field % fieldsPerSide), toPlace(Math.floor(field / fieldsPerSide))];
  const z = 1 - Math.abs(u) - Math.abs(v);
  const fold = Math.max(-z, 0);
  const direction = [u - Math.sign(u) * fold, v - Math.sign(v) * fold, z];
  return direction[i % 3] / Math.hypot(...direction);
});

/** How far at most a direction is from the vector of its field, as a part of its length. */
export const facingError = 0.07;
