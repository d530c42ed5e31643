/*
 * Turns geometry objects into a buffer of tagged tables that CGFBReader takes apart again. An
 * object is sorted by its class, its numbers go into vectors, a table refers to those vectors, and
 * a variant adds the tag of the kind. Methods pass on offsets in the one builder they share: 0
 * stands for an absent field, undefined for an object that can't be written. The builder allows no
 * vector, string or table to be started while another is open, so parts are finished before the
 * table that refers to them. Between calls one builder is kept for small results.
 */
import { Builder } from "flatbuffers";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { AkimaCurve3d } from "#geometry/bspline/AkimaCurve3d.ts";
import { BezierCurveBase } from "#geometry/bspline/BezierCurveBase.ts";
import { BSpline2dNd } from "#geometry/bspline/BSpline2dNd.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import type { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { InterpolationCurve3d } from "#geometry/bspline/InterpolationCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { AuxChannel, AuxChannelData } from "#geometry/mesh/AuxChannel.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import type { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { TransitionSpiral3d } from "#geometry/spirals/TransitionSpiral3d.ts";
import type { BSplineCurveData } from "./bsplineData.ts";
import { createSurfaceData } from "./bsplineWriters.ts";
import { CGFBAccessors } from "./CGFBAccessors.ts";
import { storeSolid } from "./flatSolids.ts";
import { fillOneBasedIndexArray, listFaceEnds, storeEdgeMates } from "./meshWriters.ts";
import { SerializationHelpers } from "./SerializationHelpers.ts";
import { packSpiral } from "./spiralData.ts";

const { VariantGeometryUnion: tags } = CGFBAccessors;

/** Where something is in the buffer that is being built. 0 means nothing. */
type Offset = number;

/** The shared builder isn't kept after larger pieces, with their memory. */
const largestKept = 65_536;

/** For the next piece of geometry: most are small, and a new builder takes longer than writing them. */
let sharedBuilder: Builder | undefined;

/** Writes geometry as bytes. What a table contains is written before it, and so at a higher address. */
export class CGFBWriter {
  private readonly builder: Builder;

  constructor(builder: Builder = new Builder(1024)) {
    this.builder = builder;
  }

  /**
   * The bytes of one piece of geometry or of a list, after a signature if one is given. `undefined` when none of it can be
   * written.
   */
  static geometryToBytes(data: unknown, signature?: Uint8Array): Uint8Array | undefined {
    const builder = sharedBuilder ?? new Builder(1024);
    // The shared builder is taken out of its variable while it is in use. If writing throws or
    // gives nothing, the half-filled builder isn't put back and the next call starts with a new
    // one.
    sharedBuilder = undefined;
    const root = new CGFBWriter(builder).writeGeometryQueryArrayAsFBVariantGeometry(data);
    if (root === undefined) return undefined;
    builder.finish(root);
    // This is a view of the builder's own memory. The bytes are copied out before the builder is
    // cleared and shared again, or the next piece would overwrite a result already handed out.
    const finished = builder.asUint8Array();
    const signatureLength = signature?.length ?? 0;
    const bytes = new Uint8Array(signatureLength + finished.length);
    if (signature) bytes.set(signature);
    bytes.set(finished, signatureLength);
    // The size of the result stands for the memory the builder has grown to. Up to and including
    // 65,536 bytes it is cleared and kept; above that it is let go.
    if (finished.length <= largestKept) {
      builder.clear();
      sharedBuilder = builder;
    }
    return bytes;
  }

  /** Members of a list that can't be written are left out. */
  writeGeometryQueryArrayAsFBVariantGeometry(data: unknown): Offset | undefined {
    // A single object is written as a variant without a list around it, so the reader gives back
    // an object and not an array of one.
    if (!Array.isArray(data)) return this.writeGeometryQueryAsFBVariantGeometry(data);
    const members: Offset[] = [];
    for (const entry of data) {
      const member = this.writeGeometryQueryAsFBVariantGeometry(entry);
      if (member !== undefined) members.push(member);
    }
    // A list of which nothing could be written gives undefined, the same as an empty list.
    if (members.length === 0) return undefined;
    const vector = this.writeOffsets(members);
    const table = this.writeTable(1, (builder) =>
      builder.addFieldOffset(CGFBAccessors.VectorOfVariantGeometry.members, vector, 0),
    );
    return this.writeVariant(tags.tagVectorOfVariantGeometry, table);
  }

