import {
  SpatialClassifier,
  SpatialClassifierInsideDisplay,
  SpatialClassifierOutsideDisplay,
} from "#common/display/SpatialClassifiers.ts";
import type { GraphicList } from "#frontend/render/RenderGraphic.ts";
import type { PlanarClassifierContent } from "#frontend/render/Scene.ts";
import { PlanarClassifier } from "./PlanarClassifier.ts";

/** Elements in their own colours, and the surface around them as it is. */
const plainClassifier = new SpatialClassifier("0", "", {
  inside: SpatialClassifierInsideDisplay.ElementColor,
  outside: SpatialClassifierOutsideDisplay.On,
});

const known = new WeakMap<PlanarClassifier, LayeredClassifier[]>();

/** Several classifiers of one surface, the lowest layer first. The first one says how the surface looks. */
export class LayeredClassifier extends PlanarClassifier {
  private readonly parts: readonly PlanarClassifier[];

  private constructor(parts: readonly PlanarClassifier[]) {
    super(false);
    this.parts = parts;
  }

  /** Returns the same object for the same classifiers, so that targets keep what they have drawn of them. */
  static find(parts: readonly PlanarClassifier[]): PlanarClassifier | undefined {
    if (parts.length < 2) return parts[0];
    const candidates = known.get(parts[0]) ?? [];
    const found = candidates.find(
      (other) => other.parts.length === parts.length && other.parts.every((part, i) => part === parts[i]),
    );
    if (found) return found;
    const layered = new LayeredClassifier(parts);
    known.set(parts[0], [...candidates, layered]);
    return layered;
  }

  override get content(): PlanarClassifierContent {
    const { parts } = this;
    return {
      // Each draw reads the rest, but not these.
      get graphics() {
        return parts.flatMap(({ content }) => content.graphics);
      },
      classifier: parts.find(({ content }) => content.classifier)?.content.classifier ?? plainClassifier,
      mask: parts.find(({ content }) => content.mask)?.content.mask,
    };
  }

  override get layers(): readonly GraphicList[] {
    return this.parts.flatMap(({ layers }) => layers);
  }

  override get version(): number {
    return this.parts.reduce((sum, { version }) => sum + version, 0);
  }
}
