import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { PlanarClassifierContent, RenderPlanarClassifier, RenderTextureDrape } from "#frontend/render/Scene.ts";
import { isSameList } from "./isSameList.ts";

/** What is laid over the surfaces of branches from above. Each target draws it onto a map of its own. */
export class PlanarClassifier implements RenderPlanarClassifier, RenderTextureDrape {
  /** Whether it is an image, which has no elements to be told apart. */
  readonly isDrape: boolean;
  content: PlanarClassifierContent = { graphics: [] };
  /** Grows with each change of the content. */
  version = 0;

  constructor(isDrape: boolean) {
    this.isDrape = isDrape;
  }

  update(content: PlanarClassifierContent): void {
    const old = this.content;
    this.content = content;
    const isSame =
      content.classifier === old.classifier &&
      isSameList(content.graphics, old.graphics) &&
      isSameList(content.mask?.graphics ?? [], old.mask?.graphics ?? []) &&
      content.mask?.settings === old.mask?.settings;
    if (!isSame) this.version++;
  }

  /** The maps count to the targets that draw them. */
  collectStatistics(_statistics: RenderMemoryStatistics): void {}

  dispose(): void {
    this.update({ graphics: [] });
  }
}
