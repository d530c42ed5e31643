import { NumberArray } from "#geometry/arrays/NumberArray.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { BSplineWrapMode, KnotVector } from "#geometry/bspline/KnotVector.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";

/** One direction of a B-spline. */
export interface BSplineParams {
  numPoles: number;
  order: number;
  /** The data is that of a closed spline, without the poles that repeat the first ones. */
  closed?: boolean;
  /** With an extra knot at each end when stored, without in memory. */
  knots: Float64Array | number[];
  wrapMode?: BSplineWrapMode;
}

/** What both formats of geometry write of a B-spline curve. */
export interface BSplineCurveData {
  poles: Float64Array | number[][];
  /** The number of coordinates in `poles`: 3, or 4 with the weight. */
  dim: number;
  /** The weights of the poles, if the poles don't include them. */
  weights?: Float64Array | number[];
  params: BSplineParams;
}

/** The data of a B-spline surface: rows along v of poles along u. */
export interface BSplineSurfaceData {
  poles: Float64Array | number[][][];
  dim: number;
  weights?: Float64Array | number[][];
  uParams: BSplineParams;
  vParams: BSplineParams;
}

/** What arrays are to be like. Without a value they stay as they are. */
export interface BSplineDataOptions {
  /** True for nested arrays, false for packed ones. */
  jsonPoles?: boolean;
  /** True for a plain array, false for a packed one. */
  jsonKnots?: boolean;
  /** Leave out the first and the last knot when copying. */
  removeExtraKnots?: boolean;
}

export function createBSplineCurveData(
  poles: Float64Array | number[][],
  dim: number,
  knots: Float64Array | number[],
  numPoles: number,
  order: number,
): BSplineCurveData {
  return { poles, dim, params: { numPoles, order, knots } };
}

export function createBSplineSurfaceData(
  poles: Float64Array | number[][][],
  dim: number,
  uKnots: Float64Array | number[],
  uNumPoles: number,
  uOrder: number,
  vKnots: Float64Array | number[],
  vNumPoles: number,
  vOrder: number,
): BSplineSurfaceData {
  return {
    poles,
    dim,
    uParams: { numPoles: uNumPoles, order: uOrder, knots: uKnots },
    vParams: { numPoles: vNumPoles, order: vOrder, knots: vKnots },
  };
}

function cloneParams(params: BSplineParams): BSplineParams {
  return { ...params, knots: params.knots.slice() };
}

export function cloneBSplineCurveData(source: BSplineCurveData): BSplineCurveData {
  const { poles, weights, params } = source;
  return {
    ...source,
    poles: poles instanceof Float64Array ? poles.slice() : poles.map((pole) => pole.slice()),
    ...(weights && { weights: weights.slice() }),
    params: cloneParams(params),
  };
}

export function cloneBSplineSurfaceData(source: BSplineSurfaceData): BSplineSurfaceData {
  const { poles, weights, uParams, vParams } = source;
  const clonedWeights = weights instanceof Float64Array ? weights.slice() : weights?.map((row) => row.slice());
  return {
    ...source,
    poles: poles instanceof Float64Array ? poles.slice() : poles.map((row) => row.map((pole) => pole.slice())),
    ...(clonedWeights && { weights: clonedWeights }),
    uParams: cloneParams(uParams),
    vParams: cloneParams(vParams),
  };
}

/** Replaces the arrays of a record by others of the form that the options ask for. The old ones stay as they are. */
export function convertBSplineCurveDataArrays(data: BSplineCurveData, options: BSplineDataOptions): void {
  const { poles, weights, dim } = data;
  if (options.jsonPoles === true && dim > 0) {
    if (poles instanceof Float64Array) data.poles = Point3dArray.unpackNumbersToNestedArrays(poles, dim);
    if (weights instanceof Float64Array) data.weights = Array.from(weights);
  } else if (options.jsonPoles === false && dim > 0) {
    if (!(poles instanceof Float64Array)) data.poles = NumberArray.pack(poles);
    if (weights && !(weights instanceof Float64Array)) data.weights = Float64Array.from(weights);
  }
  convertKnots(data.params, options);
}

export function convertBSplineSurfaceDataArrays(data: BSplineSurfaceData, options: BSplineDataOptions): void {
  const { poles, weights, dim, uParams, vParams } = data;
  if (options.jsonPoles === true && dim > 0) {
    if (poles instanceof Float64Array) {
      data.poles = Point3dArray.unpackNumbersToNestedArraysIJK(poles, dim, uParams.numPoles);
    }
    if (weights instanceof Float64Array) {
      data.weights = Point3dArray.unpackNumbersToNestedArrays(weights, uParams.numPoles);
    }
  } else if (options.jsonPoles === false && dim > 0) {
    if (!(poles instanceof Float64Array)) data.poles = NumberArray.pack(poles);
    if (weights && !(weights instanceof Float64Array)) data.weights = NumberArray.pack(weights);
  }
  convertKnots(uParams, options);
  convertKnots(vParams, options);
}

