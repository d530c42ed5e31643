import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { DecorateContext } from "./DecorateContext.ts";
import { getMinScaleViewW, type MarkedViewport, type Marker } from "./Marker.ts";

/** Markers that lie over each other in a view, and the one that represents them. */
export class Cluster<T extends Marker> {
  /** At least one. */
  readonly markers: T[];
  clusterMarker: Marker | undefined;

  constructor(markers: T[]) {
    this.markers = markers;
  }

  /** In view coordinates. */
  get position(): Point3d {
    return this.markers[0].position;
  }

  /** Returns the middle of the markers in the world. */
  getClusterLocation(): Point3d {
    const sum = Point3d.createZero();
    for (const { worldLocation } of this.markers) sum.addInPlace(worldLocation);
    if (this.markers.length > 0) sum.scaleInPlace(1 / this.markers.length);
    return sum;
  }
}

/** Markers of which those that lie over each other become one. A decorator adds the set to each frame. */
export abstract class MarkerSet<T extends Marker> {
  readonly markers = new Set<T>();
  private shown: readonly Marker[] = [];
  /** What `shown` was found for. */
  private viewMap: Map4d | undefined;
  private knownMarkers: readonly T[] = [];

  /** How many markers have to lie over each other to become one. */
  get minimumClusterSize(): number {
    return 2;
  }

  /** Returns the marker that represents several, such as one made with `Marker.makeFrom`. */
  protected abstract getClusterMarker(cluster: Cluster<T>): Marker;

  /** Says that markers have moved or changed their size. Added and removed ones are noticed. */
  markDirty(): void {
    this.viewMap = undefined;
  }

  addDecoration(context: DecorateContext<MarkedViewport>): void {
    const { viewport } = context;
    // A viewport has a new map whenever its view has moved.
    if (viewport.worldToViewMap !== this.viewMap || this.hasOtherMarkers()) {
      this.viewMap = viewport.worldToViewMap;
      this.knownMarkers = [...this.markers];
      this.shown = this.findClusters(viewport).flatMap((cluster) => this.getMarkers(cluster, viewport));
    }
    // Another view may have moved them since, when the mouse was over it.
    else for (const marker of this.shown) marker.setPosition(viewport);
    for (const marker of this.shown) marker.addMarker(context);
  }

  private hasOtherMarkers(): boolean {
    let index = 0;
    for (const marker of this.markers) if (marker !== this.knownMarkers[index++]) return true;
    return index !== this.knownMarkers.length;
  }

  private getMarkers(cluster: Cluster<T>, viewport: MarkedViewport): readonly Marker[] {
    if (cluster.markers.length < Math.max(2, this.minimumClusterSize)) return cluster.markers;
    const marker = this.getClusterMarker(cluster);
    cluster.clusterMarker = marker;
    return marker.setPosition(viewport) ? [marker] : [];
  }

  /** Puts each marker into the first cluster whose first marker it lies over. */
  private findClusters(viewport: MarkedViewport): Cluster<T>[] {
    const clusters: Cluster<T>[] = [];
    const minScaleViewW = viewport.view.isCameraOn ? getMinScaleViewW(viewport) : 0;
    const seen = [...this.markers].filter((marker) => marker.visible && marker.setPosition(viewport, minScaleViewW));
    // Markers that lie over each other have their middles in the same cell of a grid, or in cells side by side.
    const cellSize = seen.reduce((size, { rect }) => Math.max(size, rect.width + 1, rect.height + 1), 1);
    const cells = new Map<string, Cluster<T>[]>();
    for (const marker of seen) {
      const column = Math.floor(marker.position.x / cellSize);
      const row = Math.floor(marker.position.y / cellSize);
      let found: Cluster<T> | undefined;
      for (let i = 0; i < 9 && !found; i++) {
        const cell = cells.get(`${column - 1 + (i % 3)} ${row - 1 + Math.floor(i / 3)}`);
        found = cell?.find(({ markers: [first] }) => first.rect.overlaps(marker.rect));
      }
      if (found) {
        found.markers.push(marker);
        continue;
      }
      const cluster = new Cluster([marker]);
      clusters.push(cluster);
      const key = `${column} ${row}`;
      const cell = cells.get(key);
      if (cell) cell.push(cluster);
      else cells.set(key, [cluster]);
    }
    return clusters;
  }
}
