import type { WeatherOptions } from "#clients/site/siteRecords.ts";
import type { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";
import { readFrames, type WeatherFrame } from "./frames.ts";

/** The opacity of the weather when it is set to full: the map below has to be seen, too. */
const defaultOpacity = 0.7;

/** Shows one frame of the weather at a time. Others stay loaded, so that the animation doesn't flicker. */
export class WeatherLayer implements MapLayer {
  private readonly map: ExtendedMap;
  private readonly zIndex: number;
  private frames: readonly WeatherFrame[] = [];
  private shown = -1;
  private isVisible = true;
  private opacity = 1;

  constructor(map: ExtendedMap, zIndex: number) {
    this.map = map;
    this.zIndex = zIndex;
  }

  /** Takes the place of what was shown, as after another kind of weather was chosen. */
  setOptions({ animationUrls }: Pick<WeatherOptions, "animationUrls">): void {
    this.dispose();
    this.frames = readFrames(animationUrls);
  }

  /** Shows the latest frame that has begun by this time. */
  showTime(time: number): void {
    const index = Math.max(
      this.frames.findLastIndex(({ start }) => start <= time),
      0,
    );
    if (index === this.shown || !this.frames[index]) return;
    const { control } = this.map;
    const id = getFrameId(index);
    if (!control.getSource(id)) {
      control.addSource(id, { type: "raster", tiles: [this.frames[index].address], tileSize: 256, maxzoom: 10 });
      this.map.addLayer({ id, type: "raster", source: id, paint: { "raster-fade-duration": 0 } }, this.zIndex);
    }
    const before = this.shown;
    this.shown = index;
    for (const frame of [before, index]) this.update(frame);
  }

  setVisible(isVisible: boolean): void {
    this.isVisible = isVisible;
    for (const index of this.frames.keys()) this.update(index);
  }

  setOpacity(opacity: number): void {
    this.opacity = opacity;
    this.update(this.shown);
  }

  dispose(): void {
    for (const index of this.frames.keys()) this.map.remove(getFrameId(index), [getFrameId(index)]);
    this.frames = [];
    this.shown = -1;
  }

  private update(index: number): void {
    const { control } = this.map;
    const id = getFrameId(index);
    if (!control.getLayer(id)) return;
    control.setLayoutProperty(id, "visibility", this.isVisible ? "visible" : "none");
    control.setPaintProperty(id, "raster-opacity", index === this.shown ? this.opacity * defaultOpacity : 0);
  }
}

function getFrameId(index: number): string {
  return `weather:${index}`;
}
