/*
 * Takes a mesh apart into plain arrays and objects for JSON, in the form that the mesh readers
 * accept. writeIndexedMesh gathers the parts and leaves out those that are missing or have their
 * default value. Index lists all go through fillOneBasedIndexArray, which walks the facets of the
 * mesh, so each list must run parallel to the corners. Points, parameters, colours and channel
 * values are copied, so the result can be changed without touching the mesh.
 */
import type { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import type { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import type { AuxDataProps, IndexedMeshProps, TaggedNumericProps } from "./GeometryProps.ts";
import { edgeMateSeparator, noEdgeMate } from "./meshReaders.ts";
import { SerializationHelpers } from "./SerializationHelpers.ts";

/**
 * Takes `readonly` off the members, so that the optional ones can be assigned one after another.
 */
type Writable<Props> = { -readonly [Name in keyof Props]: Props[Name] };

/**
 * Appends the indices of all facets as they are stored: counted from 1.
 * @param visible makes an index negative where it is false
 * @param facetTerminator ends each facet
 */
export function fillOneBasedIndexArray(
  mesh: IndexedPolyface,
  sourceIndex: readonly number[],
  visible: readonly boolean[] | undefined,
  facetTerminator: number | undefined,
  destIndex: number[],
): void {
  // Whatever the destination held is lost. It must not be the same array as the source, which
  // would be emptied before it is read.
  destIndex.length = 0;
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const end = mesh.facetIndex1(facet);
    for (let i = mesh.facetIndex0(facet); i < end; i++) {
      // Counting from 1 is what lets the sign carry visibility, since 0 has no usable sign.
      // Corners 0, 1, 2 with the second edge hidden and a terminator of 0 become 1, -2, 3, 0.
      const index = sourceIndex[i] + 1;
      destIndex.push(visible && !visible[i] ? -index : index);
    }
    if (facetTerminator !== undefined) destIndex.push(facetTerminator);
  }
}

function storeIndices(mesh: IndexedPolyface, source: readonly number[], visible?: readonly boolean[]): number[] {
  const stored: number[] = [];
  fillOneBasedIndexArray(mesh, source, visible, 0, stored);
  return stored;
}

export function writeIndexedMesh(mesh: IndexedPolyface): IndexedMeshProps {
  const { data } = mesh;
  const json: Writable<IndexedMeshProps> = {
    point: unpackPoints(data.point),
    pointIndex: storeIndices(mesh, data.pointIndex, data.edgeVisible),
  };
  // Normals go out only together with their indices, as the reader would drop one without the
  // other. Parameters and colours follow the same rule.
  if (data.normal && data.normalIndex) {
    json.normal = unpackPoints(data.normal);
    json.normalIndex = storeIndices(mesh, data.normalIndex);
  }
  if (data.param && data.paramIndex) {
    json.param = unpackParams(data.param);
    json.paramIndex = storeIndices(mesh, data.paramIndex);
  }
  if (data.color && data.colorIndex) {
    json.color = data.color.slice();
    json.colorIndex = storeIndices(mesh, data.colorIndex);
  }
  const faceEnds = listFaceEnds(mesh);
  if (faceEnds.length > 0) json.faceEnd = faceEnds;
  const mates = storeEdgeMates(mesh);
  if (mates) json.edgeMateIndex = mates;
  // 0 is left out because the reader puts it back for a missing member; the same goes for
  // `twoSided` and false.
  if (data.expectedClosure !== 0) json.expectedClosure = data.expectedClosure;
  if (data.twoSided) json.twoSided = true;
  if (data.auxData) json.auxData = writeAuxData(data.auxData, mesh);
  if (data.taggedNumericData) json.tags = writeTaggedNumericData(data.taggedNumericData);
  return json;
}

/**
 * The loop goes by the length in use, counted in single numbers and not in points, hence the step
 * of 3.
 */
function unpackPoints({ float64Data: data, float64Length: length }: GrowableXYZArray): number[][] {
  const points: number[][] = [];
  for (let i = 0; i < length; i += 3) points.push([data[i], data[i + 1], data[i + 2]]);
  return points;
}

function unpackParams(params: GrowableXYArray): [number, number][] {
  const pairs: [number, number][] = [];
  for (let i = 0; i < params.length; i++) {
    pairs.push([params.getXAtUncheckedPointIndex(i), params.getYAtUncheckedPointIndex(i)]);
  }
  return pairs;
}

/** The number of facets up to the end of each face. */
export function listFaceEnds(mesh: IndexedPolyface): number[] {
  const ends: number[] = [];
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const face = mesh.tryGetFaceData(facet);
    // Stops at the first facet without face data, so a mesh without faces gives an empty list and
    // facets after a gap aren't listed.
    if (!face) break;
    // Faces are told apart by object identity. If facets 0 and 1 share one object and facet 2 has
    // another, the first end is 2.
    if (face !== mesh.tryGetFaceData(facet + 1)) ends.push(facet + 1);
  }
  return ends;
}

/** `undefined` for a mesh that doesn't know them. */
export function storeEdgeMates(mesh: IndexedPolyface): number[] | undefined {
  const { edgeMateIndex } = mesh.data;
  if (!edgeMateIndex || edgeMateIndex.length !== mesh.data.indexCount) return undefined;
  const starts = Array.from({ length: mesh.facetCount }, (_, facet) => mesh.facetIndex0(facet));
  // Adds the end of the last facet, so that each facet lies between two neighbouring starts. Two
  // triangles give 0, 3, 6.
  starts.push(edgeMateIndex.length);
  const stored: number[] = [];
  // The two markers must be the ones that readEdgeMates passes, or the stored list can't be read
  // back.
  const isGood = SerializationHelpers.announceUncompressedZeroBasedReflexiveIndices(
    edgeMateIndex,
    starts,
    edgeMateSeparator,
    noEdgeMate,
    (index) => stored.push(index),
  );
  return isGood ? stored : undefined;
}

/**
 * The indices are cut into facets by the mesh, so the auxiliary data has to belong to this mesh.
 * Missing or empty names are left out.
 */
export function writeAuxData(auxData: PolyfaceAuxData, mesh: IndexedPolyface): AuxDataProps {
  return {
    indices: storeIndices(mesh, auxData.indices),
    channels: auxData.channels.map(({ data, dataType, name, inputName }) => ({
      data: data.map(({ input, values }) => ({ input, values: values.slice() })),
      dataType,
      ...(name && { name }),
      ...(inputName && { inputName }),
    })),
  };
}

/**
 * Empty arrays are left out, just like missing ones.
 */
export function writeTaggedNumericData({ tagA, tagB, intData, doubleData }: TaggedNumericData): TaggedNumericProps {
  return {
    tagA,
    tagB,
    ...(intData && intData.length > 0 && { intData: intData.slice() }),
    ...(doubleData && doubleData.length > 0 && { doubleData: doubleData.slice() }),
  };
}
