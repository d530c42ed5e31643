import { BatchType } from "#common/render/BatchType.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import { varnixTileTreeIdToString } from "#common/tile/VarnixTileTreeId.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QvfDb } from "./QvfDb.ts";
import { idFromInteger } from "./sqlite/ids.ts";
import { TileGenerator } from "./tiles/serve/TileGenerator.ts";
import { doPagesDrawInstances, findTileStore } from "./tiles/serve/tileCacheFolder.ts";

export interface TilePreparation {
  /** Fails for a file that can't be read. */
  readonly done: Promise<void>;
  /** Nothing new is begun after it. Who opens the file before that takes over what is being made. */
  stop(): void;
}

/**
 * Makes what the first view of a model file needs, by threads that have nothing else to do: the boxes of its elements, the
 * levels of detail of large meshes, and the first tiles. All is kept on the disk, so what was made before isn't made again.
 * @param path of a file that isn't open
 */
export function prepareTiles(path: string): TilePreparation {
  // They would be lost when the file is opened.
  if (!findTileStore(path)) return { done: Promise.resolve(), stop: () => {} };
  const treeIds = readFirstTrees(path);
  const tiles = TileGenerator.open(path, true);
  let isStopped = false;
  const stop = () => {
    if (!isStopped) tiles.close();
    isStopped = true;
  };
  const run = async () => {
    const provider = ContentIdProvider.create(doPagesDrawInstances(), defaultTileOptions);
    try {
      for (const treeId of treeIds) if (!isStopped) await tiles.prepareTree(treeId, provider, () => isStopped);
    } catch (error) {
      // Tasks that were still waiting.
      if (!isStopped) throw error;
    } finally {
      stop();
    }
  };
  return { done: run(), stop };
}

/** The ids of the trees that the default view of a file shows, as pages ask for them. */
function readFirstTrees(path: string): string[] {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.Readonly);
  try {
    const models = db.connection.readRows(
      `SELECT m.Id FROM fundo_Model m JOIN ento_cache_ClassHierarchy h ON h.ClassId=m.EntoClassId
        JOIN ento_Class c ON c.Id=h.BaseClassId JOIN ento_Schema s ON s.Id=c.SchemaId
        WHERE s.Name='FundoCore' AND c.Name='GeometricModel3d' AND NOT m.IsPrivate AND NOT m.IsTemplate`,
    );
    const edges = readViewFlags(db).showsEdges && defaultTileOptions.edgeOptions;
    return Array.from(models, ([id]) =>
      varnixTileTreeIdToString(idFromInteger(id as bigint), { type: BatchType.Primary, edges }, defaultTileOptions),
    );
  } finally {
    db.closeFile();
  }
}

function readViewFlags(db: QvfDb): ViewFlags {
  const viewId = db.properties.queryBlob({ namespace: "qvf_View", name: "DefaultView" });
  if (viewId?.length !== 8) return ViewFlags.defaults;
  const readElement = (id: Id64String) =>
    db.instances.read(db.instances.resolveKey({ partialKey: { id, baseClassName: "FundoCore:Element" } }));
  const { displayStyle } = readElement(idFromInteger(Buffer.from(viewId).readBigUInt64LE()));
  const { jsonProperties } = readElement((displayStyle as { id: Id64String }).id);
  return ViewFlags.fromJSON((jsonProperties as { styles?: { viewflags?: object } }).styles?.viewflags);
}
