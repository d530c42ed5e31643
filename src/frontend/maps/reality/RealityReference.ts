/*
 * Adds to a tile tree reference what reality models share: masks, classification by other models,
 * layers and display settings. `addToScene` looks up the mask and hands it to the classification
 * before the tiles themselves are added, and `createDrawArgs` completes the arguments for drawing
 * them. Tooltips are left to the active classifier. Subclasses supply the model id.
 */
import { PlanarClipMaskPriority } from "#common/display/PlanarClipMaskSettings.ts";
import { SpatialClassifiers } from "#common/display/SpatialClassifiers.ts";
import { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { MaskingModels } from "#frontend/tiles/model/MaskingModels.ts";
import { RealityClassification } from "#frontend/tiles/model/RealityClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { type TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { RealityModelReference, RealityModelReferenceProps } from "#frontend/view/mapServices.ts";
import { LayerTileTreeHandler } from "./LayerTileTreeHandler.ts";

/** What all reality models have in common: their look, and other models that colour them or cut holes into them. */
export abstract class RealityReference extends TileTreeReference implements RealityModelReference {
  /**
   * May not be set yet while the constructor below runs, so it is read in the later calls and not
   * there.
   */
  abstract readonly modelId: Id64String;
  readonly name: string;
  protected readonly props: RealityModelReferenceProps;
  protected readonly classification: RealityClassification;
  private readonly layerHandler: LayerTileTreeHandler;
  private readonly maskingModels: MaskingModels;

  constructor(props: RealityModelReferenceProps) {
    super();
    this.props = props;
    this.name = props.name;
    this.maskingModels = new MaskingModels(this, props.varnix);
    // An empty set stands in for missing classifiers, so `classification` exists for every model.
    const classifiers = props.classifiers ?? new SpatialClassifiers({});
    this.layerHandler = new LayerTileTreeHandler(props.varnix, props.displayStyle);
    this.classification = new RealityClassification(classifiers, props.varnix, props.displayStyle);
  }

  override get castsShadows(): boolean {
    return false;
  }

  override get planarClipMaskPriority(): number {
    return PlanarClipMaskPriority.RealityModel;
  }

  override addToScene(context: SceneContext): void {
    // The mask is asked for at each call, so a changed one takes effect with the next scene.
    const mask = this.maskingModels.find(context, this.props.getPlanarClipMask?.());
    // Classification waits until the tree has loaded, while the base class is called in either
    // case.
    if (this.treeOwner.tileTree) this.classification.addToScene(context, this.modelId, mask);
    super.addToScene(context);
  }

  override createDrawArgs(context: SceneContext): TileDrawArgs | undefined {
    const args = super.createDrawArgs(context);
    if (!args) return undefined;
    // Read anew for each set of arguments, so changed settings need no new reference.
    args.graphics.realityModelDisplaySettings = this.props.getDisplaySettings();
    args.secondaryClassifiers = this.layerHandler.collectLayers(context, this.modelId);
    return args;
  }

  protected override getAppearanceProvider(): FeatureAppearanceProvider | undefined {
    const overrides = this.props.getAppearanceOverrides?.();
    // Without overrides the result is `undefined`, and no provider is made.
    return overrides && FeatureAppearanceProvider.supplement((appearance) => overrides.extendAppearance(appearance));
  }

  /**
   * The comparison turns the `undefined` of a missing active classifier into `false`.
   */
  override canSupplyToolTip(hit: TileHit): boolean {
    return this.classification.activeReference?.canSupplyToolTip(hit) === true;
  }

  override async getToolTip(hit: TileHit): Promise<HTMLElement | string | undefined> {
    return this.classification.activeReference?.getToolTip(hit);
  }
}
