import { BatchType } from "#common/render/BatchType.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import { RenderMode, type ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import type { PrimaryTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgParams } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { ModelClip } from "./ModelClip.ts";
import type { ModelTreeView, TreeModel } from "./ModelTreeView.ts";
import { getModelMovement, getPartMovements } from "./modelAnimation.ts";
import { getModelTreeOwner, type ModelTreeId, modelTreeSupplier } from "./modelTreeSupplier.ts";
import { getScriptInfoForTreeId } from "./scriptInfo.ts";
import { styleCutFaces } from "./styleCutFaces.ts";
import type { VarnixTileTree } from "./VarnixTileTree.ts";

export interface PrimaryTreeReferenceOptions {
  /** Whether the model is only to colour others. */
  readonly forClassification?: boolean;
  /** The JSON text of a clip that cuts the model open. */
  readonly sectionCut?: string;
}

/** Draws the graphics of a model in a view. */
export class PrimaryTreeReference extends TileTreeReference {
  protected readonly view: ModelTreeView;
  protected readonly model: TreeModel & { readonly varnix: VarnixConnection };
  protected readonly options: PrimaryTreeReferenceOptions;
  private readonly clip = new ModelClip();
  private owner: TileTreeOwner<VarnixTileTree, ModelTreeId>;
  /** Drawn until its successor has its tiles. */
  private previousOwner: TileTreeOwner<VarnixTileTree, ModelTreeId> | undefined;
  private cutFaces: { readonly style: FeatureAppearance; readonly provider: FeatureAppearanceProvider } | undefined;

  constructor(
    view: ModelTreeView,
    model: TreeModel & { readonly varnix: VarnixConnection },
    options: PrimaryTreeReferenceOptions = {},
  ) {
    super();
    this.view = view;
    this.model = model;
    this.options = options;
    this.owner = getModelTreeOwner(this.createTreeId(), model.varnix);
  }

  /** The owner of the tree that fits how the view looks now. */
  override get treeOwner(): TileTreeOwner<VarnixTileTree, ModelTreeId> {
    const id = this.createTreeId();
    if (modelTreeSupplier.compareTileTreeIds(id, this.owner.id) === 0) return this.owner;
    // One that never got its tiles would be coarser than the one before it.
    if (this.owner.tileTree) this.previousOwner ??= this.owner;
    this.owner = getModelTreeOwner(id, this.model.varnix);
    return this.owner;
  }

  protected override findStandIn(): TileTree | undefined {
    return super.findStandIn() ?? this.previousOwner?.tileTree;
  }

  protected override releaseStandIn(): void {
    super.releaseStandIn();
    this.previousOwner = undefined;
  }

  protected override computeTransform(tree: TileTree): Transform {
    const transform = super.computeTransform(tree);
    return getModelMovement(this.view, this.model.id)?.multiplyTransformTransform(transform) ?? transform;
  }

  override createDrawArgParams(context: SceneContext, tree?: TileTree): TileDrawArgParams | undefined {
    const params = super.createDrawArgParams(context, tree);
    const partMovements = getPartMovements(this.view, this.model.id).values();
    return params && { ...params, partMovements };
  }

  protected override getClipVolume(tree: TileTree): RenderClipVolume | undefined {
    return this.clip.getVolume(this.view, this.model.id) ?? super.getClipVolume(tree);
  }

  /** What the backend has cut already keeps its closed faces, which lie on the planes of the clip. */
  protected override getViewFlagOverrides(tree: TileTree): ViewFlagOverrides {
    const overrides = super.getViewFlagOverrides(tree);
    const { treeId } = this.owner.id;
    const isCut = treeId.type === BatchType.Primary && treeId.sectionCut !== undefined && tree === this.owner.tileTree;
    return isCut && this.options.sectionCut === undefined ? { ...overrides, clipVolume: false } : overrides;
  }

  /** The same object as long as the style stays, so that appearances aren't computed for each frame. */
  protected override getAppearanceProvider(tree: TileTree): FeatureAppearanceProvider | undefined {
    const { treeId } = this.owner.id;
    const isCut = treeId.type === BatchType.Primary && treeId.sectionCut !== undefined;
    const style = isCut ? this.view.displayStyle.settings.clipStyle?.cutStyle.appearance : undefined;
    if (!style) return super.getAppearanceProvider(tree);
    if (this.cutFaces?.style !== style) this.cutFaces = { style, provider: styleCutFaces(style) };
    return this.cutFaces.provider;
  }

  /** The backend knows elements where they are in their models. */
  private findClosingClip(): string | undefined {
    const { view, model } = this;
    const isMoved = getModelMovement(view, model.id) !== undefined || getPartMovements(view, model.id).size > 0;
    return isMoved ? undefined : view.closingClip;
  }

  protected createTreeId(): ModelTreeId<PrimaryTileTreeId> {
    const { id: modelId, is3d } = this.model;
    const { forClassification } = this.options;
    const { tileAdmin } = AppServices;
    const { viewFlags } = this.view.displayStyle;
    // Drawings have outlines of their own.
    const showsEdges = viewFlags.showsEdges && (is3d || viewFlags.renderMode !== RenderMode.Wireframe);
    const script = getScriptInfoForTreeId(modelId, this.view.displayStyle.scheduleScriptReference);
    return {
      modelId,
      is3d,
      isPlanProjection: false,
      timeline: script?.timeline,
      treeId: {
        type: BatchType.Primary,
        edges: !forClassification && showsEdges ? tileAdmin.edgeOptions : false,
        animationId: script?.animationId,
        sectionCut: this.options.sectionCut ?? (forClassification ? undefined : this.findClosingClip()),
        disablePolyfaceDecimation: tileAdmin.disablePolyfaceDecimation,
      },
    };
  }
}
