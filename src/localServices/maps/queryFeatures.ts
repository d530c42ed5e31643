/*
 * Answers queries on a feature layer: it filters by a box, cuts out one page and passes on how
 * positions are to be quantized. The features it returns are still in EPSG:3857; quantize is a
 * separate step that takes the quantization from the answer. Filtering comes before paging, so
 * offsets count matching features only.
 */
import { type Query, ServiceError } from "#localServices/createRequestListener.ts";
import type { FeatureLayer, MapFeature } from "./mapFeatures.ts";

/** How positions become whole numbers: from the upper left corner, in steps of `tolerance`. */
export interface Quantization {
  /**
   * In metres of EPSG:3857, like the corner below.
   */
  readonly tolerance: number;
  readonly left: number;
  readonly top: number;
}

export interface QueryAnswer {
  readonly features: readonly MapFeature[];
  readonly exceededTransferLimit: boolean;
  readonly quantization?: Quantization;
}

interface Envelope {
  readonly xmin: number;
  readonly ymin: number;
  readonly xmax: number;
  readonly ymax: number;
}

/** Runs the query operation of feature services, as far as its parameters are in EPSG:3857. */
export function queryFeatures({ features, maxRecordCount }: FeatureLayer, query: Query): QueryAnswer {
  // Esri's number 102100 means the same system as 3857.
  const system = query.get("outsr");
  if (system !== undefined && system !== "3857" && system !== "102100")
    throw new ServiceError(400, "InvalidSystem", "Only EPSG:3857 is served");
  const envelope = readEnvelope(query.get("geometry"));
  const found = envelope ? features.filter((feature) => overlaps(feature, envelope)) : features;
  const offset = query.getNumber("resultoffset", 0);
  const count = query.getNumber("resultrecordcount", maxRecordCount, 1, maxRecordCount);
  const quantization = readQuantization(query.get("quantizationparameters"));
  return {
    features: found.slice(offset, offset + count),
    exceededTransferLimit: found.length > offset + count,
    ...(quantization && { quantization }),
  };
}

/**
 * Without positions the minima are Infinity and the maxima -Infinity, which overlaps nothing.
 */
export function getExtent(features: readonly MapFeature[]): Envelope {
  const positions = features.flatMap(({ parts }) => parts.flat());
  const [xs, ys] = [positions.map(([x]) => x), positions.map(([, y]) => y)];
  return { xmin: Math.min(...xs), ymin: Math.min(...ys), xmax: Math.max(...xs), ymax: Math.max(...ys) };
}

/** Returns each part as differences from one position to the next. */
export function quantize({ parts }: MapFeature, { left, top, tolerance }: Quantization): number[][] {
  // With left 0, top 100 and tolerance 10, the positions (20, 80) and (50, 90) become the steps
  // (2, 2) and (5, 1), written as 2, 2, 3, -1.
  return parts.map((part) => {
    const numbers: number[] = [];
    // Starts anew for each part, so its first pair is counted from the corner itself.
    let last = [0, 0];
    for (const [x, y] of part) {
      // Rounding comes before subtracting, so errors do not add up along a line. The second number
      // grows downwards.
      const next = [Math.round((x - left) / tolerance), Math.round((top - y) / tolerance)];
      numbers.push(next[0] - last[0], next[1] - last[1]);
      last = next;
    }
    return numbers;
  });
}

/**
 * Compares bounding boxes only, and touching counts. A bent path can therefore match a box that
 * none of its lines crosses.
 */
function overlaps(feature: MapFeature, envelope: Envelope): boolean {
  const own = getExtent([feature]);
  return (
    own.xmin <= envelope.xmax && own.xmax >= envelope.xmin && own.ymin <= envelope.ymax && own.ymax >= envelope.ymin
  );
}

/** An object, or four numbers. */
function readEnvelope(text: string | undefined): Envelope | undefined {
  if (!text) return undefined;
  if (text.startsWith("{")) return JSON.parse(text) as Envelope;
  // With fewer than four numbers the comparisons in overlaps are false, and nothing is found.
  const [xmin, ymin, xmax, ymax] = text.split(",").map(Number);
  return { xmin, ymin, xmax, ymax };
}

function readQuantization(text: string | undefined): Quantization | undefined {
  if (!text) return undefined;
  const { extent, tolerance } = JSON.parse(text) as { extent: Envelope; tolerance: number };
  // Upper left means the least x but the greatest y.
  return { tolerance, left: extent.xmin, top: extent.ymax };
}
