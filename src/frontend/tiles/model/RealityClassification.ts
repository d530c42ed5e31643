import type { IDisposable } from "#core/disposal/dispose.ts";
import type { SpatialClassifiersState } from "#frontend/connection/SpatialClassifiersState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { PlanarClassification, type PlanarClassificationSources } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { type ClassifierStyle, ClassifierTreeReference } from "./ClassifierTreeReference.ts";

/**
 * Has one view colour a reality model by the classifier that is in use at the time. The model's reference keeps this, and
 * calls `addToScene` before it adds its own tiles.
 */
export class RealityClassification implements IDisposable {
  private readonly classifiers: SpatialClassifiersState;
  private readonly reference: ClassifierTreeReference;
  private readonly planar = new PlanarClassification();

  constructor(classifiers: SpatialClassifiersState, varnix: VarnixConnection, style?: ClassifierStyle) {
    this.classifiers = classifiers;
    this.reference = new ClassifierTreeReference(classifiers, varnix, style);
  }

  /**
   * @param modelId of the reality model
   * @param mask cuts holes into it
   */
  addToScene(context: SceneContext, modelId: string, mask?: PlanarClassificationSources["mask"]): void {
    const settings = this.classifiers.activeClassifier;
    const own = settings && "tileTreeReference" in settings ? settings.tileTreeReference : undefined;
    const reference = own instanceof TileTreeReference ? own : this.reference;
    if (!settings?.isVolumeClassifier) {
      this.planar.addToScene(context, modelId, { classifier: settings && { settings, reference }, mask });
      return;
    }
    this.planar.addToScene(context, modelId, { mask });
    // Its bodies are graphics of the scene like any others; the scene says what they are for.
    context.scene.volumeClassifier = { classifier: settings, modelId: settings.modelId };
    reference.addToScene(context);
  }

  dispose(): void {
    this.planar.dispose();
  }
}
