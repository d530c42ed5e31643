import type { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderPlanarClassifier } from "#frontend/render/Scene.ts";
import { GraphicsCollectorDrawArgs } from "./GraphicsCollectorDrawArgs.ts";
import type { SceneContext } from "./SceneContext.ts";
import type { TileTreeReference } from "./TileTreeReference.ts";

/** What tells the parts of a ground or a reality model apart, and what cuts holes into it. */
export interface PlanarClassificationSources {
  readonly classifier?: {
    readonly settings: SpatialClassifier;
    readonly reference: TileTreeReference;
  };
  readonly mask?: {
    readonly settings: PlanarClipMaskSettings;
    readonly references: readonly TileTreeReference[];
  };
}

/**
 * Colours a ground or a reality model in one view by the tiles of other models that lie above and below it. Its
 * reference keeps this, and calls `addToScene` before it adds its own tiles:
 *
 *     this.classification.addToScene(context, tree.modelId, { classifier: { settings, reference } });
 *     super.addToScene(context);
 */
export class PlanarClassification implements IDisposable {
  private classifier: RenderPlanarClassifier | undefined;

  /** @param modelId of the tree that is classified */
  addToScene(context: SceneContext, modelId: string, { classifier, mask }: PlanarClassificationSources): void {
    if (!classifier && !mask) {
      this.dispose();
      return;
    }
    this.classifier ??= context.renderSystem.createPlanarClassifier();
    if (!this.classifier) return;
    const collect = (references: readonly TileTreeReference[]) =>
      references.flatMap((reference) => collectGraphics(context, reference));
    this.classifier.update({
      classifier: classifier?.settings,
      graphics: classifier ? collect([classifier.reference]) : [],
      mask: mask && { graphics: collect(mask.references), settings: mask.settings },
    });
    context.addPlanarClassifier(modelId, this.classifier);
  }

  dispose(): void {
    this.classifier?.dispose();
    this.classifier = undefined;
  }
}

/** Returns what a reference draws above and below all that the view shows. Asks for tiles that are missing. */
export function collectGraphics(context: SceneContext, reference: TileTreeReference): RenderGraphic[] {
  const { viewport } = context;
  const graphics: RenderGraphic[] = [];
  const column = viewport.getWorldFrustum();
  const { low, high } = column.toRange();
  const content = reference.computeWorldContentRange();
  const volume = {
    low: { ...low, z: Math.min(low.z, content.low.z) },
    high: { ...high, z: Math.max(high.z, content.high.z) },
  };
  column.initFromRange(volume);
  const collector = { addGraphic: (graphic: RenderGraphic) => void graphics.push(graphic) };
  const planes = FrustumPlanes.fromFrustum(column);
  const args = GraphicsCollectorDrawArgs.create(context, collector, reference, planes, viewport.worldToViewMap);
  if (args) reference.draw(args);
  return graphics;
}
