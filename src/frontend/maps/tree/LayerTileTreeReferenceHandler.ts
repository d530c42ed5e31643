import type { BaseLayerSettings } from "#common/display/MapImagerySettings.ts";
import type { MapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createMapLayerTreeReference, type MapLayerTreeReference } from "./createMapLayerTreeReference.ts";

/** Keeps the layers of one map in step with its settings. Only those are made again that changed. */
export class LayerTileTreeReferenceHandler {
  readonly isOverlay: boolean;
  /** The base first if it has pictures, then the other layers from below. Those that can't be shown have an empty place. */
  layerTrees: readonly (MapLayerTreeReference | undefined)[] = [];
  baseImageryLayerIncluded = false;
  /** What is seen where no layer has a picture. */
  baseColor: ColorDef | undefined;
  /** Whether one sees through the base. */
  baseTransparent = false;
  private readonly varnix: VarnixConnection;

  constructor(varnix: VarnixConnection, isOverlay: boolean) {
    this.varnix = varnix;
    this.isOverlay = isOverlay;
  }

  /** Takes the settings of a map. Over the models there is no base. */
  setLayerSettings(base: BaseLayerSettings, layers: readonly MapLayerSettings[]): void {
    const isColor = base instanceof ColorDef;
    this.baseImageryLayerIncluded = !this.isOverlay && !isColor;
    this.baseColor = isColor && !this.isOverlay ? base : undefined;
    this.baseTransparent = !this.isOverlay && (isColor ? base.colors.t : base.transparency) > 0;
    const wanted = this.baseImageryLayerIncluded && !isColor ? [base, ...layers] : layers;
    const known = [...this.layerTrees];
    this.layerTrees = wanted.map((settings, index) => {
      // Wherever it was in the list: a layer that moves keeps its pictures.
      const place = known.findIndex((reference) => reference?.layerSettings.displayMatches(settings));
      const [reference] = place < 0 ? [] : known.splice(place, 1, undefined);
      return reference ?? createMapLayerTreeReference(settings, index, this.varnix);
    });
  }

  /** Returns the layer at a place of the settings' list, which doesn't count the base. */
  getLayerTree(index: number): MapLayerTreeReference | undefined {
    return this.layerTrees[this.baseImageryLayerIncluded ? index + 1 : index];
  }
}
