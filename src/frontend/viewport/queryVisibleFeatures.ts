import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { PixelSelector } from "#frontend/render/Pixel.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { Viewport } from "./Viewport.ts";

/** Something that is to be seen in a viewport. */
export interface VisibleFeature {
  readonly elementId: Id64String;
  readonly subCategoryId: Id64String;
  readonly geometryClass: GeometryClass;
  readonly modelId: Id64String;
  /** The connection that it comes from. */
  readonly varnix: object;
}

export interface QueryScreenFeaturesOptions {
  readonly source: "screen";
  /** In CSS pixels; the whole viewport unless given. */
  readonly rect?: ViewRect;
  /** Also what tools can't pick. */
  readonly includeNonLocatable?: boolean;
}

export interface QueryTileFeaturesOptions {
  readonly source: "tiles";
  /** Also what tools can't pick. */
  readonly includeNonLocatable?: boolean;
}

/** The features can be iterated only until the callback returns. One that covers several pixels comes several times. */
export type QueryVisibleFeaturesCallback = (features: Iterable<VisibleFeature>) => void;

/**
 * Calls back with the features that the pixels of a viewport show, or with all that its tiles hold: also what is hidden
 * behind others.
 */
export function queryVisibleFeatures(
  viewport: Viewport,
  options: QueryScreenFeaturesOptions | QueryTileFeaturesOptions,
  callback: QueryVisibleFeaturesCallback,
): void {
  if (options.source === "screen") queryScreenFeatures(viewport, options, callback);
  else callWhileValid(callback, () => readTileFeatures(viewport, options.includeNonLocatable === true));
}

function* readTileFeatures(viewport: Viewport, includeNonLocatable: boolean): Iterable<VisibleFeature> {
  for (const { varnix = viewport.varnix, ...feature } of viewport.target.getSceneFeatures(includeNonLocatable)) {
    yield { ...feature, varnix };
  }
}

function queryScreenFeatures(
  viewport: Viewport,
  { rect = viewport.viewRect, includeNonLocatable = false }: QueryScreenFeaturesOptions,
  callback: QueryVisibleFeaturesCallback,
): void {
  const toDevice = (cssPixels: number) => viewport.cssPixelsToDevicePixels(cssPixels);
  const [left, top, right, bottom] = [rect.left, rect.top, rect.right, rect.bottom].map(toDevice);
  viewport.readPixels({
    rect,
    selector: PixelSelector.Feature,
    excludeNonLocatable: !includeNonLocatable,
    receiver(pixels) {
      callWhileValid(callback, function* () {
        if (!pixels) return;
        for (let x = left; x < right; x++)
          for (let y = top; y < bottom; y++) {
            const { feature, modelId, varnix = viewport.varnix } = pixels.getPixel(x, y);
            if (feature && modelId !== undefined) yield { ...feature, modelId, varnix };
          }
      });
    },
  });
}

/** Hands features to the callback that can't be read any more once it has returned. */
function callWhileValid(callback: QueryVisibleFeaturesCallback, read: () => Iterable<VisibleFeature>): void {
  let isValid = true;
  const features: Iterable<VisibleFeature> = {
    *[Symbol.iterator]() {
      if (!isValid) throw new Error(expiredMessage);
      for (const feature of read()) {
        yield feature;
        if (!isValid) throw new Error(expiredMessage);
      }
    },
  };
  try {
    callback(features);
  } finally {
    isValid = false;
  }
}

const expiredMessage =
  "The iterable supplied to QueryVisibleFeaturesCallback is valid only for the duration of the callback.";
