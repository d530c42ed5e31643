import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { RenderInstancesParams } from "#frontend/render/RenderSystem.ts";
import { type Instance, InstancePropsBuilder } from "./InstancePropsBuilder.ts";

/**
 * Collects copies of a template, for `RenderSystem.createGraphicFromTemplate` to draw all at once:
 *
 *     const builder = new RenderInstancesParamsBuilder(modelId);
 *     for (const tree of trees) builder.add({ transform: tree.placement, feature: new Feature(tree.id) });
 *     const graphic = system.createGraphicFromTemplate({ template, instances: builder.finish() });
 */
export class RenderInstancesParamsBuilder {
  private readonly modelId: Id64String | undefined;
  private readonly instances = new InstancePropsBuilder();
  private hasFeatures = false;

  /** @param modelId the model that the features of the instances count to */
  constructor(modelId?: Id64String) {
    this.modelId = modelId;
  }

  add(instance: Instance): void {
    this.instances.add(instance);
    if (instance.feature) this.hasFeatures = true;
  }

  /** Throws when nothing was added. */
  finish(): RenderInstancesParams {
    const { instances } = this;
    if (instances.length === 0) throw new Error("No instances defined");
    const type = "renderInstancesParams";
    if (!this.hasFeatures) return { type, instances: instances.finish() };
    const table = new FeatureTable(instances.length, this.modelId);
    const params = instances.finish(table);
    const { data, batchModelId, numFeatures } = PackedFeatureTable.pack(table);
    return { type, instances: params, features: { data, modelId: batchModelId, count: numFeatures } };
  }
}