  /**
   * Sorts an object by its class. What matches none of them goes to the point string method, which
   * tests the class itself and gives undefined for everything else, so values of unknown type may
   * be passed in.
   */
  writeGeometryQueryAsFBVariantGeometry(geometry: unknown): Offset | undefined {
    if (geometry instanceof CurvePrimitive) return this.writeCurvePrimitiveAsFBVariantGeometry(geometry);
    if (geometry instanceof CurveCollection) return this.writeCurveCollectionAsFBVariantGeometry(geometry);
    if (geometry instanceof IndexedPolyface) return this.writePolyfaceAsFBVariantGeometry(geometry);
    if (geometry instanceof SolidPrimitive) return this.writeSolidPrimitiveAsFBVariantGeometry(geometry);
    if (geometry instanceof BSpline2dNd) return this.writeBSplineSurfaceAsFBVariantGeometry(geometry);
    return this.writePointString3dAsFBVariantGeometry(geometry);
  }

  // Tables and vectors

  private writeTable(fieldCount: number, addFields: (builder: Builder) => void): Offset {
    // The callback may add fields and inline structs but must not start a string, vector or table,
    // since the builder allows one open object at a time. A field that equals its default, the
    // last argument of the add calls, takes no place in the table; that is how an offset of 0
    // becomes a missing field.
    this.builder.startObject(fieldCount);
    addFields(this.builder);
    return this.builder.endObject();
  }

  private writeVariant(tag: number, table: Offset): Offset {
    const fields = CGFBAccessors.VariantGeometry;
    return this.writeTable(3, (builder) => {
      builder.addFieldInt8(fields.geometryType, tag, 0);
      builder.addFieldOffset(fields.geometry, table, 0);
    });
  }

  /** A variant whose table only has a vector of doubles. */
  private writeNumbersVariant(tag: number, numbers: ArrayLike<number>, count?: number): Offset {
    const vector = this.writeDoubles(numbers, count);
    // The vector goes into field 0, so this suits kinds whose table has its numbers there.
    return this.writeVariant(
      tag,
      this.writeTable(1, (builder) => builder.addFieldOffset(0, vector, 0)),
    );
  }

  private writeOffsets(offsets: readonly Offset[]): Offset {
    const builder = this.builder;
    // The builder fills its memory from the end to the front. Adding the last offset first leaves
    // them in list order for a reader that goes forward. An empty list still gives a vector, of
    // length 0.
    builder.startVector(4, offsets.length, 4);
    for (let i = offsets.length - 1; i >= 0; i--) builder.addOffset(offsets[i]);
    return builder.endVector();
  }

  /** 0 without numbers. @param count how many of them to write */
  writeDoubleArray(data: ArrayLike<number> | undefined, count?: number): Offset {
    // An offset of 0 makes the table leave the field out, so the reader sees no array instead of
    // an empty one.
    return data && data.length > 0 ? this.writeDoubles(data, count) : 0;
  }

  /** Like `writeDoubleArray`, but writes an empty vector for an empty list. */
  private writeDoubles(data: ArrayLike<number>, count: number = data.length): Offset {
    const builder = this.builder;
    // Arrays that grow can be longer than their used part, and count marks that part. With 30
    // places of which 12 are used, 12 doubles are written; a count above the length writes no more
    // than there is.
    const length = Math.min(count, data.length);
    builder.startVector(8, length, 8);
    for (let i = length - 1; i >= 0; i--) builder.writeFloat64(data[i]);
    return builder.endVector();
  }

  /** 0 without numbers. */
  writeIntArray(data: ArrayLike<number> | undefined): Offset {
    return data && data.length > 0 ? this.writeInts(data) : 0;
  }

