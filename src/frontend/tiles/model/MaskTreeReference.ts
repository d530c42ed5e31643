import { BatchType } from "#common/render/BatchType.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { compareVarnixTileTreeIds, type PrimaryTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { TreeModel } from "./ModelTreeView.ts";
import { getModelTreeOwner, type ModelTreeId } from "./modelTreeSupplier.ts";
import type { VarnixTileTree } from "./VarnixTileTree.ts";

/** A model whose shape cuts holes into a ground or a reality model. */
export class MaskTreeReference extends TileTreeReference {
  readonly model: TreeModel & { readonly varnix: VarnixConnection };
  private readonly overrides: FeatureOverrides | undefined;
  private owner: TileTreeOwner<VarnixTileTree, ModelTreeId>;

  /** With `overrides`, only what they show of the model. */
  constructor(model: TreeModel & { readonly varnix: VarnixConnection }, overrides?: FeatureOverrides) {
    super();
    this.model = model;
    this.overrides = overrides;
    this.owner = this.findOwner(this.createTreeId());
  }

  override get castsShadows(): boolean {
    return false;
  }

  override get treeOwner(): TileTreeOwner<VarnixTileTree, ModelTreeId> {
    const treeId = this.createTreeId();
    if (compareVarnixTileTreeIds(this.owner.id.treeId, treeId) !== 0) this.owner = this.findOwner(treeId);
    return this.owner;
  }

  protected override getSymbologyOverrides(): FeatureOverrides | undefined {
    return this.overrides;
  }

  createTreeId(): PrimaryTileTreeId {
    const { disablePolyfaceDecimation } = AppServices.tileAdmin;
    return { type: BatchType.Primary, edges: false, disablePolyfaceDecimation };
  }

  private findOwner(treeId: PrimaryTileTreeId): TileTreeOwner<VarnixTileTree, ModelTreeId> {
    const { id: modelId, is3d, varnix } = this.model;
    return getModelTreeOwner({ modelId, is3d, treeId, isPlanProjection: false }, varnix);
  }
}

/**
 * Adds the references of models that mask others, and extends the range by what they cover in the world.
 * The models must be loaded.
 */
export function collectMaskRefs(
  varnix: VarnixConnection,
  modelIds: Iterable<string>,
  excludedModelIds: ReadonlySet<string> | undefined,
  maskTreeRefs: TileTreeReference[],
  maskRange: Range3d,
  overrides?: FeatureOverrides,
): void {
  for (const modelId of modelIds) {
    if (excludedModelIds?.has(modelId)) continue;
    const loaded = varnix.models.getLoaded(modelId);
    if (!loaded) throw new Error(`The model ${modelId}, which masks others, is not loaded`);
    const model = loaded.asGeometricModel;
    if (!model) continue;
    const reference = new MaskTreeReference(model, overrides);
    maskTreeRefs.push(reference);
    reference.unionFitRange(maskRange);
  }
}
