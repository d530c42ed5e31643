import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { GraphicTemplate } from "#frontend/render/GraphicTemplate.ts";
import type { BatchOptions, RenderSystem } from "#frontend/render/RenderSystem.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createGeometry, getModifier } from "./decodeVxtlGraphics.ts";
import { convertFeatureTable } from "./readVxtlContent.ts";
import type { VxtlFeatureTable, VxtlGeometryPrimitive } from "./VxtlDocument.ts";

/** A graphic as plain records and typed arrays, so that a worker can put it together and hand it to the page. */
export interface GraphicDescription {
  readonly type: "graphicDescription";
  /** Without instances. */
  readonly primitives: readonly VxtlGeometryPrimitive[];
  /** Makes the features of the primitives distinguishable. */
  readonly batch?: BatchOptions & {
    readonly modelId: Id64String;
    /** In the coordinates of the primitives. */
    readonly range: Range3dProps;
    readonly featureTable: VxtlFeatureTable;
  };
  /** Where the primitives' origin lies. */
  readonly translation?: XYAndZ;
}

/**
 * What all descriptions of one maker refer to. Transient ids that the maker has given out by itself become ids of the
 * connection, the same one each time.
 */
export class GraphicDescriptionContext {
  /** Keyed by the names that the primitives have for them. */
  readonly textures: ReadonlyMap<string, RenderTexture>;
  private readonly varnix: Pick<VarnixConnection, "transientIds">;
  private readonly transientIds = new Map<Id64String, Id64String>();

  constructor(
    varnix: Pick<VarnixConnection, "transientIds">,
    textures: ReadonlyMap<string, RenderTexture> = new Map(),
  ) {
    this.varnix = varnix;
    this.textures = textures;
  }

  /** Returns the connection's id for one of the maker's. Ids of what is stored are the same for both. */
  remapId(id: Id64String): Id64String {
    if (!Id64.isTransientId64(id)) return id;
    const known = this.transientIds.get(id);
    if (known !== undefined) return known;
    const next = this.varnix.transientIds.getNext();
    this.transientIds.set(id, next);
    return next;
  }
}

/**
 * Makes a template for any number of graphics. The caller owns its geometry. Throws for anything that isn't a description.
 */
export function createGraphicTemplateFromDescription(
  description: unknown,
  context: GraphicDescriptionContext,
  system: RenderSystem,
): GraphicTemplate {
  if (!isGraphicDescription(description)) throw new Error("Invalid GraphicDescription");
  const { primitives, batch, translation } = description;
  const geometryContext = { system, textures: context.textures, materials: new Map() };
  const geometry = primitives.map((primitive) => {
    const modifier = getModifier(primitive);
    return createGeometry(primitive, geometryContext, modifier && "x" in modifier ? modifier : undefined);
  });
  return system.createGraphicTemplate({
    nodes: [{ geometry: geometry.filter((part) => part !== undefined) }],
    batch: batch && createBatch(batch, context),
    branch: translation && { transform: Transform.createTranslationXYZ(translation.x, translation.y, translation.z) },
    noDispose: true,
  });
}

function isGraphicDescription(value: unknown): value is GraphicDescription {
  return isRecord(value) && value.type === "graphicDescription" && Array.isArray(value.primitives);
}

function createBatch(
  { modelId, range, featureTable, ...options }: NonNullable<GraphicDescription["batch"]>,
  context: GraphicDescriptionContext,
) {
  const data = featureTable.data.slice();
  const remapAt = (at: number) => {
    const id = Id64.getUint32Pair(context.remapId(Id64.fromUint32Pair(data[at], data[at + 1])));
    data[at] = id.lower;
    data[at + 1] = id.upper;
  };
  const { numFeatures, numSubCategories = 0, multiModel } = featureTable;
  for (let i = 0; i < numFeatures; i++) remapAt(3 * i);
  if (multiModel) for (let at = 3 * numFeatures + 2 * numSubCategories; at + 3 <= data.length; at += 3) remapAt(at);
  return {
    options,
    range: Range3d.fromJSON(range),
    featureTable: convertFeatureTable({ ...featureTable, data }, context.remapId(modelId)),
  };
}
