import type { ImageSource } from "#common/render/ImageSource.ts";
import { Logger } from "#core/logging/Logger.ts";
import { imageElementFromImageSource } from "#frontend/render/TextureLoader.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { imageElementFromUrl } from "#frontend/services/images.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";

/** A small picture that views show at points. Its loading begins at once. */
export class Sprite {
  /** `undefined` until it has arrived, and when it can't be had. */
  image: HTMLImageElement | undefined;
  /** In pixels of the picture. */
  readonly size: Point2d = Point2d.create();
  /** Settles once the picture has arrived, or can't be had. */
  readonly loadPromise: Promise<void>;

  /** @param source the picture, or where it is */
  constructor(source: ImageSource | string) {
    this.loadPromise = this.load(source);
  }

  get isLoaded(): boolean {
    return this.image !== undefined;
  }

  /** From the upper left corner to the middle. */
  get offset(): Point2d {
    return Point2d.create(Math.round(this.size.x) / 2, Math.round(this.size.y / 2));
  }

  private async load(source: ImageSource | string): Promise<void> {
    try {
      const loading = typeof source === "string" ? imageElementFromUrl(source) : imageElementFromImageSource(source);
      const image = await loading;
      this.size.set(image.naturalWidth, image.naturalHeight);
      this.image = image;
    } catch (error) {
      Logger.logError(`${FrontendLoggerCategory.Package}.sprites`, error);
    }
  }
}

const spritesByUrl = new Map<string, Sprite>();

/** The sprites of the page, each loaded once. */
export const IconSprites = {
  getSpriteFromUrl(url: string): Sprite {
    let sprite = spritesByUrl.get(url);
    if (!sprite) {
      sprite = new Sprite(url);
      spritesByUrl.set(url, sprite);
    }
    return sprite;
  },

  emptyAll(): void {
    spritesByUrl.clear();
  },
};