function convertKnots(params: BSplineParams, { jsonKnots }: BSplineDataOptions): void {
  const { knots } = params;
  if (jsonKnots === true && knots instanceof Float64Array) params.knots = Array.from(knots);
  if (jsonKnots === false && !(knots instanceof Float64Array)) params.knots = Float64Array.from(knots);
}

/** A new array of the knots from one index up to another one. */
export function copyKnots(
  knots: Float64Array | readonly number[],
  options: BSplineDataOptions,
  iStart: number = 0,
  iEnd: number = knots.length,
): Float64Array | number[] {
  const skipped = options.removeExtraKnots ? 1 : 0;
  const start = iStart + skipped;
  const part = knots.slice(start, Math.max(start, iEnd - skipped));
  return options.jsonKnots ? Array.from(part) : Float64Array.from(part);
}

// A closed spline is stored without the poles that repeat its first ones, and with all knots. So the number of knots tells
// how many poles are missing.

/** Poles in rows, each row packed. */
interface PackedGrid {
  rows: Float64Array[];
  dim: number;
}

/** How many poles a wrap mode repeats. */
function countRepeated(mode: BSplineWrapMode | undefined, order: number): number {
  if (mode === BSplineWrapMode.OpenByAddingControlPoints) return order - 1;
  return mode === BSplineWrapMode.OpenByRemovingKnots ? 1 : 0;
}

/** Gives a direction of stored data its form in memory. False when its numbers don't fit. */
function importParams(params: BSplineParams): { repeated: number } | undefined {
  const { numPoles, order, knots } = params;
  if (!(Number.isInteger(order) && order >= 2 && numPoles >= 1)) return undefined;
  const extra = knots.length - (numPoles + order);
  const isOpen = extra === 0 || extra === -2;
  let repeated = 0;
  if (params.closed && !isOpen) {
    if (extra !== order - 1 && extra !== 1) return undefined;
    // A degree of 1 repeats one pole either way, but only a periodic curve has knots beyond its ends.
    const isPeriodic = extra === order - 1 && (order > 2 || knots[0] !== knots[1]);
    params.wrapMode = isPeriodic ? BSplineWrapMode.OpenByAddingControlPoints : BSplineWrapMode.OpenByRemovingKnots;
    repeated = extra;
    if (numPoles < repeated) return undefined;
    params.numPoles += repeated;
  } else if (!isOpen) {
    return undefined;
  }
  params.closed = undefined;
  params.knots = copyKnots(knots, { removeExtraKnots: extra !== -2, jsonKnots: !(knots instanceof Float64Array) });
  return { repeated };
}

/** Gives a direction its stored form, and tells how many of the last poles are left out. */
function exportParams(params: BSplineParams, arePolesRepeated: (count: number) => boolean): number {
  const { knots, order, numPoles, wrapMode } = params;
  const vector = new KnotVector(knots, order - 1);
  const repeated = countRepeated(wrapMode, order);
  const isClosed =
    wrapMode !== undefined &&
    repeated > 0 &&
    numPoles >= 2 * repeated &&
    vector.testClosable(wrapMode) &&
    arePolesRepeated(repeated);
  params.knots = KnotVector.copyKnots(knots, order - 1, true, isClosed ? wrapMode : undefined);
  if (!isClosed) return 0;
  params.closed = true;
  params.numPoles -= repeated;
  return repeated;
}

function isEndRepeated({ rows, dim }: PackedGrid, count: number): boolean {
  return rows.every((row) => {
    const offset = row.length - count * dim;
    for (let i = 0; i < count * dim; i++) if (!Geometry.isSameCoordinate(row[i], row[i + offset])) return false;
    return true;
  });
}

function appendStart(row: Float64Array, length: number): Float64Array {
  const result = new Float64Array(row.length + length);
  result.set(row);
  result.set(row.subarray(0, length), row.length);
  return result;
}

function packNumbers(source: Float64Array | readonly unknown[], length: number): Float64Array | undefined {
  const packed = source instanceof Float64Array ? source : NumberArray.pack(source as number[][]);
  return packed.length === length && packed.every(Number.isFinite) ? packed : undefined;
}

