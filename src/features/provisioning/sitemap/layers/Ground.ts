/*
 * Builds the bottom of the map from three parts that take over from each other between zoom 9 and
 * 10. The background turns from water to land there, while the outlines of the world fade out and
 * the grid comes in. The background is in the first style, the constructor adds the grid, and the
 * outlines follow once they are loaded. `setColors` works before and after that, because the
 * latest colours are kept for layers still to come.
 */
import type { ExpressionSpecification, StyleSpecification } from "maplibre-gl";
import { loadWorldOutlines } from "#common/geo/worldOutlines.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { createGrid } from "./createGrid.ts";
import type { MapColors } from "./readMapColors.ts";

/** From here on the outlines of the world are too coarse: all is land, with a grid. */
const nearZoom = 9;

/** Returns what a map begins with. */
export function createGroundStyle(colors: MapColors): StyleSpecification {
  const paint = { "background-color": getBackground(colors) };
  return { version: 8, sources: {}, layers: [{ id: "background", type: "background", paint }] };
}

/** What lies under all layers: land and sea, countries, and a grid of metres near the ground. */
export class Ground {
  private readonly map: ExtendedMap;
  private colors: MapColors;

  /** The signal ends all work, as the map is gone then. */
  constructor(map: ExtendedMap, colors: MapColors, signal: AbortSignal) {
    this.map = map;
    this.colors = colors;
    // Has to come before the outlines, which are put in below the layer that follows the
    // background.
    this.addGrid();
    const { control } = map;
    const addWorldOnce = () => {
      // Above zoom 10 the outlines wouldn't show, so they aren't loaded yet.
      if (control.getZoom() > nearZoom + 1) return;
      // Taken off before loading starts, so that zooming meanwhile doesn't start it again. A load
      // that fails isn't repeated.
      control.off("zoom", addWorldOnce);
      this.addWorld(signal).catch(UnexpectedErrors.handle);
    };
    // Registered before the direct call: if the map is already far enough out, that call takes the
    // listener off again. The other way round it would stay and load twice.
    control.on("zoom", addWorldOnce);
    addWorldOnce();
  }

  setColors(colors: MapColors): void {
    this.colors = colors;
    const { control } = this.map;
    control.setPaintProperty("background", "background-color", getBackground(colors));
    control.setPaintProperty("grid", "line-color", colors.grid);
    // `addWorld` adds this layer last, so if it is there, land and borders are too.
    if (!control.getLayer("countries")) return;
    control.setPaintProperty("land", "fill-color", colors.land);
    control.setPaintProperty("borders", "line-color", colors.border);
    control.setPaintProperty("countries", "text-color", colors.label);
    control.setPaintProperty("countries", "text-halo-color", colors.land);
  }

  /** Adds the outlines of the world. They are loaded when somebody first sees so much of it. */
  private async addWorld(signal: AbortSignal): Promise<void> {
    const { land, borders, countries } = await loadWorldOutlines();
    // The map may have gone while the outlines were loading.
    if (signal.aborted) return;
    const { control } = this.map;
    const add = (id: string, features: readonly GeoJSON.Feature[], maxzoom: number) =>
      control.addSource(id, { type: "geojson", data: { type: "FeatureCollection", features: [...features] }, maxzoom });
    // The last argument is the highest zoom that tiles are made for; beyond it the map enlarges
    // those.
    add("land", [toFeature({ type: "MultiPolygon", coordinates: land.map(copyRings) })], 6);
    add("borders", [toFeature({ type: "MultiLineString", coordinates: copyRings(borders) })], 6);
    const names = new Intl.DisplayNames(getTextLocale() ?? "en", { type: "region" });
    // The rank is the place in the list. As the sort key it lets earlier countries take their
    // space first where names collide.
    add(
      "countries",
      countries.map(({ name, code, place }, rank) =>
        toFeature({ type: "Point", coordinates: [...place] }, { name: translateCountry(names, code) ?? name, rank }),
      ),
      3,
    );
    const maxzoom = nearZoom + 1;
    // Entry 0 is the background, so this is the lowest layer above it. Adding each layer before it
    // keeps them under the rest, in the order land, borders, countries.
    const first = control.getLayersOrder()[1];
    // Full at zoom 9, half at 9.5 and gone at 10, where `maxzoom` hides land and borders
    // altogether.
    const fade: ExpressionSpecification = ["interpolate", ["linear"], ["zoom"], nearZoom, 1, nearZoom + 1, 0];
    control.addLayer({ id: "land", type: "fill", source: "land", maxzoom, paint: { "fill-opacity": fade } }, first);
    control.addLayer(
      { id: "borders", type: "line", source: "borders", maxzoom, paint: { "line-opacity": fade } },
      first,
    );
    control.addLayer(
      {
        id: "countries",
        type: "symbol",
        source: "countries",
        maxzoom: 7,
        layout: {
          "text-field": ["get", "name"],
          "text-font": ["Inter Variable", "sans-serif"],
          "text-size": 12,
          "text-max-width": 7,
          "symbol-sort-key": ["get", "rank"],
        },
        paint: { "text-halo-width": 1.5 },
      },
      first,
    );
    // The layers above were added without colours. This fills them in, with the latest ones if
    // they changed during loading.
    this.setColors(this.colors);
  }

  private addGrid(): void {
    const { control } = this.map;
    const source = this.map.addSource("grid");
    control.addLayer({
      id: "grid",
      type: "line",
      source: "grid",
      minzoom: nearZoom,
      paint: { "line-color": this.colors.grid, "line-width": ["case", ["get", "isMain"], 1.5, 0.75] },
    });
    let drawn = "";
    const update = () => {
      // The layer's `minzoom` hides the grid below this, so there is nothing to work out.
      if (control.getZoom() < nearZoom) return;
      const grid = createGrid(control.getBounds().toArray().flat(), control.getZoom());
      // A move that leads to the same grid doesn't send its data to the map again.
      if (grid.key === drawn) return;
      drawn = grid.key;
      void source.setData(grid.features);
    };
    control.on("moveend", update);
    // Draws the first grid at once, as `moveend` comes only after a move.
    update();
  }
}

/**
 * Mirrors the fade of the outlines: at zoom 9.5 the colour is halfway between water and land.
 */
function getBackground({ water, land }: MapColors): ExpressionSpecification {
  return ["interpolate", ["linear"], ["zoom"], nearZoom, water, nearZoom + 1, land];
}

function translateCountry(names: Intl.DisplayNames, code: string | undefined): string | undefined {
  // Parsing `und-de` gives the region `DE`, in the form that `names.of` takes. Without a code the
  // result is `undefined`, and the caller keeps the name from the data.
  const region = code && new Intl.Locale(`und-${code}`).region;
  return region && names.of(region);
}

function toFeature(geometry: GeoJSON.Geometry, properties: GeoJSON.GeoJsonProperties = null): GeoJSON.Feature {
  return { type: "Feature", properties, geometry };
}

/** The map control's types want lists that can be written. */
function copyRings(rings: readonly (readonly (readonly [number, number])[])[]): GeoJSON.Position[][] {
  // Only the type changes: these are the same lists, not copies, so writing to them would change
  // the loaded outlines.
  return rings as unknown as GeoJSON.Position[][];
}
