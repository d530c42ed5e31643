/*
 * Builds meshes from stored arrays. parseIndexedMesh turns JSON into points, normals, parameters,
 * colours and extra data, and createMeshFromStoredIndices then adds the index arrays and makes the
 * mesh. That order matters, because each index is checked against the number of entries already in
 * the data. The smaller parsers for auxiliary channels and tags are exported and work without a
 * mesh.
 */
import { AuxChannel, AuxChannelData, AuxChannelDataType } from "#geometry/mesh/AuxChannel.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { PolyfaceData } from "#geometry/mesh/PolyfaceData.ts";
import { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import {
  isJsonObject,
  type JsonObject,
  parseBooleanProperty,
  parseNumberArrayProperty,
  parseNumberProperty,
  readPoint,
} from "./jsonProperties.ts";
import { SerializationHelpers } from "./SerializationHelpers.ts";

/** The entry that ends a facet in a list of edge mates, and the one for an edge without a mate. */
export const edgeMateSeparator = -1;
/**
 * Both markers are negative and differ from each other, so neither can be taken for an index that
 * counts from 0.
 */
export const noEdgeMate = -2;

/** The arrays of a stored mesh. Index arrays count from 1 and end each facet with 0; a negative one hides an edge. */
export interface StoredMesh {
  /**
   * Filled in place and then handed to the mesh, so the caller shouldn't use it for a second mesh.
   * Its pointIndex and edgeVisible must be empty at the start.
   */
  readonly data: PolyfaceData;
  readonly pointIndex: ArrayLike<number>;
  readonly normalIndex?: ArrayLike<number>;
  readonly paramIndex?: ArrayLike<number>;
  readonly colorIndex?: ArrayLike<number>;
  /** The number of facets up to the end of each face. */
  readonly faceEnds?: ArrayLike<number>;
  readonly edgeMateIndex?: ArrayLike<number>;
}

/**
 * Makes a mesh from stored index arrays. `data` already has the points and what else the indices lead to. Normals, parameters and
 * colours whose indices don't match the corners are left out: the mesh has its shape without them.
 * @returns `undefined` when the index of a point leads nowhere, or a facet has fewer than three corners
 */
export function createMeshFromStoredIndices(stored: StoredMesh): IndexedPolyface | undefined {
  const { data, pointIndex } = stored;
  const facetStarts = [0];
  // This is the array inside `data`, not a copy: pushing a corner here is what fills the mesh.
  const corners = data.pointIndex;
  const { pointCount } = data;
  // Runs one step past the end and acts as if a 0 stood there, which closes a last facet without
  // one. With four points, the entries 1, -2, 3, 0, 3, 2, 4 give the corners 0, 1, 2, 2, 1, 3 and
  // the facet starts 0, 3, 6, and only the second edge is hidden.
  for (let i = 0; i <= pointIndex.length; i++) {
    const entry = i < pointIndex.length ? pointIndex[i] : 0;
    if (entry === 0) {
      // When no corner has come since this start, the 0 adds no facet, so doubled zeros do no
      // harm.
      const start = facetStarts[facetStarts.length - 1];
      // The last 0 may be missing.
      if (corners.length === start) continue;
      if (corners.length < start + 3) return undefined;
      facetStarts.push(corners.length);
      continue;
    }
    const index = Math.abs(entry) - 1;
    // The comparison is negated so that NaN, which is what a missing entry turns into, is refused
    // too.
    if (!(index < pointCount) || !Number.isInteger(index)) return undefined;
    corners.push(index);
    data.edgeVisible.push(entry > 0);
  }
  // Has to wait until all corners are read, since every other index list must have exactly as many
  // entries as there are corners.
  const readOther = (indices: ArrayLike<number> | undefined, count: number) =>
    indices && readIndices(indices, corners.length, count);
  data.normalIndex = readOther(stored.normalIndex, data.normalCount);
  data.paramIndex = readOther(stored.paramIndex, data.paramCount);
  data.colorIndex = readOther(stored.colorIndex, data.colorCount);
  // Values and their indices are kept or dropped together, so values are never left without
  // indices.
  if (!data.normalIndex) data.normal = undefined;
  if (!data.paramIndex) data.param = undefined;
  if (!data.colorIndex) data.color = undefined;
  // Mates that can't be read become `undefined`, and the mesh is made without them.
  if (stored.edgeMateIndex) data.edgeMateIndex = readEdgeMates(stored.edgeMateIndex, corners.length);
  // Here the whole mesh is refused, unlike with normals or colours: auxiliary data must have an
  // index for each corner and a value for each index.
  if (data.auxData && !isAuxDataComplete(data.auxData, corners.length)) return undefined;
  const mesh = new IndexedPolyface(data, facetStarts);
  const { faceEnds } = stored;
  for (let i = 0; i < (faceEnds?.length ?? 0); i++) {
    const end = faceEnds?.[i] ?? 0;
    // Ends of 2 and 5 stand for one face with facets 0 and 1 and another with facets 2 to 4.
    // Entries of 0 or less are passed over.
    if (end > 0) mesh.setNewFaceData(end);
  }
  return mesh;
}

/**
 * Zeros are skipped and signs ignored, because the facets and the visible edges come from the
 * point indices alone. One bad index, or a count that differs from the corners, rejects the list.
 */
function readIndices(stored: ArrayLike<number>, cornerCount: number, entryCount: number): number[] | undefined {
  const indices: number[] = [];
  for (let i = 0; i < stored.length; i++) {
    if (stored[i] === 0) continue;
    const index = Math.abs(stored[i]) - 1;
    if (!(index < entryCount) || !Number.isInteger(index)) return undefined;
    indices.push(index);
  }
  return indices.length === cornerCount ? indices : undefined;
}

/**
 * The helper hands over the mates one at a time. The list counts only if the helper succeeds and
 * there is one entry for each corner.
 */
function readEdgeMates(stored: ArrayLike<number>, cornerCount: number): (number | undefined)[] | undefined {
  const mates: (number | undefined)[] = [];
  const isGood = SerializationHelpers.announceCompressedZeroBasedReflexiveIndices(
    stored,
    0,
    edgeMateSeparator,
    noEdgeMate,
    (index) => mates.push(index),
  );
  return isGood && mates.length === cornerCount ? mates : undefined;
}

function isAuxDataComplete({ channels, indices }: PolyfaceAuxData, cornerCount: number): boolean {
  // The highest index plus one, or 0 without indices. If the highest index is 3 and a value takes
  // 3 entries, each list of values needs at least 4 * 3 = 12 numbers.
  const used = indices.reduce((most, index) => Math.max(most, index + 1), 0);
  return (
    indices.length === cornerCount &&
    channels.every(({ data, entriesPerValue }) => data.every(({ values }) => values.length >= used * entriesPerValue))
  );
}

/**
 * Points and their indices are required. A single unreadable point, normal or parameter gives up
 * the whole mesh.
 */
export function parseIndexedMesh(json: unknown): IndexedPolyface | undefined {
  if (!isJsonObject(json) || !Array.isArray(json.point) || !Array.isArray(json.pointIndex)) return undefined;
  const { normal, param, color } = json;
  const twoSided = parseBooleanProperty(json, "twoSided", false);
  const data = new PolyfaceData(Array.isArray(normal), Array.isArray(param), Array.isArray(color), twoSided);
  for (const entry of json.point) {
    const point = readPoint(entry);
    if (!point) return undefined;
    data.point.push(point);
  }
  for (const entry of Array.isArray(normal) ? normal : []) {
    const vector = readPoint(entry);
    if (!vector) return undefined;
    data.normal?.push(vector);
  }
  for (const entry of Array.isArray(param) ? param : []) {
    const point = readPoint(entry);
    if (!point) return undefined;
    // Parameters are read as points, so a third coordinate is accepted and dropped.
    data.param?.pushXY(point.x, point.y);
  }
  if (Array.isArray(color)) data.color = color.filter(Number.isFinite);
  data.expectedClosure = parseNumberProperty(json, "expectedClosure", 0) ?? 0;
  data.auxData = parsePolyfaceAuxData(json.auxData);
  data.taggedNumericData = parseTaggedNumericProps(json.tags);
  // Must come after everything above is in `data`, since the counts and the auxiliary data are
  // checked in there. The entries of these arrays are unchecked until then. Edge mates need at
  // least one entry, so an empty list counts as absent.
  return createMeshFromStoredIndices({
    data,
    pointIndex: json.pointIndex,
    normalIndex: parseNumberArrayProperty(json, "normalIndex", 0),
    paramIndex: parseNumberArrayProperty(json, "paramIndex", 0),
    colorIndex: parseNumberArrayProperty(json, "colorIndex", 0),
    faceEnds: parseNumberArrayProperty(json, "faceEnd", 0),
    edgeMateIndex: parseNumberArrayProperty(json, "edgeMateIndex", 1),
  });
}

/** Channels and entries that lack something are left out. */
export function parsePolyfaceAuxData(json: unknown, numPerFace: number = 0): PolyfaceAuxData | undefined {
  if (!isJsonObject(json) || !Array.isArray(json.channels) || !Array.isArray(json.indices)) return undefined;
  const channels: AuxChannel[] = [];
  for (const channel of json.channels) {
    if (!isJsonObject(channel) || !Array.isArray(channel.data) || !isDataType(channel.dataType)) continue;
    const { name, inputName, dataType } = channel;
    channels.push(new AuxChannel(readChannelData(channel.data), dataType, readText(name), readText(inputName)));
  }
  // Starts without indices; the callback below adds them. Whether they fit the corners and the
  // values is tested only when a mesh is made.
  const auxData = new PolyfaceAuxData(channels, []);
  SerializationHelpers.announceZeroBasedIndicesFromSignedOneBasedIndices(json.indices, numPerFace, (index) =>
    auxData.indices.push(index),
  );
  return auxData;
}

function readChannelData(json: readonly unknown[]): AuxChannelData[] {
  const entries: AuxChannelData[] = [];
  for (const entry of json) {
    if (!isJsonObject(entry) || !Array.isArray(entry.values) || typeof entry.input !== "number") continue;
    entries.push(new AuxChannelData(entry.input, entry.values.slice()));
  }
  return entries;
}

export function isDataType(value: unknown): value is AuxChannelDataType {
  return (Object.values(AuxChannelDataType) as unknown[]).includes(value);
}

function readText(json: unknown): string | undefined {
  return typeof json === "string" ? json : undefined;
}

export function parseTaggedNumericProps(json: unknown): TaggedNumericData | undefined {
  if (!isJsonObject(json)) return undefined;
  const tagA = parseNumberProperty(json, "tagA");
  // tagA is the one required member. tagB falls back to 0, and either array may be missing.
  if (tagA === undefined) return undefined;
  const read = (name: string, source: JsonObject) => parseNumberArrayProperty(source, name, 0);
  return new TaggedNumericData(
    tagA,
    parseNumberProperty(json, "tagB", 0),
    read("intData", json),
    read("doubleData", json),
  );
}
