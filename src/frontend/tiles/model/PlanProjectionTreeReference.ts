import type { PlanProjectionSettings } from "#common/display/PlanProjectionSettings.ts";
import { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import type { PrimaryTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { ModelTreeId } from "./modelTreeSupplier.ts";
import { PrimaryTreeReference } from "./PrimaryTreeReference.ts";

/** Draws a model as a plan: at one height, translucent or over all else, as the display style says. */
export class PlanProjectionTreeReference extends PrimaryTreeReference {
  private fading: { readonly transparency: number; readonly provider: FeatureAppearanceProvider } | undefined;

  private get settings(): Partial<PlanProjectionSettings> {
    return this.view.displayStyle.settings.planProjectionSettings?.get(this.model.id) ?? {};
  }

  override get castsShadows(): boolean {
    return false;
  }

  override draw(args: TileDrawArgs): void {
    const { context } = args;
    if (this.settings.overlay) context.withLayer("overlay", () => super.draw(args));
    else super.draw(args);
  }

  protected override createTreeId(): ModelTreeId<PrimaryTileTreeId> {
    const id = super.createTreeId();
    const { enforceDisplayPriority } = this.settings;
    return { ...id, isPlanProjection: true, treeId: { ...id.treeId, enforceDisplayPriority } };
  }

  protected override computeTransform(tree: TileTree): Transform {
    const transform = super.computeTransform(tree);
    const { elevation } = this.settings;
    if (elevation === undefined) return transform;
    // The plan's own height varies with its elements: their middle goes to the elevation.
    const middle = transform.multiplyRange(tree.contentRange ?? tree.range).center;
    transform.origin.z += elevation - middle.z;
    return transform;
  }

  /** The same object as long as the transparency stays, so that appearances aren't computed for each frame. */
  protected override getAppearanceProvider(_tree: TileTree): FeatureAppearanceProvider | undefined {
    const { transparency = 0 } = this.settings;
    if (transparency <= 0) return undefined;
    if (this.fading?.transparency !== transparency) {
      const provider = FeatureAppearanceProvider.supplement((appearance) =>
        appearance.clone({ transparency: Math.max(appearance.transparency ?? 0, transparency) }),
      );
      this.fading = { transparency, provider };
    }
    return this.fading.provider;
  }
}
