import { BatchType } from "#common/render/BatchType.ts";
import { compareBooleansOrUndefined, compareNumbers, compareStringsOrUndefined } from "#core/collections/compare.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { compareEdgeOptions, type EdgeOptions, edgeOptionsFromTreeId, edgeOptionsToString } from "./EdgeOptions.ts";
import { computeTreeFlags, getMaximumMajorTileFormatVersion, type TileOptions } from "./TileOptions.ts";

interface TileTreeIdBase {
  /** The element with the render schedule that the tree is made for. */
  readonly animationId?: Id64String;
  readonly disablePolyfaceDecimation?: boolean;
}

/** Which graphics of a model a tree shows as they are. */
export interface PrimaryTileTreeId extends TileTreeIdBase {
  readonly type: typeof BatchType.Primary;
  /** False for no edges. */
  readonly edges: EdgeOptions | false;
  /** Whether what has a higher priority is drawn over the rest, as in plans. */
  readonly enforceDisplayPriority?: boolean;
  /** The JSON text of the `SectionCutProps` that cut the model open. */
  readonly sectionCut?: string;
}

/** A model whose elements colour others. */
export interface ClassifierTileTreeId extends TileTreeIdBase {
  readonly type: typeof BatchType.VolumeClassifier | typeof BatchType.PlanarClassifier;
  /** How far the elements reach beyond themselves, in metres. */
  readonly expansion: number;
}

/** Identifies a tree of a model. */
export type VarnixTileTreeId = PrimaryTileTreeId | ClassifierTileTreeId;

/** Whether a tree shows a model closed and at rest, so that nobody sees what lies deep within a crowd of elements. */
export function isSeenFromOutside(id: VarnixTileTreeId): boolean {
  return id.type === BatchType.Primary && id.sectionCut === undefined && id.animationId === undefined;
}

/** `disablePolyfaceDecimation` takes no part. */
export function compareVarnixTileTreeIds(lhs: VarnixTileTreeId, rhs: VarnixTileTreeId): number {
  const order = compareNumbers(lhs.type, rhs.type) || compareStringsOrUndefined(lhs.animationId, rhs.animationId);
  if (order !== 0) return order;
  if (lhs.type !== BatchType.Primary)
    return rhs.type === BatchType.Primary ? 0 : compareNumbers(lhs.expansion, rhs.expansion);
  if (rhs.type !== BatchType.Primary) return 0;
  return (
    compareEdgeOptions(lhs.edges, rhs.edges) ||
    compareBooleansOrUndefined(lhs.enforceDisplayPriority, rhs.enforceDisplayPriority) ||
    compareStringsOrUndefined(lhs.sectionCut, rhs.sectionCut)
  );
}

/**
 * The id by which the backend is asked for a tree: the format version and the tree flags in hexadecimal, a token for
 * each property that isn't as usual, and the model, such as "4_0-E:5_0x1c".
 */
export function varnixTileTreeIdToString(modelId: Id64String, treeId: VarnixTileTreeId, options: TileOptions): string {
  const version = getMaximumMajorTileFormatVersion(options.maximumMajorTileFormatVersion);
  const flags = computeTreeFlags({
    ...options,
    disablePolyfaceDecimation: treeId.disablePolyfaceDecimation ?? options.disablePolyfaceDecimation,
  });
  let tokens = treeId.type === BatchType.Primary ? edgeOptionsToString(treeId.edges) : edgeOptionsToString(false);
  if (treeId.type === BatchType.Primary && treeId.enforceDisplayPriority) tokens += "P_";
  if (treeId.animationId !== undefined) tokens += `A:${treeId.animationId}_`;
  if (treeId.type === BatchType.Primary && treeId.sectionCut !== undefined)
    tokens += `S:${toHex(new TextEncoder().encode(treeId.sectionCut))}_`;
  if (treeId.type !== BatchType.Primary)
    tokens += `${treeId.type === BatchType.VolumeClassifier ? "V" : "C"}:${treeId.expansion}_`;
  return `${version.toString(16)}_${flags.toString(16)}-${tokens}${modelId}`;
}

const treeIdText =
  /^[\da-f]+_[\da-f]+-(?:E:\d_)?(P_)?(?:A:(0x[\da-f]+)_)?(?:S:((?:[\da-f]{2})*)_)?(?:([VC]):([\d.e+-]+)_)?(0x[\da-f]+)$/;

/** Reads what `varnixTileTreeIdToString` wrote. Throws for anything else. */
export function parseVarnixTileTreeId(id: string): { modelId: Id64String; treeId: VarnixTileTreeId } {
  const match = treeIdText.exec(id);
  if (!match) throw new Error("Invalid tree Id");
  const [, priority, animationId, sectionCut, classifier, expansion, modelId] = match;
  const edges = edgeOptionsFromTreeId(id);
  if (classifier !== undefined) {
    const type = classifier === "V" ? BatchType.VolumeClassifier : BatchType.PlanarClassifier;
    if (!Number.isFinite(Number(expansion))) throw new Error("Invalid tree Id");
    return { modelId, treeId: { type, animationId, expansion: Number(expansion) } };
  }
  return {
    modelId,
    treeId: {
      type: BatchType.Primary,
      edges,
      animationId,
      enforceDisplayPriority: priority !== undefined,
      sectionCut: sectionCut === undefined ? undefined : new TextDecoder().decode(fromHex(sectionCut)),
    },
  };
}

function toHex(bytes: Uint8Array): string {
  let text = "";
  for (const byte of bytes) text += byte.toString(16).padStart(2, "0");
  return text;
}

function fromHex(digits: string): Uint8Array {
  return Uint8Array.from({ length: digits.length / 2 }, (_, i) => Number.parseInt(digits.slice(2 * i, 2 * i + 2), 16));
}
