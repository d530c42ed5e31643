import { ALong } from "#pointcloud/base/ALong.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";

/** What a read of points delivers: everything unless changed. */
export class ReadRequest {
  readGeometry = true;
  readColor = true;
  readIntensity = true;
  readWeight = true;
  /** How many points are left out after each one that is read. */
  thinning = 0;
  /** The names of further attributes; "*" for all. */
  extraAttributes: readonly string[] = ["*"];
  readDeleted = false;
  /** Only points within it are read. */
  areaFilter: Bounds | undefined;

  // Counted while reading.
  numTransactions = 0;
  dataSize = ALong.ZERO;
  /** In milliseconds. */
  readTime = ALong.ZERO;

  static create(readColor: boolean, readIntensity: boolean, readWeight: boolean, thinning: number): ReadRequest {
    const request = new ReadRequest();
    Object.assign(request, { readColor, readIntensity, readWeight, thinning, extraAttributes: [] });
    return request;
  }
}
