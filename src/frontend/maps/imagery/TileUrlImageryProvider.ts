import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { createMapLayerFormat } from "./ImageryMapLayerFormat.ts";
import { MapLayerImageryProvider } from "./MapLayerImageryProvider.ts";
import { MapLayerSourceStatus, type MapLayerSourceValidation } from "./MapLayerSource.ts";

const variables = ["{level}", "{column}", "{row}"];

/** Gets tiles from a server that has each at an address of its own, by level, column and row. */
export class TileUrlImageryProvider extends MapLayerImageryProvider {
  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
  }

  /** An address needs places for all three numbers, after its beginning. */
  static validateUrlTemplate(template: string): MapLayerSourceValidation {
    const isValid = variables.every((variable) => template.indexOf(variable) > 0);
    return { status: isValid ? MapLayerSourceStatus.Valid : MapLayerSourceStatus.InvalidUrl };
  }

  /** An address without places for the numbers is that of a folder. */
  async constructUrl(row: number, column: number, level: number): Promise<string> {
    let template = this._settings.url;
    if (TileUrlImageryProvider.validateUrlTemplate(template).status !== MapLayerSourceStatus.Valid)
      template = `${template.replace(/\/$/, "")}/{level}/{column}/{row}.png`;
    const url = template
      .replace("{level}", String(level))
      .replace("{column}", String(column))
      .replace("{row}", String(row));
    return this.appendCustomParams(url);
  }
}

export const TileUrlMapLayerFormat = createMapLayerFormat({
  formatId: "TileURL",
  validate: async ({ source }) => TileUrlImageryProvider.validateUrlTemplate(source.url),
  createImageryProvider: (settings) => new TileUrlImageryProvider(settings),
});
