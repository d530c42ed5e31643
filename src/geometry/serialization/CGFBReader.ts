/*
 * Turns a buffer back into geometry objects. A buffer holds a variant, a tag for the kind and a
 * table with its data; the tag picks the method, readMember fetches the table, and the field
 * numbers of CGFBAccessors locate the values in it. A list at the top is taken apart member by
 * member, and curve collections lead back into the same methods for their children, to a depth
 * limited by a counter in the reader. Data that can't be used gives undefined and is left out of
 * what holds it, while a tag without its table throws.
 */
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { AkimaCurve3d, AkimaCurve3dOptions } from "#geometry/bspline/AkimaCurve3d.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import type { BSplineSurface3d } from "#geometry/bspline/BSplineSurface3d.ts";
import type { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { InterpolationCurve3d } from "#geometry/bspline/InterpolationCurve3d.ts";
import { InterpolationCurve3dOptions } from "#geometry/bspline/InterpolationCurve3dOptions.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { AuxChannel, AuxChannelData } from "#geometry/mesh/AuxChannel.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { PolyfaceData } from "#geometry/mesh/PolyfaceData.ts";
import { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import { createSurface } from "./bsplineReaders.ts";
import { CGFBAccessors } from "./CGFBAccessors.ts";
import { FlatTable } from "./FlatTable.ts";
import { readSolid } from "./flatSolids.ts";
import { createMeshFromStoredIndices, isDataType } from "./meshReaders.ts";
import { SerializationHelpers } from "./SerializationHelpers.ts";
import { unpackSpiral } from "./spiralData.ts";

const { VariantGeometryUnion: tags, VariantGeometry: variantFields } = CGFBAccessors;

/** What holds other geometry holds it no deeper than this. */
const deepestNesting = 50;

/** The facets of a mesh as they are stored. */
export interface StoredFacets {
  /** x, y and z of each. */
  readonly points: Float64Array;
  /** One more than the index of each point, negative where the edge to the next is hidden; 0 ends a facet. */
  readonly pointIndex: Int32Array;
  readonly hasNormals: boolean;
}

/** Reads geometry from bytes. */
export class CGFBReader {
  /**
   * How many curve vectors are being read at this moment, one inside the other. It goes up before
   * the children of a collection are read and down after them, so siblings don't add up.
   */
  private nesting = 0;

  /**
   * The geometry of a buffer, an array for a list, or `undefined` when it holds none that is known.
   * @param signature bytes that have to stand before the buffer; without them there is no geometry
   * @throws an error that says where the bytes are damaged
   */
  static bytesToGeometry(bytes: Uint8Array, signature?: Uint8Array): GeometryQuery | GeometryQuery[] | undefined {
    const start = signature?.length ?? 0;
    // A buffer shorter than the signature, or one that differs from it in a single byte, gives
    // undefined rather than an error. Without a signature neither test applies and reading starts
    // at byte 0.
    if (bytes.length < start || signature?.some((byte, i) => bytes[i] !== byte)) return undefined;
    // subarray is a view of the same memory, so positions in the table count from the first byte
    // after the signature. A new reader for each call starts with a nesting of 0.
    return new CGFBReader().readGeometryQueryFromVariant(FlatTable.getRoot(bytes.subarray(start)));
  }

  /** Like `bytesToGeometry`, for a mesh of which only the facets are wanted; `undefined` for all else. */
  static bytesToFacets(bytes: Uint8Array, signature: Uint8Array): StoredFacets | undefined {
    // No length test is needed here: past the end of the buffer bytes[i] is undefined, which
    // differs from each signature byte.
    if (signature.some((byte, i) => bytes[i] !== byte)) return undefined;
    const variant = FlatTable.getRoot(bytes.subarray(signature.length));
    if (variant.getUint8(variantFields.geometryType) !== tags.tagPolyface) return undefined;
    const table = readMember(variant);
    const fields = CGFBAccessors.Polyface;
    const points = table.getFloat64Array(fields.points);
    const pointIndex = table.getInt32Array(fields.pointIndex);
    // A mesh with auxiliary data is refused, since the result has no place for it and would lose
    // it unnoticed.
    if (!points || !pointIndex || table.has(fields.auxData)) return undefined;
    // The indices go out as stored, still signed and one-based.
    return { points, pointIndex, hasNormals: table.has(fields.normals) };
  }

  /**
   * Lists are opened at this level alone: members go to readSingle, which doesn't come back here.
   * Members that give undefined are left out, so the result can be shorter than the stored list,
   * down to an empty array.
   */
  readGeometryQueryFromVariant(variant: FlatTable): GeometryQuery | GeometryQuery[] | undefined {
    const tag = variant.getUint8(variantFields.geometryType);
    if (tag !== tags.tagVectorOfVariantGeometry) return this.readSingle(variant);
    const members: GeometryQuery[] = [];
    for (const entry of readMember(variant).getTables(CGFBAccessors.VectorOfVariantGeometry.members)) {
      const member = this.readSingle(entry);
      if (member) members.push(member);
    }
    return members;
  }

  /**
   * Tries the readers in turn. Those of this class compare the tag first and answer undefined for
   * a foreign one, so their order doesn't change the result. Solids come last and get two
   * callbacks, one to fetch the table and one to read contours as curve collections.
   */
  private readSingle(variant: FlatTable): GeometryQuery | undefined {
    return (
      this.readCurvePrimitiveFromVariant(variant) ??
      this.readCurveCollectionFromVariantGeometry(variant) ??
      this.readPointStringFromVariant(variant) ??
      this.readPolyfaceFromVariant(variant) ??
      this.readBSplineSurfaceFromVariant(variant) ??
      readSolid(variant, readMember, (contour) => this.readCurveCollectionFromVariantGeometry(contour))
    );
  }

  // Curves

  readCurvePrimitiveFromVariant(variant: FlatTable): CurvePrimitive | undefined {
    switch (variant.getUint8(variantFields.geometryType)) {
      case tags.tagLineSegment:
        // A segment is stored like a line string of two points, so it is read as one and its first
        // segment is the answer.
        return this.readLineString(readMember(variant)).getIndexedSegment(0);
      case tags.tagLineString:
        return this.readLineString(readMember(variant));
      case tags.tagEllipticArc:
        return this.readArc(readMember(variant));
      case tags.tagBsplineCurve:
        return this.readBSplineCurve(readMember(variant));
      case tags.tagInterpolationCurve:
        return this.readInterpolationCurve3d(readMember(variant));
      case tags.tagAkimaCurve:
        return this.readAkimaCurve3d(readMember(variant));
      case tags.tagTransitionSpiral: {
        const table = readMember(variant);
        const { spiralType, numbers } = CGFBAccessors.TransitionSpiral;
        return unpackSpiral(table.getString(spiralType) ?? "", table.getFloat64Array(numbers) ?? []);
      }
      case tags.tagCurveChainWithDistanceIndex: {
        const path = this.readCurveCollectionFromCurveVectorTable(readMember(variant));
        // The chain is stored as its bare curve vector, without a variant around it. It needs a
        // Path with at least one child: another collection type, or a path whose children were all
        // left out, gives undefined.
        return path instanceof Path && path.children.length > 0
          ? CurveChainWithDistanceIndex.createCapture(path)
          : undefined;
      }
      default:
        return undefined;
    }
  }

  private readLineString(table: FlatTable): LineString3d {
    const points = table.getFloat64Array(CGFBAccessors.LineString.points) ?? new Float64Array(0);
    // Three doubles make a point, and the count is rounded down: 7 doubles give 2 points.
    return LineString3d.createCapture(new GrowableXYZArray(Math.floor(points.length / 3), undefined, points));
  }

  /**
   * An arc is one run of 11 doubles: the centre at 0, the 0 degree vector at 3, the 90 degree
   * vector at 6, then start and end angle in radians at 9 and 10. A different count gives
   * undefined.
   */
  private readArc(table: FlatTable): Arc3d | undefined {
    const numbers = table.getNumbers(CGFBAccessors.EllipticArc.numbers);
    if (numbers?.length !== 11) return undefined;
    const vectorAt = (i: number) => Vector3d.create(numbers[i], numbers[i + 1], numbers[i + 2]);
    const sweep = AngleSweep.createStartEndRadians(numbers[9], numbers[10]);
    return Arc3d.create(vectorAt(0), vectorAt(3), vectorAt(6), sweep);
  }

  readBSplineCurve(table: FlatTable): BSplineCurve3d | BSplineCurve3dH | undefined {
    const fields = CGFBAccessors.BsplineCurve;
    const order = table.getInt32(fields.order);
    const poles = table.getFloat64Array(fields.poles);
    const knots = table.getFloat64Array(fields.knots);
    const weights = table.getFloat64Array(fields.weights);
    if (!poles || !knots) return undefined;
    const numPoles = Math.floor(poles.length / 3);
    // Numbers that don't fill a whole pole are cut off: 10 doubles give 3 poles and the first 9
    // numbers.
    const packed = poles.subarray(0, 3 * numPoles);
    const data = SerializationHelpers.createBSplineCurveData(packed, 3, knots, numPoles, order);
    if (table.getBoolean(fields.closed)) data.params.closed = true;
    if (weights) data.weights = weights;
    if (!SerializationHelpers.Import.prepareBSplineCurveData(data, { jsonPoles: false })) return undefined;
    // Poles, weights and knots are taken from data again, not from the table, because the import
    // step works on that object and may have changed them.
    const xyz = data.poles as Float64Array;
    const curve = weights
      ? BSplineCurve3dH.create({ xyz, weights: data.weights as Float64Array }, data.params.knots, order)
      : BSplineCurve3d.create(xyz, data.params.knots, order);
    if (data.params.wrapMode) curve?.setWrappable(data.params.wrapMode);
    return curve;
  }

  readInterpolationCurve3d(table: FlatTable): InterpolationCurve3d | undefined {
    const fields = CGFBAccessors.InterpolationCurve;
    const fitPoints = table.getFloat64Array(fields.fitPoints);
    if (!fitPoints) return undefined;
    const knots = table.getFloat64Array(fields.knots);
    const options = new InterpolationCurve3dOptions(
      Point3dArray.clonePoint3dArray(fitPoints),
      knots && Array.from(knots),
    );
    // A tangent is a struct of three doubles inside the table itself, not a vector elsewhere in
    // the buffer. Without the struct the tangent stays undefined.
    const readTangent = (field: number) => {
      const vector = table.getStruct(field, 3);
      return vector && Vector3d.createFrom(vector);
    };
    // The arguments go by position, and several neighbours are plain integers, so a swap would
    // compile without a complaint.
    options.captureOptionalProps(
      table.getInt32(fields.order),
      table.getBoolean(fields.closed),
      table.getInt32(fields.isChordLenKnots),
      table.getInt32(fields.isColinearTangents),
      table.getInt32(fields.isChordLenTangents),
      table.getInt32(fields.isNaturalTangents),
      readTangent(fields.startTangent),
      readTangent(fields.endTangent),
    );
    return InterpolationCurve3d.createCapture(options);
  }

  readAkimaCurve3d(table: FlatTable): AkimaCurve3d | undefined {
    const points = table.getFloat64Array(CGFBAccessors.AkimaCurve.points);
    return points && AkimaCurve3d.createCapture(new AkimaCurve3dOptions(Point3dArray.clonePoint3dArray(points)));
  }

  // Collections

  readCurveCollectionFromVariantGeometry(variant: FlatTable): CurveCollection | undefined {
    if (variant.getUint8(variantFields.geometryType) !== tags.tagCurveVector) return undefined;
    return this.readCurveCollectionFromCurveVectorTable(readMember(variant));
  }

  /**
   * Takes the bare table because a chain with distance index stores its path without a variant.
   * Both ways in share the nesting count.
   */
  readCurveCollectionFromCurveVectorTable(table: FlatTable): CurveCollection {
    const collection = createTypedCurveCollection(table.getInt32(CGFBAccessors.CurveVector.type));
    // The outermost collection sees 0 here and the fiftieth sees 49. A fifty-first sees 50 and
    // comes back empty, with its type but without its children, which bounds the recursion
    // whatever the bytes say.
    if (this.nesting >= deepestNesting) return collection;
    this.nesting++;
    for (const curve of table.getTables(CGFBAccessors.CurveVector.curves)) {
      // A chain with distance index counts as a curve primitive and comes back into this method
      // that way. Point strings, meshes, surfaces and solids get undefined from both readers and
      // are left out.
      const child = this.readCurvePrimitiveFromVariant(curve) ?? this.readCurveCollectionFromVariantGeometry(curve);
      if (child) collection.tryAddChild(child as Parameters<CurveCollection["tryAddChild"]>[0]);
    }
    this.nesting--;
    return collection;
  }

  readPointStringFromVariant(variant: FlatTable): PointString3d | undefined {
    if (variant.getUint8(variantFields.geometryType) !== tags.tagPointString) return undefined;
    const points = readMember(variant).getFloat64Array(CGFBAccessors.PointString.points);
    return PointString3d.create(Point3dArray.clonePoint3dArray(points ?? new Float64Array(0)));
  }

  // Surfaces and meshes

  private readBSplineSurfaceFromVariant(variant: FlatTable): BSplineSurface3d | BSplineSurface3dH | undefined {
    if (variant.getUint8(variantFields.geometryType) !== tags.tagBsplineSurface) return undefined;
    const table = readMember(variant);
    const fields = CGFBAccessors.BsplineSurface;
    const xyz = table.getFloat64Array(fields.poles);
    const knotsU = table.getFloat64Array(fields.knotsU);
    const knotsV = table.getFloat64Array(fields.knotsV);
    const weights = table.getFloat64Array(fields.weights);
    // Each weight belongs to one pole, so 4 weights need exactly 12 coordinates. The check also
    // keeps joinWeights from running with arrays that don't match.
    if (!xyz || !knotsU || !knotsV || (weights && xyz.length !== 3 * weights.length)) return undefined;
    const data = SerializationHelpers.createBSplineSurfaceData(
      weights ? joinWeights(xyz, weights) : xyz,
      weights ? 4 : 3,
      knotsU,
      table.getInt32(fields.numPolesU),
      table.getInt32(fields.orderU),
      knotsV,
      table.getInt32(fields.numPolesV),
      table.getInt32(fields.orderV),
    );
    if (table.getBoolean(fields.closedU)) data.uParams.closed = true;
    if (table.getBoolean(fields.closedV)) data.vParams.closed = true;
    return SerializationHelpers.Import.prepareBSplineSurfaceData(data) ? createSurface(data) : undefined;
  }

  /**
   * Gathers the stored arrays into a PolyfaceData and leaves the indices in their stored form for
   * createMeshFromStoredIndices, which gets both. Points and point indices are required; the other
   * arrays may be missing.
   */
  private readPolyfaceFromVariant(variant: FlatTable): IndexedPolyface | undefined {
    if (variant.getUint8(variantFields.geometryType) !== tags.tagPolyface) return undefined;
    const table = readMember(variant);
    const fields = CGFBAccessors.Polyface;
    const points = table.getFloat64Array(fields.points);
    const pointIndex = table.getInt32Array(fields.pointIndex);
    if (!points || !pointIndex) return undefined;
    const normals = table.getFloat64Array(fields.normals);
    const params = table.getFloat64Array(fields.params);
    const colors = table.getInt32Array(fields.colors);
    const data = new PolyfaceData(!!normals, !!params, !!colors, table.getBoolean(fields.twoSided));
    data.point.pushFrom(points);
    if (normals) data.normal?.pushFrom(normals);
    // Params are pairs of doubles, and a last number without a partner is dropped: of 5 numbers 2
    // pairs are kept.
    if (params) for (let i = 0; i + 1 < params.length; i += 2) data.param?.pushXY(params[i], params[i + 1]);
    // Colours use all 32 bits.
    if (colors) data.color = Array.from(colors, (color) => color >>> 0);
    data.expectedClosure = table.getInt32(fields.expectedClosure);
    const auxData = table.getTable(fields.auxData);
    if (auxData) data.auxData = this.readPolyfaceAuxData(auxData);
    data.taggedNumericData = this.readTaggedNumericData(table.getTable(fields.taggedNumericData));
    return createMeshFromStoredIndices({
      data,
      pointIndex,
      normalIndex: table.getInt32Array(fields.normalIndex),
      paramIndex: table.getInt32Array(fields.paramIndex),
      colorIndex: table.getInt32Array(fields.colorIndex),
      faceEnds: table.getInt32Array(fields.faceEnds),
      edgeMateIndex: table.getInt32Array(fields.edgeMateIndex),
    });
  }

  private readPolyfaceAuxData(table: FlatTable): PolyfaceAuxData {
    const fields = CGFBAccessors.PolyfaceAuxData;
    const channels: AuxChannel[] = [];
    for (const entry of table.getTables(fields.channels)) {
      const channel = this.readPolyfaceAuxChannel(entry);
      if (channel) channels.push(channel);
    }
    const auxData = new PolyfaceAuxData(channels, []);
    const indices = table.getInt32Array(fields.indices) ?? [];
    // The list of the new object starts empty and is filled here: the helper turns signed
    // one-based indices into zero-based ones and passes them to the callback, so a stored 5
    // arrives as 4.
    SerializationHelpers.announceZeroBasedIndicesFromSignedOneBasedIndices(indices, 0, (index) =>
      auxData.indices.push(index),
    );
    return auxData;
  }

  /** Entries without values are left out. */
  readPolyfaceAuxChannel(table: FlatTable | undefined): AuxChannel | undefined {
    const fields = CGFBAccessors.PolyfaceAuxChannel;
    const dataType = table?.getInt32(fields.dataType);
    if (!table || !isDataType(dataType)) return undefined;
    const entries: AuxChannelData[] = [];
    for (const entry of table.getTables(fields.data)) {
      const data = this.readPolyfaceAuxChannelData(entry);
      if (data) entries.push(data);
    }
    // An empty name counts as no name, which matches the writer: it stores no string for it.
    const name = table.getString(fields.name) || undefined;
    return new AuxChannel(entries, dataType, name, table.getString(fields.inputName) || undefined);
  }

  readPolyfaceAuxChannelData(table: FlatTable | undefined): AuxChannelData | undefined {
    const fields = CGFBAccessors.PolyfaceAuxChannelData;
    const values = table?.getFloat64Array(fields.values);
    return table && values && new AuxChannelData(table.getFloat64(fields.input), values);
  }

  readTaggedNumericData(table: FlatTable | undefined): TaggedNumericData | undefined {
    if (!table) return undefined;
    const fields = CGFBAccessors.TaggedNumericData;
    const intData = table.getInt32Array(fields.intData);
    const doubleData = table.getFloat64Array(fields.doubleData);
    // The number arrays are copied into plain arrays and stay undefined when the table has none.
    return new TaggedNumericData(
      table.getInt32(fields.tagA),
      table.getInt32(fields.tagB),
      intData && Array.from(intData),
      doubleData && Array.from(doubleData),
    );
  }
}

/** The table of a variant, which has to be there. */
function readMember(variant: FlatTable): FlatTable {
  // Callers in this class compare the tag first, so a missing table means that the bytes
  // contradict themselves. The error isn't caught in this class and ends the whole read, unlike an
  // unknown kind, which is just left out.
  const member = variant.getTable(variantFields.geometry);
  if (!member) throw new Error("Damaged geometry: a kind is given, but no data of it");
  return member;
}

/** An empty collection by its code in the bytes; a bag of curves for any code that isn't known. */
export function createTypedCurveCollection(collectionType: number): CurveCollection {
  // Codes 2 and 3 both give a Loop and differ in isInner, which is false for 2 and true for 3. The
  // writer stores the collection's qvfBoundaryType in this field.
  switch (collectionType) {
    case 1:
      return new Path();
    case 2:
    case 3: {
      const loop = new Loop();
      loop.isInner = collectionType === 3;
      return loop;
    }
    case 4:
      return new ParityRegion();
    case 5:
      return new UnionRegion();
    default:
      return new BagOfCurves();
  }
}

/**
 * Interleaves poles and weights into blocks of four without multiplying them. With two poles, the
 * second takes numbers 3 to 5 of xyz to places 4 to 6, and its weight goes to place 7. xyz has to
 * hold three numbers for each weight, which the caller checks.
 */
function joinWeights(xyz: Float64Array, weights: Float64Array): Float64Array {
  const packed = new Float64Array(4 * weights.length);
  for (let i = 0; i < weights.length; i++) {
    packed.set(xyz.subarray(3 * i, 3 * i + 3), 4 * i);
    packed[4 * i + 3] = weights[i];
  }
  return packed;
}
