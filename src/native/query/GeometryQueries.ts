import { setImmediate } from "node:timers/promises";
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import type { ElementGroup, ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { MassPropertiesRequestProps, MassPropertiesResponseProps } from "#common/rpc/model/MassProperties.ts";
import type { SnapRequestProps, SnapResponseProps } from "#common/rpc/model/SnapRequestProps.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { SavedFile } from "#native/entosql/QueriedFile.ts";
import { searchLimit } from "#native/entosql/searchLimit.ts";
import { findInArea } from "#native/geometry/findInArea.ts";
import { findRange } from "#native/geometry/findRange.ts";
import { findSnap } from "#native/geometry/findSnap.ts";
import { isLargeElement } from "#native/geometry/isLargeElement.ts";
import { combineMasses, measureMass } from "#native/geometry/measureMass.ts";
import { meshElement } from "#native/geometry/meshElement.ts";
import { UnsavedElementReader, type UnsavedElements } from "#native/geometry/unsavedElements.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { CancelToken } from "#native/threads/CancelToken.ts";
import { queryThreadCount, queryThreads, type ThreadQuery } from "./queryThreads.ts";

/** A file whose elements are measured and searched. */
interface GeometryFile {
  readonly connection: SqliteConnection;
  readonly savedFile: SavedFile | undefined;
  hasUnsavedChanges(): boolean;
}

/** This many elements are measured in a few milliseconds: nobody waits for longer behind them. */
const partSize = 50;
/** After the queries, which people wait for more often. */
const priority = 1;

/** Measures the elements of a model file, and finds them by their geometry. */
export class GeometryQueries {
  private readonly file: GeometryFile;
  private readonly unsaved = new UnsavedElementReader();

  constructor(file: GeometryFile) {
    this.file = file;
  }

  /**
   * Adds up the lengths, areas or volumes of elements, in all query threads but one. Elements that aren't saved yet are
   * known to the file's own connection alone, which then measures a few at a time.
   */
  async measure({ operation, candidates }: MassPropertiesRequestProps): Promise<MassPropertiesResponseProps> {
    const { file } = this;
    const ids = [...new Set(candidates)];
    const parts: MassPropertiesResponseProps[] = [];
    let nextPart = 0;
    const work = async () => {
      for (let part = nextPart++; part * partSize < ids.length; part = nextPart++) {
        const mass = { operation, candidates: ids.slice(part * partSize, (part + 1) * partSize) };
        parts[part] = await askThread<MassPropertiesResponseProps>(file, { mass }, () =>
          measureMass(file.connection, mass),
        );
      }
    };
    await Promise.all(Array.from({ length: queryThreadCount - 1 }, work));
    return combineMasses(operation, parts);
  }

  /** Finds the elements that a view shows in a rectangle, also behind others. */
  findInArea(area: ElementsInAreaRequest): Promise<ElementGroup[]> {
    return askThread(this.file, { area }, () => findInArea(this.file.connection, area, new CancelToken()));
  }

  /** Returns the box around elements in space; a null range if there are none. */
  findRange(ids: CompressedId64Set): Promise<Range3dProps> {
    return askThread(this.file, { rangeOf: ids }, () => findRange(this.file.connection, ids, new CancelToken()));
  }

  /** Returns the facets of an element, as `readElementMeshes` reads them. */
  generateMeshes(meshes: ElementMeshesRequest): Promise<Uint8Array> {
    return askThread(this.file, { meshes }, () => meshElement(this.file.connection, meshes));
  }

  /** Whether an element, or a part that it shows, has so much geometry that `findSnap` would keep the process busy. */
  isLarge(elementId: Id64String): boolean {
    return isLargeElement(this.file.connection, elementId);
  }

  /** What others don't see yet of some elements. */
  readUnsaved(elementIds: readonly Id64String[]): UnsavedElements {
    return this.unsaved.read(this.file.connection, elementIds);
  }

  /** Finds the exact point of an element that is meant by a point near it, unsaved elements among them. */
  findSnap(request: SnapRequestProps): SnapResponseProps | undefined {
    return findSnap(this.file.connection, request);
  }
}

async function askThread<T>(
  file: GeometryFile,
  request:
    | { readonly mass: MassPropertiesRequestProps }
    | { readonly area: ElementsInAreaRequest }
    | { readonly rangeOf: CompressedId64Set }
    | { readonly meshes: ElementMeshesRequest },
  askHere: () => T,
): Promise<T> {
  const { savedFile } = file;
  if (!savedFile || file.hasUnsavedChanges()) {
    await setImmediate();
    return askHere();
  }
  const { path, attached } = savedFile;
  const message: ThreadQuery = { ...request, attached, time: Date.now(), longestSearch: searchLimit.longest };
  return queryThreads.run(path, message, { priority });
}
