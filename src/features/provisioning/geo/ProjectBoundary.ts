import type { ProjectBoundaryDto } from "#clients/site/siteRecords.ts";
import { BoundingBox, calculateCoordinateBoundingBox } from "./BoundingBox.ts";
import { Coordinate } from "./Coordinate.ts";
import { type CameraBounds, normalizeViewportBoundingBox } from "./camera.ts";

/** The outline of a project on the earth. */
export class ProjectBoundary {
  /** The ring as it was drawn. A polygon has at least four positions, the last of them the first one again. */
  readonly coordinates: readonly Coordinate[];
  readonly boundingBox?: BoundingBox;
  readonly center?: Coordinate;

  constructor(coordinates: readonly Coordinate[] = [], boundingBox?: BoundingBox, center?: Coordinate) {
    this.coordinates = coordinates;
    this.boundingBox = boundingBox;
    this.center = center;
  }

  /** Returns what a camera has to show; `undefined` for a boundary without positions. */
  static GetBoundingBox({ coordinates, boundingBox }: ProjectBoundaryDto): CameraBounds | undefined {
    if (!boundingBox && coordinates.length === 0) return undefined;
    return normalizeViewportBoundingBox(boundingBox ?? calculateCoordinateBoundingBox(coordinates));
  }

  static AreEqual(first: ProjectBoundaryDto | undefined, second: ProjectBoundaryDto | undefined): boolean {
    if (!first || !second) return first === second;
    return (
      first.coordinates.length === second.coordinates.length &&
      first.coordinates.every((coordinate, index) => Coordinate.AreEqual(coordinate, second.coordinates[index])) &&
      Coordinate.AreEqual(first.center, second.center) &&
      BoundingBox.AreEqual(first.boundingBox, second.boundingBox)
    );
  }

  static FromDto({ coordinates, boundingBox, center }: ProjectBoundaryDto): ProjectBoundary {
    return new ProjectBoundary(
      coordinates.map(Coordinate.FromDto),
      boundingBox && BoundingBox.FromDto(boundingBox),
      center && Coordinate.FromDto(center),
    );
  }

  static ToDto({ coordinates, boundingBox, center }: ProjectBoundaryDto): ProjectBoundaryDto {
    return {
      coordinates: coordinates.map(Coordinate.ToDto),
      ...(boundingBox && { boundingBox: BoundingBox.ToDto(boundingBox) }),
      ...(center && { center: Coordinate.ToDto(center) }),
    };
  }
}