  private writeInts(data: ArrayLike<number>): Offset {
    const builder = this.builder;
    builder.startVector(4, data.length, 4);
    for (let i = data.length - 1; i >= 0; i--) builder.writeInt32(data[i]);
    return builder.endVector();
  }

  /** 0 without points. */
  writePackedYZArray(data: readonly XYAndZ[] | undefined): Offset {
    return this.writeDoubleArray(data && extractNumberArray(data));
  }

  // Curves

  writeCurvePrimitiveAsFBVariantGeometry(curve: CurvePrimitive): Offset | undefined {
    if (curve instanceof LineSegment3d) {
      return this.writeNumbersVariant(tags.tagLineSegment, extractNumberArray([curve.point0Ref, curve.point1Ref]));
    }
    if (curve instanceof LineString3d) {
      const { float64Data, float64Length } = curve.packedPoints;
      return this.writeNumbersVariant(tags.tagLineString, float64Data, float64Length);
    }
    if (curve instanceof Arc3d) {
      const { startRadians, endRadians } = curve.sweep;
      const vectors = extractNumberArray([curve.centerRef, curve.vector0, curve.vector90]);
      // Nine coordinates and two angles make 11 numbers, the exact count that readArc asks for, in
      // the same order.
      return this.writeNumbersVariant(tags.tagEllipticArc, [...vectors, startRadians, endRadians]);
    }
    if (curve instanceof BSplineCurve3d) return this.writeBsplineCurve3dAsFBVariantGeometry(curve);
    if (curve instanceof BSplineCurve3dH) return this.writeBsplineCurve3dHAsFBVariantGeometry(curve);
    if (curve instanceof BezierCurveBase) return this.writeBezierCurve(curve);
    if (curve instanceof InterpolationCurve3d) return this.writeInterpolationCurve(curve);
    if (curve instanceof AkimaCurve3d) return this.writeAkimaCurve3dAsFBVariantGeometry(curve);
    if (curve instanceof TransitionSpiral3d) return this.writeTransitionSpiral(curve);
    if (curve instanceof CurveChainWithDistanceIndex) {
      // The path goes in as a bare curve vector table, without the variant that a collection gets
      // elsewhere. No distances are stored; the reader builds the chain anew from the path.
      return this.writeVariant(
        tags.tagCurveChainWithDistanceIndex,
        this.writeCurveCollectionAsFBCurveVector(curve.path),
      );
    }
    return undefined;
  }

  writeBsplineCurve3dAsFBVariantGeometry(curve: BSplineCurve3d): Offset | undefined {
    return this.writeBSplineCurveData(createCurveData(curve, curve.polesRef));
  }

  writeBsplineCurve3dHAsFBVariantGeometry(curve: BSplineCurve3dH): Offset | undefined {
    const data = createCurveData(curve, curve.copyXYZFloat64Array(false));
    data.weights = curve.copyWeightsFloat64Array();
    return this.writeBSplineCurveData(data);
  }

  private writeBSplineCurveData(data: BSplineCurveData): Offset | undefined {
    // The export step works on data itself, so order, closed flag, knots and poles are read from
    // it afterwards. If it refuses, this curve has put nothing into the builder yet.
    if (!SerializationHelpers.Export.prepareBSplineCurveData(data, { jsonPoles: false })) return undefined;
    const { order, closed, knots } = data.params;
    return this.writeBSplineTable(order, closed === true, data.poles as Float64Array, data.weights, knots);
  }

  private writeBSplineTable(
    order: number,
    closed: boolean,
    poles: ArrayLike<number>,
    weights: ArrayLike<number> | undefined,
    knots: ArrayLike<number>,
  ): Offset {
    const fields = CGFBAccessors.BsplineCurve;
    // All three vectors are finished before the table is opened. Without weights the offset is 0,
    // the field is left out and the reader makes a plain curve instead of a rational one.
    const polesOffset = this.writeDoubleArray(poles);
    const weightsOffset = this.writeDoubleArray(weights);
    const knotsOffset = this.writeDoubleArray(knots);
    const table = this.writeTable(5, (builder) => {
      builder.addFieldInt32(fields.order, order, 0);
      builder.addFieldInt8(fields.closed, Number(closed), 0);
      builder.addFieldOffset(fields.poles, polesOffset, 0);
      builder.addFieldOffset(fields.weights, weightsOffset, 0);
      builder.addFieldOffset(fields.knots, knotsOffset, 0);
    });
    return this.writeVariant(tags.tagBsplineCurve, table);
  }

