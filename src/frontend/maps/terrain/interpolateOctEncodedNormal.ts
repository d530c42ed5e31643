import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";

/** Returns the normal between two others, all as an `OctEncodedNormal`. */
export function interpolateOctEncodedNormal(normal0: number, normal1: number, fraction: number): number {
  const [start, end] = [OctEncodedNormal.decodeValue(normal0), OctEncodedNormal.decodeValue(normal1)];
  return OctEncodedNormal.encode(start.interpolate(fraction, end));
}
