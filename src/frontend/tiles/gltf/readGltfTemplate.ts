/*
 * Reads a glTF model into a graphic template with its bounding boxes, or directly into one
 * graphic. Both exported functions build reader props from the content and run a
 * `GltfGraphicsReader`. Its `read` resolves resources first, then collects the geometry and range
 * of each mesh, and finally wraps everything in one template with a transform and, if the model is
 * selectable, a batch. `readGraphic` goes the same way with a template meant for a single graphic.
 */
import { BatchType } from "#common/render/BatchType.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { PickableGraphicOptions } from "#frontend/render/GraphicBuilder.ts";
import type { GraphicTemplate, GraphicTemplateNode } from "#frontend/render/GraphicTemplate.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { getMeshRange } from "./GltfMeshData.ts";
import { GltfReader, type GltfReaderArgs } from "./GltfReader.ts";
import { createGltfReaderProps } from "./GltfReaderProps.ts";

/**
 * Leaves out `props`, which are made from `gltf` and `baseUrl`.
 */
export interface ReadGltfTemplateArgs extends Omit<GltfReaderArgs, "props"> {
  /** The content: binary, JSON text or parsed JSON. */
  readonly gltf: Uint8Array | object;
  /** What relative addresses are relative to. */
  readonly baseUrl?: string | URL;
  /** Makes the whole model selectable as one element. */
  readonly pickableOptions?: PickableGraphicOptions;
  /** Places the model. */
  readonly transform?: Transform;
}

export interface GltfTemplate {
  readonly template: GraphicTemplate;
  /** Before the transform. */
  readonly localBoundingBox: Range3d;
  /**
   * Encloses the model after the template's transform has been applied.
   */
  readonly boundingBox: Range3d;
}

/** Makes a template of a glTF model, for any number of graphics; `undefined` if it can't be read or shows nothing. */
export async function readGltfTemplate(args: ReadGltfTemplateArgs): Promise<GltfTemplate | undefined> {
  // A `baseUrl` given as text must be absolute: `new URL` throws for others, and the promise then
  // rejects instead of giving `undefined`.
  const props = createGltfReaderProps(args.gltf, true, args.baseUrl === undefined ? undefined : new URL(args.baseUrl));
  return props && new GltfGraphicsReader({ ...args, props }).read();
}

/** Makes a graphic of a glTF model, which the caller owns; `undefined` if it can't be read or shows nothing. */
export async function readGltfGraphics(args: ReadGltfTemplateArgs): Promise<RenderGraphic | undefined> {
  const props = createGltfReaderProps(args.gltf, true, args.baseUrl === undefined ? undefined : new URL(args.baseUrl));
  return props && new GltfGraphicsReader({ ...args, props }).readGraphic();
}

class GltfGraphicsReader extends GltfReader {
  /**
   * Only narrows the type of the inherited field. Without `declare` this could become a field of
   * its own, reset to undefined after the base constructor has set it.
   */
  declare protected readonly args: GltfReaderArgs & Pick<ReadGltfTemplateArgs, "pickableOptions" | "transform">;

  constructor(args: GltfReaderArgs & Pick<ReadGltfTemplateArgs, "pickableOptions" | "transform">) {
    super(args);
  }

  /**
   * `noDispose` goes to the template and, inverted, to `readMeshes`, so both agree on whether the
   * template may be used again.
   */
  async read(noDispose = true): Promise<GltfTemplate | undefined> {
    await this.resolveResources();
    const nodes: GraphicTemplateNode[] = [];
    const localBoundingBox = Range3d.createNull();
    // A template can't be drawn several times when its parts are.
    for (const mesh of this.readMeshes(!noDispose)) {
      const geometry = this.createGeometries(mesh);
      // A mesh that yields no geometry must not widen the box either.
      if (geometry.length === 0) continue;
      nodes.push({ geometry, instances: mesh.instances });
      localBoundingBox.extendRange(getMeshRange(mesh));
    }
    if (nodes.length === 0) {
      const reason = this.explainEmptiness();
      if (reason) Logger.logWarning(FrontendLoggerCategory.Package, reason);
      return undefined;
    }
    const transform = this.getTileTransform(this.args.transform) ?? Transform.createIdentity();
    // Without pickable options this is undefined, and the template then gets no batch.
    const featureTable = this.createFeatureTable();
    const template = this.system.createGraphicTemplate({
      nodes,
      batch: featureTable && { range: localBoundingBox, featureTable },
      branch: { transform },
      noDispose,
    });
    // The collected range is relative to `farOrigin`, if there is one. The batch keeps it so,
    // because it lies inside the branch, and `boundingBox` goes through the branch's transform;
    // only the local box has the origin added back. Without a far origin, the returned local box
    // is the same object that the batch received.
    const toDocument = this.farOrigin && Transform.createTranslation(this.farOrigin);
    return {
      template,
      localBoundingBox: toDocument?.multiplyRange(localBoundingBox) ?? localBoundingBox,
      boundingBox: transform.multiplyRange(localBoundingBox),
    };
  }

  async readGraphic(): Promise<RenderGraphic | undefined> {
    // Passes false because the template serves this one graphic and isn't handed out.
    const result = await this.read(false);
    return result && this.system.createGraphicFromTemplate({ template: result.template });
  }

  /**
   * The table holds a single feature, so a hit on any part of the model gives the same element.
   * Without a `modelId` the element's own id takes its place.
   */
  private createFeatureTable(): PackedFeatureTable | undefined {
    const { pickableOptions: pickable, type } = this.args;
    if (!pickable) return undefined;
    const table = new FeatureTable(1, pickable.modelId ?? pickable.id, type ?? BatchType.Primary);
    table.insert(new Feature(pickable.id, pickable.subCategoryId, pickable.geometryClass));
    return PackedFeatureTable.pack(table);
  }
}
