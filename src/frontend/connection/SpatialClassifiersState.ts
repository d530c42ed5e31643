import { type SpatialClassifier, SpatialClassifiers } from "#common/display/SpatialClassifiers.ts";

/** A classifier whose elements come from a tile tree of their own. It is never saved. */
export interface DynamicSpatialClassifier extends SpatialClassifier {
  readonly tileTreeReference: object;
}

/** The classifiers of a reality model. One of them colours it at a time. */
export class SpatialClassifiersState extends SpatialClassifiers {
  private dynamic: DynamicSpatialClassifier | undefined;

  get activeClassifier(): SpatialClassifier | DynamicSpatialClassifier | undefined {
    return this.dynamic ?? this.active;
  }

  /** `undefined` for none. */
  set activeClassifier(classifier: SpatialClassifier | DynamicSpatialClassifier | undefined) {
    if (classifier === this.activeClassifier) return;
    this.dynamic = classifier && "tileTreeReference" in classifier ? classifier : undefined;
    if (!this.dynamic) this.setActive(classifier);
  }
}
