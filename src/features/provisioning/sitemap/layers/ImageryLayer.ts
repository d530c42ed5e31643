/*
 * Feeds the raster tiles of a map from an imagery source by way of a protocol of its own. A layer
 * registers its source under a new number and writes that number into its tile addresses, from
 * which the handler shared by all maps finds the source again. A line of credits follows the tile
 * in the middle of the view, and the layer hides and removes it together with the tiles.
 */
import { addProtocol, type Map as MapControl } from "maplibre-gl";
import { ImageSource } from "#common/render/ImageSource.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { RasterLayer } from "./RasterLayer.ts";

const protocol = "imagery";

/** What the tiles on all maps come from, by the numbers in their addresses. */
const sources = new Map<string, ImagerySource>();
/**
 * Only counts up, so a late request for a layer that is gone can't reach the source of another.
 */
let lastNumber = 0;

/**
 * Pictures on the ground from the same sources as those of 3D views, with their keys and the servers that people allow. A
 * line at the lower edge of the map says whose they are.
 */
export class ImageryLayer extends RasterLayer {
  private readonly number: string;
  private readonly credits: Credits;

  private constructor(map: ExtendedMap, id: string, zIndex: number, imagery: ImagerySource) {
    addProtocol(protocol, loadTile);
    const number = String(++lastNumber);
    // Must come before the call of super, which adds the source to the map: from then on tiles may
    // be asked for.
    sources.set(number, imagery);
    const { tileSize, minimumZoomLevel: minzoom, maximumZoomLevel: maxzoom } = imagery;
    super(map, id, zIndex, [
      { type: "raster", tiles: [`${protocol}://${number}/{z}/{x}/{y}`], tileSize, minzoom, maxzoom },
    ]);
    this.number = number;
    this.credits = new Credits(map.control, imagery);
  }

  /** Rejects when the service can't answer now. */
  static async create(
    map: ExtendedMap,
    id: string,
    zIndex: number,
    imagery: ImagerySource,
    signal: AbortSignal,
  ): Promise<ImageryLayer> {
    await imagery.initialize?.();
    // The wait may have outlasted the map, and the constructor would add a source to it at once.
    signal.throwIfAborted();
    const layer = new ImageryLayer(map, id, zIndex, imagery);
    // Without this the module would hold on to the source after the map has ended. Deleting again
    // after dispose does nothing.
    signal.addEventListener("abort", () => sources.delete(layer.number), { once: true });
    return layer;
  }

  override setVisible(isVisible: boolean): void {
    super.setVisible(isVisible);
    this.credits.setVisible(isVisible);
  }

  override dispose(): void {
    super.dispose();
    this.credits.dispose();
    // A request that still comes in finds no source and ends like one for a missing picture.
    sources.delete(this.number);
  }
}

async function loadTile({ url }: { readonly url: string }): Promise<{ data: ArrayBuffer | ImageBitmap }> {
  const [number, level, column, row] = url.slice(`${protocol}://`.length).split("/");
  const picture = await sources.get(number)?.loadTile(Number(row), Number(column), Number(level));
  if (picture instanceof ImageBitmap) return { data: picture };
  // The copy has a buffer of just these bytes, even if the data are a view into a larger one. Data
  // that are text count as missing.
  if (picture instanceof ImageSource && typeof picture.data !== "string") return { data: picture.data.slice().buffer };
  // The map shows a coarser tile in place of one that is missing.
  throw Object.assign(new Error(`There is no picture for ${url}`), { status: 404 });
}

/** Names those whose pictures the map shows. */
class Credits {
  private readonly control: MapControl;
  private readonly imagery: ImagerySource;
  private readonly element = document.createElement("p");
  private readonly subscription: { unsubscribe(): void };

  constructor(control: MapControl, imagery: ImagerySource) {
    this.control = control;
    this.imagery = imagery;
    this.element.className = "mapls-credits";
    control.getContainer().append(this.element);
    const update = () => void this.update().catch(UnexpectedErrors.handle);
    this.subscription = control.on("moveend", update);
    // The view that the map already has brings no "moveend", so the first credits are asked for
    // here.
    update();
  }

  setVisible(isVisible: boolean): void {
    this.element.hidden = !isVisible;
    // Moves are ignored while the line is hidden, so its text may be out of date.
    if (isVisible) void this.update().catch(UnexpectedErrors.handle);
  }

  dispose(): void {
    this.subscription.unsubscribe();
    this.element.remove();
  }

  private async update(): Promise<void> {
    if (this.element.hidden) return;
    const cards = document.createElement("table");
    const tile = this.getMiddleTile();
    await this.imagery.addAttributions?.(cards, {}, [tile]);
    // The map may have moved on meanwhile.
    if (tile.key !== this.getMiddleTile().key) return;
    // A heading "Surveyors" and a notice "Level 5" with a line break at its end give three texts.
    // The empty one is dropped, which leaves "Surveyors · Level 5".
    const texts = [...cards.querySelectorAll("h2, p")].flatMap(({ textContent }) => textContent.split("\n"));
    this.element.textContent = texts.filter(Boolean).join(" · ");
  }

  /**
   * Uses the Web Mercator tile scheme, with row 0 in the north. Zoom 4.6 at longitude 0 and
   * latitude 0 is rounded to level 5 with 32 columns, which gives column 16 and row 16.
   */
  private getMiddleTile() {
    const { lng, lat } = this.control.getCenter().wrap();
    const { minimumZoomLevel, maximumZoomLevel } = this.imagery;
    const level = Math.min(Math.max(Math.round(this.control.getZoom()), minimumZoomLevel), maximumZoomLevel);
    const size = 2 ** level;
    const angle = (lat * Math.PI) / 180;
    // Longitude 180 would otherwise give the column after the last one.
    const column = Math.min(Math.floor(((lng + 180) / 360) * size), size - 1);
    const row = Math.floor(((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * size);
    return { level, column, row, key: `${level} ${column} ${row}` };
  }
}