  /** As the B-spline curve of one span. */
  private writeBezierCurve(curve: BezierCurveBase): Offset {
    const { order } = curve;
    const rows = curve.copyPolesAsJsonArray();
    // A pole of four numbers carries its weight in the last place; the first pole stands for the
    // others here. The coordinates are cut to the first three either way.
    const weights = rows[0].length === 4 ? rows.map((row) => row[3]) : undefined;
    const poles = rows.flatMap((row) => row.slice(0, 3));
    // One span means that each end knot is repeated as often as the order: order 4 gives the knots
    // 0, 0, 0, 0, 1, 1, 1, 1.
    return this.writeBSplineTable(order, false, poles, weights, [...Array(order).fill(0), ...Array(order).fill(1)]);
  }

  private writeInterpolationCurve({ options }: InterpolationCurve3d): Offset {
    const fields = CGFBAccessors.InterpolationCurve;
    // Written even when empty, because the reader gives up on the curve if the vector of fit
    // points is missing. Knots are optional and may be left out.
    const fitPoints = this.writeDoubles(extractNumberArray(options.fitPoints));
    const knots = this.writeDoubleArray(options.knots);
    const table = this.writeTable(10, (builder) => {
      builder.addFieldInt32(fields.order, options.order ?? 0, 0);
      builder.addFieldInt8(fields.closed, Number(options.closed ?? false), 0);
      builder.addFieldInt32(fields.isChordLenKnots, options.isChordLenKnots ?? 0, 0);
      builder.addFieldInt32(fields.isColinearTangents, options.isColinearTangents ?? 0, 0);
      builder.addFieldInt32(fields.isChordLenTangents, options.isChordLenTangents ?? 0, 0);
      builder.addFieldInt32(fields.isNaturalTangents, options.isNaturalTangents ?? 0, 0);
      // Structs lie inside the table, so the tangents are written while it is open, unlike the
      // vectors, whose offsets were made above.
      addVector(builder, fields.startTangent, options.startTangent);
      addVector(builder, fields.endTangent, options.endTangent);
      builder.addFieldOffset(fields.fitPoints, fitPoints, 0);
      builder.addFieldOffset(fields.knots, knots, 0);
    });
    return this.writeVariant(tags.tagInterpolationCurve, table);
  }

  writeAkimaCurve3dAsFBVariantGeometry(curve: AkimaCurve3d): Offset {
    const points = this.writeDoubleArray(curve.copyFitPointsFloat64Array());
    const table = this.writeTable(1, (builder) => builder.addFieldOffset(CGFBAccessors.AkimaCurve.points, points, 0));
    return this.writeVariant(tags.tagAkimaCurve, table);
  }

  private writeTransitionSpiral(spiral: TransitionSpiral3d): Offset | undefined {
    const fields = CGFBAccessors.TransitionSpiral;
    const numbers = packSpiral(spiral);
    // Checked before the string is written, so a spiral that can't be packed leaves no trace in
    // the builder.
    if (!numbers) return undefined;
    const spiralType = this.builder.createString(spiral.spiralType);
    const numbersOffset = this.writeDoubles(numbers);
    const table = this.writeTable(2, (builder) => {
      builder.addFieldOffset(fields.spiralType, spiralType, 0);
      builder.addFieldOffset(fields.numbers, numbersOffset, 0);
    });
    return this.writeVariant(tags.tagTransitionSpiral, table);
  }

  // Collections

  writeCurveCollectionAsFBVariantGeometry(collection: CurveCollection): Offset {
    return this.writeVariant(tags.tagCurveVector, this.writeCurveCollectionAsFBCurveVector(collection));
  }

