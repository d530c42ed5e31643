import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { bringToChangeset } from "#backend/sync/bringToChangeset.ts";
import type { HubAccess } from "#backend/sync/hub/HubAccess.ts";
import type { NewVarnixRecord } from "#clients/models/hubRecords.ts";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { CoordinateSystem } from "#native/qvf/CoordinateSystem.ts";

// The classes of models take longer to load than all else here, and most requests don't need them.
const loadSnapshotDb = async () => {
  const [{ SnapshotDb }, { registerCoreClasses }] = await Promise.all([
    import("#backend/sync/SnapshotDb.ts"),
    import("#backend/elements/registerCoreClasses.ts"),
  ]);
  registerCoreClasses();
  return SnapshotDb;
};

/** Runs an operation with the path of a file that isn't there yet, and deletes the file afterwards. */
export async function withNewFile<T>(folder: string, operation: (path: string) => Promise<T>): Promise<T> {
  const path = join(folder, `${randomUUID()}.qvf`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    return await operation(path);
  } finally {
    rmSync(path, { force: true });
  }
}

/** Copies a shared model as it was after a changeset, the last one unless given. */
export async function copyModel(
  hub: HubAccess,
  varnixId: GuidString,
  wanted: Partial<ChangesetIdWithIndex> | undefined,
  path: string,
): Promise<void> {
  const { id, index } = wanted
    ? await hub.queryChangeset({ varnixId, changeset: wanted })
    : await hub.getLatestChangeset({ varnixId });
  const changeset = { id, index };
  await hub.downloadCheckpoint({ varnixId, changeset, targetFile: path });
  await bringToChangeset(hub, { varnixId, changeset, fileName: path });
}

/** Makes a model without elements, in the middle of its place on the earth. */
export async function createEmptyModel(path: string, props: NewVarnixRecord): Promise<void> {
  const [SnapshotDb, { Cartographic }, { EcefLocation }] = await Promise.all([
    loadSnapshotDb(),
    import("#common/geo/Cartographic.ts"),
    import("#common/geo/EcefLocation.ts"),
  ]);
  const { name, description, extent, creationMode, geographicCoordinateSystem } = props;
  const center = extent && {
    longitude: (extent.west + extent.east) / 2,
    latitude: (extent.south + extent.north) / 2,
  };
  const globalOrigin = center && findOrigin(creationMode === "empty" ? geographicCoordinateSystem : undefined, center);
  SnapshotDb.createEmpty(path, {
    rootSubject: { name, description },
    ...(globalOrigin && { globalOrigin }),
    ...(center && {
      ecefLocation: EcefLocation.createFromCartographicOrigin(Cartographic.fromDegrees(center)).toJSON(),
    }),
    ...(creationMode === "empty" && { geographicCoordinateSystem }),
  }).close();
}

/** Where a surveyor's coordinates begin, as seen from the middle of a new model; `undefined` where they don't reach. */
function findOrigin(crs: GeographicCRSProps | undefined, { longitude, latitude }: CoordinateDto): XYZProps | undefined {
  const system = crs && CoordinateSystem.find(crs, true);
  const origin = system instanceof CoordinateSystem && system.fromGeographic({ x: longitude, y: latitude, z: 0 });
  return origin instanceof Point3d ? { x: -origin.x, y: -origin.y, z: 0 } : undefined;
}

/** The picture that is saved with the default view of a model file. */
export async function readThumbnail(path: string): Promise<ThumbnailProps | undefined> {
  const db = (await loadSnapshotDb()).openFile(path);
  try {
    return db.views.getThumbnail(db.views.getDefaultViewId());
  } finally {
    db.close();
  }
}
