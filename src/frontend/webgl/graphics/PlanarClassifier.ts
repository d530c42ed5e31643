import type { GraphicList } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { PlanarClassifierContent, RenderPlanarClassifier, RenderTextureDrape } from "#frontend/render/Scene.ts";
import { isSameList } from "./isSameList.ts";

/** What is laid over the surfaces of branches from above. Each target draws it onto a map of its own. */
export class PlanarClassifier implements RenderPlanarClassifier, RenderTextureDrape {
  /** Whether it is an image, which has no elements to be told apart. */
  readonly isDrape: boolean;
  private currentContent: PlanarClassifierContent = { graphics: [] };
  private currentVersion = 0;

  constructor(isDrape: boolean) {
    this.isDrape = isDrape;
  }

  get content(): PlanarClassifierContent {
    return this.currentContent;
  }

  /** The elements in the order in which they lie over each other, whatever their heights are. */
  get layers(): readonly GraphicList[] {
    return [this.content.graphics];
  }

  /** Grows with each change of the content. */
  get version(): number {
    return this.currentVersion;
  }

  update(content: PlanarClassifierContent): void {
    const old = this.content;
    this.currentContent = content;
    const isSame =
      content.classifier === old.classifier &&
      isSameList(content.graphics, old.graphics) &&
      isSameList(content.mask?.graphics ?? [], old.mask?.graphics ?? []) &&
      content.mask?.settings === old.mask?.settings;
    if (!isSame) this.currentVersion++;
  }

  /** The maps count to the targets that draw them. */
  collectStatistics(_statistics: RenderMemoryStatistics): void {}

  dispose(): void {
    this.update({ graphics: [] });
  }
}
