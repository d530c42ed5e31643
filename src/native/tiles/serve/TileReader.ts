import type { StatementSync } from "node:sqlite";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { BatchType } from "#common/render/BatchType.ts";
import { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { measureClarity, measureSpacing, minElementPixels } from "#common/tile/crowdedTiles.ts";
import { TreeFlags, treeFlagsAndFormatVersionFromId } from "#common/tile/TileOptions.ts";
import type { ElementGraphicsRequestProps } from "#common/tile/TileProps.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { checkMemoryFor, parseStream, selectJsonText, unpackGeometry } from "#native/geometry/geometryStream.ts";
import { parseOptionalJson } from "#native/schema/storedJson.ts";
import { idToInteger, toDecimalId } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { StreamContent } from "#native/tiles/bodies/Body.ts";
import type { MeshStore } from "#native/tiles/bodies/LargeMesh.ts";
import { readEntries } from "#native/tiles/bodies/readEntries.ts";
import { readGeometry } from "#native/tiles/bodies/readGeometry.ts";
import { tryToDraw } from "#native/tiles/bodies/secureBody.ts";
import { type Appearances, toIdPair } from "#native/tiles/build/Appearances.ts";
import { makeTile, recordPieces } from "#native/tiles/build/makeTile.ts";
import { growRange, measureContent } from "#native/tiles/build/measureContent.ts";
import type { PieceRecord } from "#native/tiles/build/PieceRecorder.ts";
import { type RecordedElement, RecordedPieces } from "#native/tiles/build/RecordedPieces.ts";
import type { TableEncoder } from "#native/tiles/build/TableEncoder.ts";
import type { IdPair } from "#native/tiles/build/TileBuilder.ts";
import { type Crowd, computePixelSize, measureSide, type TileContents } from "#native/tiles/build/TileContents.ts";
import { createPlacementMatrix, type TileElement } from "#native/tiles/build/TileElement.ts";
import { SectionCut } from "#native/tiles/shapes/SectionCut.ts";
import { identityMatrix, multiplyMatrices, toMatrix3x4, toTransform } from "#native/tiles/shapes/Shape.ts";
import { BoxIndex, type BoxSelection } from "./BoxIndex.ts";
import { LargeStreams, largeStreamSize } from "./LargeStreams.ts";
import { outlineTree } from "./outlineTree.ts";
import { readAppearances } from "./readAppearances.ts";
import { findLargeElements, type TileModel } from "./readTileModel.ts";
import { StreamCache } from "./StreamCache.ts";
import { enlarge, measureFace, standForCrowd } from "./standIns.ts";
import { maxRootElements, TilePlan } from "./TilePlan.ts";
import { findTreeRange } from "./tileRange.ts";

/**
 * Fewer elements than this don't represent others: where they have too many triangles, the tile's children show the rest.
 */
const minCrowd = 100;
/** The share of the elements that fit into a tile which is taken when not all fit: others may have more triangles. */
const fittingShare = 0.8;
/** How many parts are kept in memory. */
const maxParts = 2000;
/** How many elements one statement reads. */
const elementsPerRead = 1000;
/** How many a thread takes at once of a tile that several make. */
const elementsPerThread = 128;

/** The elements of a tile, for threads that make it together. */
export interface TileSelection extends BoxSelection {
  /** See `TilePlan`. */
  readonly elementCount: number;
}

export interface ContentOptions {
  /** What `selectElements` has chosen. */
  readonly selection?: TileSelection;
  /** What `recordPieces` has made of it. */
  readonly records?: readonly PieceRecord[];
  /** Called before elements with large streams are read, which then come last. */
  readonly awaitLarge?: () => void;
  readonly isCanceled?: () => boolean;
}

/** Reads an element that has to wait. */
type LateElement = () => TileElement;

/** Whether the first tile of a model can't show all of its elements by far, so that every view needs those below it. */
export function isFirstTileCrowded(model: TileModel): boolean {
  const minSize = minElementPixels * computePixelSize(findTreeRange(model), 1, model.is2d);
  return new BoxIndex(model.index).hasManyLarge(2 * maxRootElements, minSize);
}

/** Makes tiles from what one connection sees of a model file. */
export class TileReader {
  private readonly connection: SqliteConnection;
  private readonly encoder: TableEncoder | undefined;
  private readonly fonts: ModelFonts;
  private streams = new StreamCache();
  /** Keyed by id. */
  private readonly parts = new Map<string, StreamContent>();
  readonly largeStreams: LargeStreams;
  private appearances: { readonly qualifier: string; readonly value: Appearances } | undefined;
  /** The script that was read last. */
  private timelines: { readonly text: string; readonly script: RenderScheduleScript | undefined } | undefined;
  private readonly statements = new Map<string, StatementSync>();
  /** Rows that a statement has found. */
  private rows: ElementRow[] = [];

  /** @param encoder packs the tables of large tiles */
  constructor(connection: SqliteConnection, encoder?: TableEncoder) {
    this.connection = connection;
    this.encoder = encoder;
    this.fonts = new ModelFonts(connection);
    this.largeStreams = new LargeStreams(connection, this.fonts);
    // SQLite calls a function for each row in less time than it takes to return them all.
    const collect = (...row: ElementRow) => {
      this.rows.push(row);
      return null;
    };
    connection.db.function("collect_element", { directOnly: true, varargs: true }, collect as unknown as () => null);
  }

  /** Where large meshes are kept with their levels of detail. */
  set meshStore(store: MeshStore) {
    this.largeStreams.store = store;
  }

  /** The content of a tile; `undefined` when it was cancelled. Throws for malformed ids. */
  makeContent(
    model: TileModel,
    treeId: string,
    contentId: string,
    { selection, records = [], awaitLarge, isCanceled }: ContentOptions = {},
  ): Uint8Array<ArrayBuffer> | undefined {
    const plan = new TilePlan(model, treeId, contentId, selection?.elementCount);
    const appearances = this.findAppearances(model.state.qualifier);
    const recorded = records.length > 0 ? new RecordedPieces(records, appearances, plan.allowInstancing) : undefined;
    const all = selection ?? plan.select();
    // Where fewer are chosen, they look different.
    const readElements = (chosen: BoxSelection) =>
      this.readAll(chosen, plan, chosen === all ? recorded : undefined, awaitLarge);
    return makeTile(this.createContents(plan, all, readElements, isCanceled));
  }

  /** Chooses the elements of a tile, which several threads can read. Throws for malformed ids. */
  selectElements(model: TileModel, treeId: string, contentId: string): TileSelection {
    const plan = new TilePlan(model, treeId, contentId);
    return { ...plan.select(), elementCount: plan.elementCount };
  }

  /**
   * Makes pieces of the elements of a tile, some at a time, until there are none left. `undefined` when the tile was cancelled.
   * @param progress begins with the index of the first element that no thread has taken
   * @param areDrafted whether elements with large streams can be read; those left in the end are for `makeContent`
   */
  recordPieces(
    model: TileModel,
    treeId: string,
    contentId: string,
    selection: TileSelection,
    progress: Int32Array,
    areDrafted: () => boolean,
    isCanceled: () => boolean,
  ): PieceRecord | undefined {
    const plan = new TilePlan(model, treeId, contentId, selection.elementCount);
    const takeElements = (chosen: BoxSelection) => this.takeElements(chosen, plan, progress, areDrafted);
    return recordPieces(this.createContents(plan, selection, takeElements, isCanceled));
  }

  private createContents(
    plan: TilePlan,
    selection: BoxSelection,
    readElements: (chosen: BoxSelection) => TileContents["elements"],
    isCanceled: (() => boolean) | undefined,
  ): TileContents {
    const { model, treeId, tree, position, range, expansion, allowInstancing, coarseness, elementCount } = plan;
    const { is2d } = model;
    const createContents = (chosen: BoxSelection): TileContents => ({
      ...shared,
      crowd: is2d ? undefined : describeCrowd(range, elementCount, chosen, position.depth === 0),
      elements: readElements(chosen),
      leftOutSize: chosen.leftOutSize,
      hidesSome: chosen.hidesSome,
      emptySubRangeMask: chosen.emptySubRangeMask,
      chooseFewer: (count) => {
        const fewer = Math.floor(fittingShare * count);
        return is2d || fewer < minCrowd ? undefined : createContents(plan.select(fewer));
      },
    });
    const shared = {
      range,
      appearances: this.findAppearances(model.state.qualifier),
      findPart: (part: string) => this.readPart(part),
      edges: tree.type === BatchType.Primary ? tree.edges : false,
      hasLayers: tree.type === BatchType.Primary && tree.enforceDisplayPriority,
      sectionCut:
        tree.type === BatchType.Primary && tree.sectionCut !== undefined ? new SectionCut(tree.sectionCut) : undefined,
      disablePolyfaceDecimation:
        (treeFlagsAndFormatVersionFromId(treeId).flags & TreeFlags.DisablePolyfaceDecimation) !== 0,
      timeline: tree.animationId === undefined ? undefined : this.readTimeline(tree.animationId, model.modelId),
      expansion,
      hasWholeBodies: tree.type === BatchType.VolumeClassifier,
      allowInstancing,
      encoder: this.encoder,
      is2d,
      multiplier: position.multiplier,
      coarseness,
      isCanceled,
    };
    return createContents(selection);
  }

  /** Whether an element shows more than lines and points. */
  hasSurfaces(id: Id64String): boolean {
    const row = this.connection.readRow(`SELECT ${streamColumn} FROM fundo_Geometry s WHERE Id=?`, idToInteger(id));
    const stream = row?.[0];
    // Large ones are meshes.
    if (typeof stream !== "string" && !(stream instanceof Uint8Array)) return typeof stream === "bigint";
    const { bodies, parts } = this.parseStream(stream);
    return parts.length > 0 || bodies.some((body) => "triangles" in (tryToDraw(body, 1) ?? {}));
  }

  /** Where the tree of a model has tiles. Large meshes count by their pieces: most of their boxes is empty. */
  makeOutline(model: TileModel): Uint8Array<ArrayBuffer> {
    const { is2d } = model;
    const index = new BoxIndex(model.index);
    const pieces: number[] = [];
    const omitted = new Set<number>();
    const largeElements = is2d ? [] : findLargeElements(this.connection, index.findLargest(1000));
    for (const row of this.readRows(elements3d, `[${largeElements.map(({ id }) => idToInteger(id))}]`)) {
      const boxes = findPieces(this.toElement(row));
      if (!boxes) continue;
      omitted.add(row[1] * 2 ** 32 + row[0]);
      for (const { low, high } of boxes) pieces.push(low.x, low.y, low.z, high.x, high.y, high.z);
    }
    return outlineTree(index.getBoxes(omitted, pieces), index.getExposures(omitted), findTreeRange(model), is2d);
  }

  /** The graphics of one element, as `readElementRow` or a request brought it. */
  makeElementGraphics(
    { row, geometry, is2d, qualifier }: ElementGraphicsSource,
    request: ElementGraphicsRequestProps,
  ): Uint8Array<ArrayBuffer> | undefined {
    const stored = row && this.toElement(row);
    const content = geometry ? readGeometry(geometry, this.fonts) : stored?.content;
    if (!content) return undefined;
    const matrix = request.location ? toMatrix3x4(Transform.fromJSON(request.location)) : stored?.matrix;
    const element: TileElement = {
      id: stored?.id ?? toIdPair(request.elementId),
      category: stored?.category ?? toIdPair(request.categoryId ?? "0"),
      matrix: matrix ?? identityMatrix,
      range: stored && !geometry && !request.location ? stored.range : new Range3d(),
      content,
    };
    const tolerance = 10 ** request.toleranceLog10;
    const findPart = (part: string) => this.readPart(part);
    const range = element.range.isNull ? measureContent(element, tolerance, findPart) : element.range;
    if (range.isNull) return undefined;
    const smooth = request.smoothPolyfaceEdges === true;
    const edgeTypes = [false, { type: "non-indexed", smooth }, { type: "compact", smooth }] as const;
    return makeTile({
      // A little larger, so that nothing lies in its sides.
      range: growRange(range),
      elements: [{ ...element, range }],
      appearances: this.findAppearances(qualifier),
      findPart,
      edges: request.omitEdges ? false : edgeTypes[request.edgeType ?? 2],
      is2d,
      multiplier: 1,
      leftOutSize: 0,
      emptySubRangeMask: 0xff,
      tolerance,
      isUnquantized: !request.quantizePositions,
      isAbsolute: request.useAbsolutePositions,
    });
  }

  /**
   * All elements of a tile.
   * @param awaitLarge called before elements with large streams are read, which then come last
   */
  private *readAll(
    selection: BoxSelection,
    plan: TilePlan,
    recorded?: RecordedPieces,
    awaitLarge?: () => void,
  ): Generator<TileElement | RecordedElement> {
    const { ids } = selection;
    const missing: number[] = [];
    for (let i = 0; recorded && i < ids.length / 2; i++) {
      const element = recorded.find({ lower: ids[2 * i], upper: ids[2 * i + 1] });
      if (element) yield element;
      else missing.push(i);
    }
    const late: LateElement[] | undefined = awaitLarge && [];
    yield* this.readElements(recorded ? pickElements(selection, missing) : selection, plan, late);
    if (!late?.length) return;
    awaitLarge?.();
    for (const read of late) yield read();
  }

  /** Yields the elements that no other thread takes. */
  private *takeElements(
    selection: BoxSelection,
    plan: TilePlan,
    progress: Int32Array,
    areDrafted: () => boolean,
  ): Generator<TileElement> {
    const late: LateElement[] = [];
    const count = selection.ids.length / 2;
    const take = () => Atomics.add(progress, 0, elementsPerThread);
    for (let start = take(); start < count; start = take()) {
      yield* this.readElements(sliceSelection(selection, start, start + elementsPerThread), plan, late);
      if (areDrafted()) for (const read of late.splice(0)) yield read();
    }
  }

  /** @param late gets those with large streams, which come in their place unless it is given */
  private *readElements(
    { ids, scales, crowds }: BoxSelection,
    { minSize, model: { is2d, leastSizes } }: TilePlan,
    late?: LateElement[],
  ): Generator<TileElement> {
    // Smaller ones are enlarged to this size, in metres.
    const leastSize = Math.min(leastSizes.others, minSize);
    const read = (row: ElementRow, index: number) => {
      const element = this.toElement(row);
      const size = measureSide(element.range);
      if (size > 0 && size < leastSize)
        return { ...enlarge(element, (leastSize / measureFace(element.range)) * scales[index]), keepsLines: true };
      if (scales[index] !== 1) return enlarge(element, scales[index]);
      return crowds[index] > 1 && !is2d ? standForCrowd(element, crowds[index]) : element;
    };
    let next = 0;
    const table = is2d ? elements2d : elements3d;
    for (let start = 0; start < ids.length; start += 2 * elementsPerRead) {
      for (const row of this.readRows(table, toJsonIds(ids.subarray(start, start + 2 * elementsPerRead)))) {
        // Some may be gone.
        while (ids[2 * next] !== row[0] || ids[2 * next + 1] !== row[1]) next++;
        const index = next;
        if (late && typeof row[16] === "number") late.push(() => read(row, index));
        else yield read(row, index);
      }
    }
  }

  private readRows({ columns, source }: ElementTable, ids: string): readonly ElementRow[] {
    this.rows = [];
    this.prepare(`SELECT count(collect_element(${columns})) ${source}`).get(ids);
    return this.rows;
  }

  private toElement(row: ElementRow): TileElement {
    const [id, idUpper, category, categoryUpper, x, y, z, yaw, pitch, roll] = row;
    const range = new Range3d(row[10], row[11], row[12], row[13], row[14], row[15]);
    return {
      id: { lower: id, upper: idUpper },
      category: { lower: category, upper: categoryUpper },
      range,
      matrix: createPlacementMatrix(x, y, z, yaw, pitch, roll),
      content: this.readContent(row[16], { lower: id, upper: idUpper }),
    };
  }

  private readContent(stream: StoredStream, owner: IdPair): StreamContent {
    if (typeof stream === "string" || (typeof stream === "object" && stream.length <= largeStreamSize))
      return this.streams.get(stream, () => warnOfUnreadable(this.parseStream(stream), owner));
    const readOther = (bytes: Uint8Array) => this.parseStream(bytes);
    const id = (BigInt(owner.upper) << 32n) + BigInt(owner.lower);
    if (typeof stream === "number") return warnOfUnreadable(this.largeStreams.read(id, readOther), owner);
    return warnOfUnreadable(this.largeStreams.readGiven(id, stream, readOther), owner);
  }

  /** What is damaged shows nothing, and doesn't keep the rest of a tile from being seen. */
  private parseStream(stream: Uint8Array | string): StreamContent {
    try {
      if (typeof stream === "string") return readGeometry(parseStream(stream), this.fonts);
      checkMemoryFor(stream);
      const { geom, elementGeometryBuilderParams } = unpackGeometry(stream);
      if (geom) return readGeometry(geom, this.fonts);
      return readEntries(elementGeometryBuilderParams?.entryArray ?? [], this.fonts);
    } catch (error) {
      return { bodies: [], parts: [], unreadable: [String(error)] };
    }
  }

  private readPart(id: string): StreamContent {
    const known = this.parts.get(id);
    if (known) return known;
    const row = this.connection.readRow(`SELECT ${streamColumn} FROM fundo_Geometry s WHERE Id=?`, idToInteger(id));
    const stream = row?.[0];
    const part = row
      ? this.readContent(typeof stream === "bigint" ? Number(stream) : (stream as Uint8Array | string), toIdPair(id))
      : warnOfUnreadable({ bodies: [], parts: [], unreadable: ["geometry part that is missing"] }, toIdPair(id));
    if (this.parts.size > maxParts) this.parts.clear();
    this.parts.set(id, part);
    return part;
  }

  private findAppearances(qualifier: string): Appearances {
    if (this.appearances?.qualifier === qualifier) return this.appearances.value;
    // Fonts may have changed as well, and with them the letters of streams that were read.
    this.fonts.clear();
    this.streams = new StreamCache();
    this.parts.clear();
    this.largeStreams.clear();
    this.appearances = { qualifier, value: readAppearances(this.connection) };
    return this.appearances.value;
  }

  /** How the script of a render timeline or a display style animates a model. */
  private readTimeline(id: Id64String, modelId: Id64String): ModelTimeline | undefined {
    const row = this.connection.readRow(
      `SELECT coalesce(d.Script, iif(json_valid(e.JsonProperties), e.JsonProperties, NULL) -> '$.styles.scheduleScript') FROM fundo_Element e
        LEFT JOIN fundo_DefinitionElement d ON d.Id=e.Id WHERE e.Id=?`,
      idToInteger(id),
    );
    const text = String(row?.[0] ?? "");
    if (this.timelines?.text !== text) {
      const props = parseOptionalJson(text);
      this.timelines = { text, script: Array.isArray(props) ? RenderScheduleScript.fromJSON(props) : undefined };
    }
    return this.timelines.script?.find(modelId);
  }

  private prepare(sql: string): StatementSync {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.connection.prepare(sql);
      statement.setReadBigInts(false);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}

function sliceSelection(selection: BoxSelection, start: number, end: number): BoxSelection {
  const { ids, scales, crowds } = selection;
  return {
    ...selection,
    ids: ids.subarray(2 * start, 2 * end),
    scales: scales.subarray(start, end),
    crowds: crowds.subarray(start, end),
  };
}

function pickElements(selection: BoxSelection, indices: readonly number[]): BoxSelection {
  const { ids, scales, crowds } = selection;
  return {
    ...selection,
    ids: Uint32Array.from(indices.flatMap((index) => [ids[2 * index], ids[2 * index + 1]])),
    scales: Float32Array.from(indices, (index) => scales[index]),
    crowds: Float32Array.from(indices, (index) => crowds[index]),
  };
}

/** `undefined` for a tile that has room for all of its elements. */
function describeCrowd(
  range: Range3d,
  elementCount: number,
  chosen: BoxSelection,
  isFirstTile: boolean,
): Crowd | undefined {
  const clarity = measureClarity(elementCount, chosen.shownShare);
  if (clarity === 1) return undefined;
  // In the first tile, each element represents so many others that it is much too large: that is seen sooner.
  return { spacing: measureSpacing(range, chosen.ownCount), clarity: isFirstTile ? 0 : clarity };
}

/** The boxes of what an element shows; `undefined` when not all of it is in pieces. */
function findPieces({ content, matrix }: TileElement): Range3d[] | undefined {
  const boxes: Range3d[] = [];
  for (const body of content.bodies) {
    if (!body.pieceBoxes) return undefined;
    const toTree = toTransform(multiplyMatrices(matrix, body.matrix));
    for (const [lowX, highX, lowY, highY, lowZ, highZ] of body.pieceBoxes) {
      boxes.push(toTree.multiplyRange(new Range3d(lowX, lowY, lowZ, highX, highY, highZ)));
    }
  }
  return content.parts.length === 0 ? boxes : undefined;
}

/** Contents of which the log says that some of it isn't shown. */
const namedContents = new WeakSet<StreamContent>();

function warnOfUnreadable(content: StreamContent, owner: IdPair): StreamContent {
  if (content.unreadable.length > 0 && !namedContents.has(content)) {
    namedContents.add(content);
    const id = Id64.fromUint32PairObject(owner);
    Logger.logWarning("VarnixNative.Tiles", `Some geometry of ${id} isn't shown`, { kinds: content.unreadable });
  }
  return content;
}

type Halves = readonly [lower: number, upper: number];
type Triple = readonly [number, number, number];
/** A geometry stream: its text if it is JSON, else its bytes, or how many it has if those are many. */
type StoredStream = string | Uint8Array | number;

/** The columns of one element: id, category, origin, angles, range and geometry stream. */
export type ElementRow = readonly [...Halves, ...Halves, ...Triple, ...Triple, ...Triple, ...Triple, StoredStream];

/** What the graphics of one element are made of. */
export interface ElementGraphicsSource {
  /** Absent for an element that the model doesn't have. */
  readonly row?: ElementRow;
  /** Replaces the element's own geometry. */
  readonly geometry?: GeometryStreamProps;
  readonly is2d: boolean;
  readonly qualifier: string;
}

/** Reads an element as a connection sees it, with changes that aren't saved; `undefined` without geometry. */
export function readElementRow(
  connection: SqliteConnection,
  elementId: Id64String,
  is2d: boolean,
): ElementRow | undefined {
  // Whole, as threads don't see what isn't saved.
  const { columns, source } = is2d ? elements2d : elements3d;
  const statement = connection.prepare(`SELECT ${columns.replace(streamColumn, "s.Stream")} ${source}`);
  statement.setReadBigInts(false);
  return statement.get(`[${idToInteger(elementId)}]`) as unknown as ElementRow | undefined;
}

/** Gives a `StoredStream`. */
const streamColumn = `CASE WHEN length(s.Stream)>${largeStreamSize} THEN length(s.Stream) ELSE ${selectJsonText("s.Stream")} END`;
const idColumns = `g.Id & 4294967295, (g.Id >> 32) & 4294967295, g.CategoryId & 4294967295, (g.CategoryId >> 32) & 4294967295`;

/** Where `ElementRow`s come from. Its parameter is a JSON list of ids. */
interface ElementTable {
  readonly columns: string;
  readonly source: string;
}

const elements3d: ElementTable = {
  columns: `${idColumns}, Origin_X, Origin_Y, Origin_Z, Yaw, Pitch, Roll, Low_X, Low_Y, Low_Z, High_X, High_Y, High_Z,
    ${streamColumn}`,
  source: `FROM json_each(?) j CROSS JOIN fundo_GeometricElement3d g ON g.Id=j.value JOIN fundo_Geometry s ON s.Id=g.Id`,
};
const elements2d: ElementTable = {
  columns: `${idColumns}, Origin_X, Origin_Y, 0.0, Rotation, 0.0, 0.0, Low_X, Low_Y, 0.0, High_X, High_Y, 0.0, s.Stream`,
  source: `FROM json_each(?) j CROSS JOIN fundo_GeometricElement2d g ON g.Id=j.value JOIN fundo_Geometry s ON s.Id=g.Id`,
};

function toJsonIds(ids: Uint32Array): string {
  const texts: string[] = [];
  for (let i = 0; i < ids.length; i += 2) texts.push(toDecimalId(ids[i], ids[i + 1]));
  return `[${texts.join()}]`;
}
