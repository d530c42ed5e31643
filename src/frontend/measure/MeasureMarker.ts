import { Marker, type MarkerEvent } from "#frontend/decorations/Marker.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** A number in a circle, which tells more when the cursor is over it. */
export class MeasureMarker extends Marker {
  isSelected = false;

  constructor(label: string, title: HTMLElement | string, worldLocation: XYAndZ, size: XAndY = { x: 25, y: 25 }) {
    super(worldLocation, size);
    this.label = label;
    this.title = title;
    this.labelFont = "16px sans-serif";
    this.labelColor = "black";
    this.labelMaxWidth = 0.75 * size.x;
    this.labelOffset = { x: 0, y: -1 };
    this.drawFunc = (canvas) => {
      const { r, g, b } = this._hiliteColor?.colors ?? { r: 255, g: 255, b: 255 };
      canvas.beginPath();
      canvas.arc(0, 0, 0.5 * size.x, 0, 2 * Math.PI);
      canvas.fillStyle = this.isSelected ? `rgba(${r},${g},${b},.5)` : "rgba(255,255,255,.5)";
      canvas.lineWidth = 2;
      canvas.strokeStyle = "black";
      canvas.fill();
      canvas.stroke();
    };
  }

  /** Clicks are for the marker, not for the tool below. */
  override onMouseButton(_event: MarkerEvent): boolean {
    return true;
  }
}
