import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { BatchType } from "#common/render/BatchType.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import { varnixTileTreeIdToString } from "#common/tile/VarnixTileTreeId.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QvfDb } from "./QvfDb.ts";
import { idFromInteger } from "./sqlite/ids.ts";
import { TileGenerator } from "./tiles/serve/TileGenerator.ts";
import { TileView } from "./tiles/serve/TileView.ts";
import { doPagesDrawInstances, findTileStore } from "./tiles/serve/tileCacheFolder.ts";

export interface TilePreparation {
  /** Fails for a file that can't be read. */
  readonly done: Promise<void>;
  /** Nothing new is begun after it. If the file is opened before that, the tiles that are being made are used there. */
  stop(): void;
}

/**
 * Makes what the first view of a model file needs, by threads that have nothing else to do: the boxes of its elements, the
 * levels of detail of large meshes, and the tiles that it shows. All is kept on the disk, so what was made before isn't made
 * again.
 * @param path of a file that isn't open
 */
export function prepareTiles(path: string): TilePreparation {
  // They would be lost when the file is opened.
  if (!findTileStore(path)) return { done: Promise.resolve(), stop: () => {} };
  const { treeIds, view } = readFirstView(path);
  const tiles = TileGenerator.open(path, true);
  let isStopped = false;
  const stop = () => {
    if (!isStopped) tiles.close();
    isStopped = true;
  };
  const run = async () => {
    const allowInstancing = doPagesDrawInstances();
    try {
      for (const treeId of treeIds)
        if (!isStopped) await tiles.prepareTree(treeId, view, allowInstancing, () => isStopped);
    } catch (error) {
      // Tasks that were still waiting.
      if (!isStopped) throw error;
    } finally {
      stop();
    }
  };
  return { done: run(), stop };
}

interface FirstView {
  /** The ids of the trees that it shows, as pages ask for them. */
  readonly treeIds: readonly string[];
  /** `undefined` when the page makes a view of everything. */
  readonly view: TileView | undefined;
}

/** Reads what pages show of a file at first. */
function readFirstView(path: string): FirstView {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.Readonly);
  try {
    const models = db.connection.readRows(
      `SELECT m.Id FROM fundo_Model m JOIN ento_cache_ClassHierarchy h ON h.ClassId=m.EntoClassId
        JOIN ento_Class c ON c.Id=h.BaseClassId JOIN ento_Schema s ON s.Id=c.SchemaId
        WHERE s.Name='FundoCore' AND c.Name='GeometricModel3d' AND NOT m.IsPrivate AND NOT m.IsTemplate`,
    );
    const definition = readDefaultView(db);
    // Views of everything show edges.
    const edges = (!definition || readViewFlags(db, definition).showsEdges) && defaultTileOptions.edgeOptions;
    const treeIds = Array.from(models, ([id]) =>
      varnixTileTreeIdToString(idFromInteger(id as bigint), { type: BatchType.Primary, edges }, defaultTileOptions),
    );
    return { treeIds, view: definition && TileView.fromProps(definition as ViewDefinition3dProps) };
  } finally {
    db.closeFile();
  }
}

/** The default view, or else the first one that is saved. */
function readDefaultView(db: QvfDb): object | undefined {
  const defaultId = db.properties.queryBlob({ namespace: "qvf_View", name: "DefaultView" });
  const [row] = db.connection.readRows(
    `SELECT e.Id FROM fundo_Element e JOIN ento_cache_ClassHierarchy h ON h.ClassId=e.EntoClassId
      JOIN ento_Class c ON c.Id=h.BaseClassId JOIN ento_Schema s ON s.Id=c.SchemaId
      WHERE s.Name='FundoCore' AND c.Name='ViewDefinition' ORDER BY e.Id<>?, e.Id LIMIT 1`,
    defaultId?.length === 8 ? Buffer.from(defaultId).readBigInt64LE() : 0n,
  );
  return row && readElement(db, idFromInteger(row[0] as bigint));
}

function readElement(db: QvfDb, id: Id64String): object {
  return db.instances.read(db.instances.resolveKey({ partialKey: { id, baseClassName: "FundoCore:Element" } }));
}

function readViewFlags(db: QvfDb, definition: object): ViewFlags {
  const { displayStyle } = definition as { displayStyle: { id: Id64String } };
  const { jsonProperties } = readElement(db, displayStyle.id) as {
    jsonProperties?: { styles?: { viewflags?: object } };
  };
  return ViewFlags.fromJSON(jsonProperties?.styles?.viewflags);
}
