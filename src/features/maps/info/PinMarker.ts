/*
 * Provides the pins for places on a map and the set that joins them when they overlap. The set
 * makes a cluster marker for such a group, which shows the number of its pins on a plain disc
 * unless it is given an image.
 */
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { Marker, type MarkerImage } from "#frontend/decorations/Marker.ts";
import { type Cluster, MarkerSet } from "#frontend/decorations/MarkerSet.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** A pin whose tip is at a place. */
export class PinMarker extends Marker {
  constructor(worldLocation: Point3d, size: XAndY, image?: MarkerImage) {
    super(worldLocation, size);
    if (image) this.image = image;
    // Half the height, 11 for a pin of 22, moves the image from being centred on the place to
    // standing on it with its tip.
    this.imageOffset = { x: 0, y: this.size.y / 2 };
  }
}

/** Stands for pins that lie over each other. Clicks on it don't reach the tool. */
export class PinMarkerCluster extends Marker {
  constructor(worldLocation: Point3d, size: XAndY, { markers }: Cluster<PinMarker>, image?: MarkerImage) {
    super(worldLocation, size);
    const nbInstances = markers.length;
    this.title = mapLayersTexts.translate("Messages.MapFeatureInfoDecorator.clusterZoomIn", { nbInstances });
    this.imageOffset = { x: 0, y: this.size.y / 2 };
    this.label = nbInstances.toLocaleString();
    this.labelColor = "black";
    this.labelFont = "bold 14px sans-serif";
    if (image) this.image = image;
    else this.drawFunc = (context) => this.drawDisc(context);
  }

  private drawDisc(context: CanvasRenderingContext2D): void {
    context.beginPath();
    // The radius is half the width, 11 for a size of 22. Half of the 5 wide outline lies outside
    // it, so the disc reaches 13.5 from its centre.
    context.arc(0, 0, this.size.x / 2, 0, 2 * Math.PI);
    context.fillStyle = "white";
    context.fill();
    context.lineWidth = 5;
    context.strokeStyle = "#372528";
    context.stroke();
  }

  override onMouseButton(): boolean {
    return true;
  }
}

export class PinMarkerSet extends MarkerSet<PinMarker> {
  protected override getClusterMarker(cluster: Cluster<PinMarker>): Marker {
    // The size comes from the first pin, so a cluster must have at least one. No image is passed
    // on, which makes these clusters draw the disc.
    const [{ size }] = cluster.markers;
    return new PinMarkerCluster(cluster.getClusterLocation(), size, cluster);
  }
}