  /** Children that can't be written are left out. */
  writeCurveCollectionAsFBCurveVector(collection: CurveCollection): Offset {
    const fields = CGFBAccessors.CurveVector;
    const children: Offset[] = [];
    // Children can be collections themselves, and the call below then leads back here. Each child
    // is complete before the vector of offsets is begun.
    for (const child of collection.children) {
      const offset = this.writeGeometryQueryAsFBVariantGeometry(child);
      if (offset !== undefined) children.push(offset);
    }
    const curves = this.writeOffsets(children);
    return this.writeTable(2, (builder) => {
      // This is the code that createTypedCurveCollection turns back into a class; a value of 0
      // equals the default and takes no room.
      builder.addFieldInt32(fields.type, collection.qvfBoundaryType, 0);
      builder.addFieldOffset(fields.curves, curves, 0);
    });
  }

  writePointString3dAsFBVariantGeometry(geometry: unknown): Offset | undefined {
    if (!(geometry instanceof PointString3d)) return undefined;
    return this.writeNumbersVariant(tags.tagPointString, extractNumberArray(geometry.points));
  }

  // Solids and surfaces

  writeSolidPrimitiveAsFBVariantGeometry(solid: SolidPrimitive): Offset | undefined {
    const stored = storeSolid(solid);
    if (!stored) return undefined;
    const { tag, capped, contours } = stored;
    const numbers = this.writeDoubles(stored.numbers);
    // Without contours the frame layout is used, with them the sweep layout. The two tables have
    // their own field numbers, so the fields object has to match the branch.
    if (!contours) {
      const fields = CGFBAccessors.FrameSolid;
      const table = this.writeTable(2, (builder) => {
        builder.addFieldOffset(fields.numbers, numbers, 0);
        builder.addFieldInt8(fields.capped, Number(capped), 0);
      });
      return this.writeVariant(tag, table);
    }
    const fields = CGFBAccessors.Sweep;
    // The contours are all written by map before writeOffsets begins its vector. They are full
    // variants with a tag, unlike the bare table in a chain with distance index.
    const offsets = this.writeOffsets(contours.map((contour) => this.writeCurveCollectionAsFBVariantGeometry(contour)));
    const table = this.writeTable(3, (builder) => {
      builder.addFieldOffset(fields.contours, offsets, 0);
      builder.addFieldOffset(fields.numbers, numbers, 0);
      builder.addFieldInt8(fields.capped, Number(capped), 0);
    });
    return this.writeVariant(tag, table);
  }

  writeBSplineSurfaceAsFBVariantGeometry(surface: BSpline2dNd): Offset | undefined {
    const data = createSurfaceData(surface);
    // A rational surface is split into coordinates and weights, and dim goes to 3 to match the
    // shorter poles. The reader joins the two again into blocks of four.
    if (surface instanceof BSplineSurface3dH) {
      data.dim = 3;
      data.poles = surface.copyXYZToFloat64Array(false);
      data.weights = surface.copyWeightsToFloat64Array();
    }
    if (!SerializationHelpers.Export.prepareBSplineSurfaceData(data, { jsonPoles: false })) return undefined;
    const fields = CGFBAccessors.BsplineSurface;
    const { uParams, vParams } = data;
    // Poles and knots get a vector even when empty, because the reader gives no surface without
    // them. Weights are left out when there are none, which the reader takes for a plain surface.
    const poles = this.writeDoubles(data.poles as Float64Array);
    const weights = this.writeDoubleArray(data.weights as Float64Array | undefined);
    const knotsU = this.writeDoubles(uParams.knots);
    const knotsV = this.writeDoubles(vParams.knots);
    const table = this.writeTable(14, (builder) => {
      builder.addFieldOffset(fields.poles, poles, 0);
      builder.addFieldOffset(fields.weights, weights, 0);
      builder.addFieldOffset(fields.knotsU, knotsU, 0);
      builder.addFieldOffset(fields.knotsV, knotsV, 0);
      builder.addFieldInt32(fields.numPolesU, uParams.numPoles, 0);
      builder.addFieldInt32(fields.numPolesV, vParams.numPoles, 0);
      builder.addFieldInt32(fields.orderU, uParams.order, 0);
      builder.addFieldInt32(fields.orderV, vParams.order, 0);
      builder.addFieldInt8(fields.closedU, Number(uParams.closed ?? false), 0);
      builder.addFieldInt8(fields.closedV, Number(vParams.closed ?? false), 0);
    });
    return this.writeVariant(tags.tagBsplineSurface, table);
  }

