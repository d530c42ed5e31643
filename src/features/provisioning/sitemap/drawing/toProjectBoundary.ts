import type { ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { calculateCoordinateBoundingBox } from "#features/provisioning/geo/BoundingBox.ts";
import { Coordinate, type Position } from "#features/provisioning/geo/Coordinate.ts";
import { ProjectBoundary } from "#features/provisioning/geo/ProjectBoundary.ts";

/** Returns the boundary of a drawn ring. Maps repeat to the east and west: its longitudes are brought back to ±180°. */
export function toProjectBoundary(ring: readonly Position[]): ProjectBoundaryDto {
  const coordinates = ring.map(
    ([longitude, latitude]) => new Coordinate(longitude - 360 * Math.round(longitude / 360), latitude),
  );
  const box = calculateCoordinateBoundingBox(coordinates);
  return ProjectBoundary.ToDto(new ProjectBoundary(coordinates, box, box.GetCenter()));
}
