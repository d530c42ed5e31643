import {
  GraphicalPartition3d,
  PhysicalPartition,
  SpatialLocationPartition,
} from "#backend/elements/InformationPartitionElement.ts";
import { GeometricModel3d } from "./GeometricModel.ts";
import { insertWithPartition } from "./insertWithPartition.ts";

/** Uses the coordinates of the world. */
export class SpatialModel extends GeometricModel3d {
  static override readonly className: string = "SpatialModel";
}

/** Holds what has a mass. */
export class PhysicalModel extends SpatialModel {
  static override readonly className: string = "PhysicalModel";
  static readonly insert = insertWithPartition(PhysicalPartition);
}

/** Holds places that have no mass. */
export class SpatialLocationModel extends SpatialModel {
  static override readonly className: string = "SpatialLocationModel";
  static readonly insert = insertWithPartition(SpatialLocationPartition);
}

/** Holds graphics in space that represent nothing in the world. */
export class GraphicalModel3d extends GeometricModel3d {
  static override readonly className: string = "GraphicalModel3d";
}

/** The one that belongs to no domain. */
export class GenericGraphicalModel3d extends GraphicalModel3d {
  static override readonly className: string = "GraphicalModel3d";
  static readonly insert = insertWithPartition(GraphicalPartition3d);
}