/** The rows of a surface's poles, or of its weights; a curve has one row. `undefined` when there are too few or too many. */
function splitRows(
  source: Float64Array | readonly unknown[],
  numU: number,
  numV: number,
  dim: number,
): PackedGrid | undefined {
  const packed = packNumbers(source, numU * numV * dim);
  if (!packed) return undefined;
  const length = numU * dim;
  return { rows: Array.from({ length: numV }, (_, i) => packed.slice(i * length, (i + 1) * length)), dim };
}

function joinRows({ rows }: PackedGrid): Float64Array {
  const joined = new Float64Array(rows.reduce((sum, row) => sum + row.length, 0));
  let end = 0;
  for (const row of rows) {
    joined.set(row, end);
    end += row.length;
  }
  return joined;
}

/** All that a surface and a curve have in common: a curve is a surface of one row. */
interface SplineData {
  poles: Float64Array | readonly unknown[];
  weights?: Float64Array | readonly unknown[];
  dim: number;
  uParams: BSplineParams;
  vParams?: BSplineParams;
}

function importData(data: SplineData): boolean {
  const { uParams, vParams, dim } = data;
  const grids = readGrids(data, uParams.numPoles, vParams?.numPoles ?? 1, dim);
  const u = importParams(uParams);
  const v = vParams ? importParams(vParams) : { repeated: 0 };
  if (!grids || !u || !v) return false;
  for (const grid of grids) {
    if (u.repeated > 0) grid.rows = grid.rows.map((row) => appendStart(row, u.repeated * grid.dim));
    grid.rows.push(...grid.rows.slice(0, v.repeated));
  }
  storeGrids(data, grids);
  return true;
}

function exportData(data: SplineData): boolean {
  const { uParams, vParams, dim } = data;
  const grids = readGrids(data, uParams.numPoles, vParams?.numPoles ?? 1, dim);
  if (!grids) return false;
  const droppedU = exportParams(uParams, (count) => grids.every((grid) => isEndRepeated(grid, count)));
  const droppedV = vParams
    ? exportParams(vParams, (count) =>
        grids.every((grid) => isEndRepeated({ rows: [joinRows(grid)], dim: grid.rows[0].length }, count)),
      )
    : 0;
  for (const grid of grids) {
    grid.rows.length -= droppedV;
    if (droppedU > 0) grid.rows = grid.rows.map((row) => row.slice(0, row.length - droppedU * grid.dim));
  }
  storeGrids(data, grids);
  return true;
}

function readGrids(data: SplineData, numU: number, numV: number, dim: number): PackedGrid[] | undefined {
  const poles = splitRows(data.poles, numU, numV, dim);
  const weights = data.weights && splitRows(data.weights, numU, numV, 1);
  if (!poles || (data.weights && !weights)) return undefined;
  return weights ? [poles, weights] : [poles];
}

function storeGrids(data: SplineData, [poles, weights]: PackedGrid[]): void {
  data.poles = joinRows(poles);
  if (weights) data.weights = joinRows(weights);
}

function prepareCurve(
  data: BSplineCurveData,
  options: BSplineDataOptions,
  prepare: (data: SplineData) => boolean,
): boolean {
  const { poles, weights, dim, params } = data;
  const jsonPoles = options.jsonPoles ?? !(poles instanceof Float64Array);
  const all: SplineData = { poles, weights, dim, uParams: params };
  if (!prepare(all)) return false;
  data.poles = all.poles as Float64Array;
  if (weights) data.weights = all.weights as Float64Array;
  convertBSplineCurveDataArrays(data, { ...options, jsonPoles });
  return true;
}

function prepareSurface(
  data: BSplineSurfaceData,
  options: BSplineDataOptions,
  prepare: (data: SplineData) => boolean,
): boolean {
  const jsonPoles = options.jsonPoles ?? !(data.poles instanceof Float64Array);
  const all: SplineData = { ...data };
  if (!prepare(all)) return false;
  data.poles = all.poles as Float64Array;
  if (data.weights) data.weights = all.weights as Float64Array;
  convertBSplineSurfaceDataArrays(data, { ...options, jsonPoles });
  return true;
}

/** From stored data to that in memory. Each operation is false when the record can't be made consistent. */
export const Import = {
  copyKnots,
  prepareBSplineCurveData: (data: BSplineCurveData, options: BSplineDataOptions = {}) =>
    prepareCurve(data, options, importData),
  prepareBSplineSurfaceData: (data: BSplineSurfaceData, options: BSplineDataOptions = {}) =>
    prepareSurface(data, options, importData),
};

/** From data in memory to what is stored. */
export const Export = {
  prepareBSplineCurveData: (data: BSplineCurveData, options: BSplineDataOptions) =>
    prepareCurve(data, options, exportData),
  prepareBSplineSurfaceData: (data: BSplineSurfaceData, options: BSplineDataOptions) =>
    prepareSurface(data, options, exportData),
};
