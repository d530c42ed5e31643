/*
 * Turns the visible model layers of a display style into planar classifiers for one target,
 * reality data or ground. Each call of `collectLayers` takes over the models it still needs from
 * the call before, makes new ones, adds them to the scene and disposes of the rest. The `models`
 * map is the state that links one call to the next.
 */
import { ModelMapLayerDrapeTarget, ModelMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import {
  SpatialClassifier,
  SpatialClassifierInsideDisplay,
  SpatialClassifierOutsideDisplay,
} from "#common/display/SpatialClassifiers.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderPlanarClassifier } from "#frontend/render/Scene.ts";
import { ClassifierTreeReference } from "#frontend/tiles/model/ClassifierTreeReference.ts";
import { PlanarClassification } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";

interface DrapedModel {
  /**
   * The same object that `reference` gets as its active classifier.
   */
  readonly settings: SpatialClassifier;
  readonly reference: ClassifierTreeReference;
  readonly classification: PlanarClassification;
}

/** Lays the models over a reality model, or over the ground, that its view has as layers for them. */
export class LayerTileTreeHandler {
  private readonly varnix: VarnixConnection;
  private readonly style: DisplayStyleState;
  private readonly target: ModelMapLayerDrapeTarget;
  /**
   * What the latest call of `collectLayers` used, by the id of the model.
   */
  private models = new Map<Id64String, DrapedModel>();

  constructor(
    varnix: VarnixConnection,
    style: DisplayStyleState,
    target: ModelMapLayerDrapeTarget = ModelMapLayerDrapeTarget.RealityData,
  ) {
    this.varnix = varnix;
    this.style = style;
    this.target = target;
  }

  /** Returns what colours the reality model, by the places of the layers in their list; `undefined` without any. */
  collectLayers(context: SceneContext, realityModelId: Id64String): Map<number, RenderPlanarClassifier> | undefined {
    const layers = this.style.getMapLayers(false).filter((layer) => isDraped(layer, this.target));
    const models = new Map<Id64String, DrapedModel>();
    const classifiers = new Map<number, RenderPlanarClassifier>();
    // Places are counted after filtering: of a picture, model A and model B, A gets 0 and B gets
    // 1.
    for (const [index, { modelId }] of layers.entries()) {
      const model = this.models.get(modelId) ?? this.createModel(modelId);
      models.set(modelId, model);
      // Holds both ids, so that one model laid over two reality models gets a classifier for each.
      const key = `maplayer-${realityModelId}-${modelId}`;
      model.classification.addToScene(context, key, { classifier: model });
      const classifier = context.getPlanarClassifierForModel(key);
      // A layer without a classifier leaves a gap, and those after it keep their places.
      if (classifier) classifiers.set(index, classifier);
    }
    // Comes after the loop, when it is known which models are still wanted. Hiding a layer thus
    // frees its classification, and showing it again makes a new one.
    for (const [id, { classification }] of this.models) if (!models.has(id)) classification.dispose();
    this.models = models;
    return classifiers.size > 0 ? classifiers : undefined;
  }

  private createModel(modelId: Id64String): DrapedModel {
    const inside = SpatialClassifierInsideDisplay.ElementColor;
    // Colours what is inside by the model's elements and keeps what is outside visible, so the
    // surface around them doesn't vanish.
    const settings = new SpatialClassifier(modelId, "", { inside, outside: SpatialClassifierOutsideDisplay.On });
    const reference = new ClassifierTreeReference({ active: settings }, this.varnix, this.style);
    return { settings, reference, classification: new PlanarClassification() };
  }
}

function isDraped(layer: object, target: ModelMapLayerDrapeTarget): layer is ModelMapLayerSettings {
  // Compares the target too, so a layer meant for the ground isn't also laid over reality models.
  return layer instanceof ModelMapLayerSettings && layer.visible && layer.drapeTarget === target;
}