  // Meshes

  writePolyfaceAsFBVariantGeometry(mesh: IndexedPolyface): Offset {
    const fields = CGFBAccessors.Polyface;
    const { data } = mesh;
    const points = this.writeDoubles(data.point.float64Data, data.point.float64Length);
    // One array serves the index lists in turn. That works because writeInts copies the numbers
    // into the builder before the next list is filled in.
    const indices: number[] = [];
    const writeIndices = (source: readonly number[] | undefined, visible?: readonly boolean[]): Offset => {
      // Without a source the field is left out. Visibility is given for the point indices alone,
      // whose sign carries it; the other lists are filled without it.
      if (!source) return 0;
      fillOneBasedIndexArray(mesh, source, visible, 0, indices);
      return this.writeInts(indices);
    };
    const pointIndex = writeIndices(data.pointIndex, data.edgeVisible);
    const normals = data.normal ? this.writeDoubles(data.normal.float64Data, data.normal.float64Length) : 0;
    // Indices are written only along with the data they refer to, so an index list without normals
    // is left out; params and colours follow the same rule.
    const normalIndex = writeIndices(data.normal && data.normalIndex);
    const params = data.param ? this.writeDoubles(extractParams(data.param)) : 0;
    const paramIndex = writeIndices(data.param && data.paramIndex);
    // Colours use 32 bits and go in as signed numbers: 4294967295 becomes -1, and the reader's
    // shift by 0 makes it 4294967295 again.
    const colors = data.color ? this.writeInts(data.color) : 0;
    const colorIndex = writeIndices(data.color && data.colorIndex);
    const faceEnds = this.writeIntArray(listFaceEnds(mesh));
    const edgeMateIndex = this.writeIntArray(storeEdgeMates(mesh));
    const auxData = data.auxData ? this.writePolyfaceAuxDataAsFBVariantGeometry(mesh, data.auxData) : 0;
    const taggedNumericData = this.writeTaggedNumericDataArray(data.taggedNumericData);
    const table = this.writeTable(14, (builder) => {
      builder.addFieldOffset(fields.points, points, 0);
      builder.addFieldOffset(fields.pointIndex, pointIndex, 0);
      builder.addFieldOffset(fields.normals, normals, 0);
      builder.addFieldOffset(fields.normalIndex, normalIndex, 0);
      builder.addFieldOffset(fields.params, params, 0);
      builder.addFieldOffset(fields.paramIndex, paramIndex, 0);
      builder.addFieldOffset(fields.colors, colors, 0);
      builder.addFieldOffset(fields.colorIndex, colorIndex, 0);
      builder.addFieldOffset(fields.faceEnds, faceEnds, 0);
      builder.addFieldOffset(fields.edgeMateIndex, edgeMateIndex, 0);
      builder.addFieldInt32(fields.expectedClosure, data.expectedClosure, 0);
      builder.addFieldInt8(fields.twoSided, Number(data.twoSided), 0);
      builder.addFieldOffset(fields.auxData, auxData, 0);
      builder.addFieldOffset(fields.taggedNumericData, taggedNumericData, 0);
    });
    return this.writeVariant(tags.tagPolyface, table);
  }

  writePolyfaceAuxDataAsFBVariantGeometry(mesh: IndexedPolyface, data: PolyfaceAuxData): Offset {
    const fields = CGFBAccessors.PolyfaceAuxData;
    // Channels, their entries and their values are finished from the inside out: each map runs to
    // its end before the vector that lists its offsets is begun.
    const channels = this.writeOffsets(
      data.channels.map((channel) => this.writePolyfaceAuxChannelAsFBVariantGeometry(channel)),
    );
    const stored: number[] = [];
    fillOneBasedIndexArray(mesh, data.indices, undefined, 0, stored);
    const indices = this.writeInts(stored);
    return this.writeTable(2, (builder) => {
      builder.addFieldOffset(fields.indices, indices, 0);
      builder.addFieldOffset(fields.channels, channels, 0);
    });
  }

