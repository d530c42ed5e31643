import {
  PlanarClipMaskMode,
  PlanarClipMaskPriority,
  type PlanarClipMaskSettings,
} from "#common/display/PlanarClipMaskSettings.ts";
import { SpatialClassifiers } from "#common/display/SpatialClassifiers.ts";
import { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { collectMaskRefs } from "#frontend/tiles/model/MaskTreeReference.ts";
import { RealityClassification } from "#frontend/tiles/model/RealityClassification.ts";
import type { PlanarClassificationSources } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { type TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { RealityModelReference, RealityModelReferenceProps } from "#frontend/view/mapServices.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { LayerTileTreeHandler } from "./LayerTileTreeHandler.ts";

/** What all reality models have in common: their look, and other models that colour them or cut holes into them. */
export abstract class RealityReference extends TileTreeReference implements RealityModelReference {
  abstract readonly modelId: Id64String;
  readonly name: string;
  protected readonly props: RealityModelReferenceProps;
  protected readonly classification: RealityClassification;
  private readonly layerHandler: LayerTileTreeHandler;
  /** The masking models, by the settings that name them. */
  private maskedBy: { readonly settings: PlanarClipMaskSettings; readonly references: TileTreeReference[] } | undefined;

  constructor(props: RealityModelReferenceProps) {
    super();
    this.props = props;
    this.name = props.name;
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
    if (this.treeOwner.tileTree) this.classification.addToScene(context, this.modelId, this.findMask(context));
    super.addToScene(context);
  }

  override createDrawArgs(context: SceneContext): TileDrawArgs | undefined {
    const args = super.createDrawArgs(context);
    if (!args) return undefined;
    args.graphics.realityModelDisplaySettings = this.props.getDisplaySettings();
    args.secondaryClassifiers = this.layerHandler.collectLayers(context, this.modelId);
    return args;
  }

  protected override getAppearanceProvider(): FeatureAppearanceProvider | undefined {
    const overrides = this.props.getAppearanceOverrides?.();
    return overrides && FeatureAppearanceProvider.supplement((appearance) => overrides.extendAppearance(appearance));
  }

  private findMask({ viewport }: SceneContext): PlanarClassificationSources["mask"] {
    const settings = this.props.getPlanarClipMask?.();
    if (!settings?.isValid) return undefined;
    if (settings.mode === PlanarClipMaskMode.Priority) {
      const priority = settings.priority ?? this.planarClipMaskPriority;
      const others = [...(viewport.getTileTreeRefs?.() ?? [])];
      const references = others.filter((other) => other !== this && other.planarClipMaskPriority > priority);
      return { settings, references };
    }
    if (this.maskedBy?.settings !== settings) {
      const { varnix } = this.props;
      const modelIds = [...(settings.modelIds ?? [])];
      // They are loaded with the tree; until then there is no mask.
      if (varnix.models.filterLoaded(new Set(modelIds))) return undefined;
      this.maskedBy = { settings, references: [] };
      collectMaskRefs(varnix, modelIds, undefined, this.maskedBy.references, Range3d.createNull());
    }
    return this.maskedBy;
  }

  override canSupplyToolTip(hit: TileHit): boolean {
    return this.classification.activeReference?.canSupplyToolTip(hit) === true;
  }

  override async getToolTip(hit: TileHit): Promise<HTMLElement | string | undefined> {
    return this.classification.activeReference?.getToolTip(hit);
  }
}
