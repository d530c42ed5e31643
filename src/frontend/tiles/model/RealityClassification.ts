import type { SpatialClassifiers } from "#common/display/SpatialClassifiers.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { SpatialClassifiersState } from "#frontend/connection/SpatialClassifiersState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { PlanarClassification, type PlanarClassificationSources } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { type ClassifierStyle, ClassifierTreeReference } from "./ClassifierTreeReference.ts";

/**
 * Colours a reality model in one view by the classifier that is in use at the time. The model's reference keeps this,
 * and calls `addToScene` before it adds its own tiles.
 */
export class RealityClassification implements IDisposable {
  private readonly classifiers: SpatialClassifiers;
  private readonly reference: ClassifierTreeReference;
  private readonly planar = new PlanarClassification();

  constructor(classifiers: SpatialClassifiers, varnix: VarnixConnection, style?: ClassifierStyle) {
    this.classifiers = classifiers;
    this.reference = new ClassifierTreeReference(classifiers, varnix, style);
  }

  /** Draws what colours the model; `undefined` without a classifier in use. */
  get activeReference(): TileTreeReference | undefined {
    const settings = this.activeClassifier;
    if (!settings) return undefined;
    const own = "tileTreeReference" in settings ? settings.tileTreeReference : undefined;
    return own instanceof TileTreeReference ? own : this.reference;
  }

  private get activeClassifier() {
    const { classifiers } = this;
    return classifiers instanceof SpatialClassifiersState ? classifiers.activeClassifier : classifiers.active;
  }

  /**
   * @param modelId of the reality model
   * @param mask cuts holes into it
   */
  addToScene(context: SceneContext, modelId: string, mask?: PlanarClassificationSources["mask"]): void {
    const { activeClassifier: settings, activeReference: reference } = this;
    if (!settings?.isVolumeClassifier || !reference) {
      this.planar.addToScene(context, modelId, { classifier: settings && reference && { settings, reference }, mask });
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