  writePolyfaceAuxChannelAsFBVariantGeometry(channel: AuxChannel): Offset {
    const fields = CGFBAccessors.PolyfaceAuxChannel;
    const data = this.writeOffsets(
      channel.data.map((entry) => this.writePolyfaceAuxChannelDataAsFBVariantGeometry(entry)),
    );
    // A missing or empty name gives 0 and so no field; both strings have to be written before the
    // table is opened.
    const name = channel.name ? this.builder.createString(channel.name) : 0;
    const inputName = channel.inputName ? this.builder.createString(channel.inputName) : 0;
    return this.writeTable(4, (builder) => {
      builder.addFieldInt32(fields.dataType, channel.dataType, 0);
      builder.addFieldOffset(fields.name, name, 0);
      builder.addFieldOffset(fields.inputName, inputName, 0);
      builder.addFieldOffset(fields.data, data, 0);
    });
  }

  writePolyfaceAuxChannelDataAsFBVariantGeometry({ input, values }: AuxChannelData): Offset {
    const fields = CGFBAccessors.PolyfaceAuxChannelData;
    // Empty values still get a vector, because the reader leaves out an entry that has none.
    const vector = this.writeDoubles(values);
    return this.writeTable(2, (builder) => {
      builder.addFieldFloat64(fields.input, input, 0);
      builder.addFieldOffset(fields.values, vector, 0);
    });
  }

  /** 0 without data. */
  writeTaggedNumericDataArray(data: TaggedNumericData | undefined): Offset {
    if (!data) return 0;
    const fields = CGFBAccessors.TaggedNumericData;
    const intData = this.writeIntArray(data.intData);
    const doubleData = this.writeDoubleArray(data.doubleData);
    return this.writeTable(4, (builder) => {
      builder.addFieldInt32(fields.tagA, data.tagA, 0);
      builder.addFieldInt32(fields.tagB, data.tagB, 0);
      builder.addFieldOffset(fields.intData, intData, 0);
      builder.addFieldOffset(fields.doubleData, doubleData, 0);
    });
  }
}

function createCurveData(curve: BSplineCurve3dBase, poles: Float64Array): BSplineCurveData {
  const data = SerializationHelpers.createBSplineCurveData(poles, 3, curve.knotsRef, curve.numPoles, curve.order);
  // The wrap mode has to be in data before the export step, which gets the curve in no other form.
  if (curve.getWrappable()) data.params.wrapMode = curve.getWrappable();
  return data;
}

/** Stores a vector in the table that is being written. */
function addVector(builder: Builder, field: number, vector: Vector3d | undefined): void {
  if (!vector) return;
  // Makes room for 24 bytes aligned to 8. The three doubles go in backwards, z first, so that x
  // ends at the lowest address and the reader finds x, y, z.
  builder.prep(8, 24);
  builder.writeFloat64(vector.z);
  builder.writeFloat64(vector.y);
  builder.writeFloat64(vector.x);
  // The struct has to lie right where the field is added, so nothing may be written between the
  // doubles and this call.
  builder.addFieldStruct(field, builder.offset(), 0);
}

/** x, y and z of all points. */
export function extractNumberArray(data: GrowableXYZArray | readonly XYAndZ[]): number[] {
  if (data instanceof GrowableXYZArray) return Array.from(data.float64Data.subarray(0, data.float64Length));
  const numbers: number[] = [];
  for (const { x, y, z } of data) numbers.push(x, y, z);
  return numbers;
}

function extractParams(params: NonNullable<IndexedPolyface["data"]["param"]>): Float64Array {
  // Params are stored as pairs without a third number: entry 1 goes to places 2 and 3, and the
  // reader's loop takes them in the same steps of two.
  const numbers = new Float64Array(2 * params.length);
  for (let i = 0; i < params.length; i++) {
    numbers[2 * i] = params.getXAtUncheckedPointIndex(i);
    numbers[2 * i + 1] = params.getYAtUncheckedPointIndex(i);
  }
  return numbers;
}
