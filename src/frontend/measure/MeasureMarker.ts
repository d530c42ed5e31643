import type { DecorateContext as MarkerContext } from "#frontend/decorations/DecorateContext.ts";
import { type MarkedViewport, Marker, type MarkerEvent } from "#frontend/decorations/Marker.ts";
import { InputSource } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { findWayOut } from "./findWayOut.ts";
import { keepApart } from "./keepApart.ts";
import {
  drawPill,
  getMeasureColors,
  getMeasureFont,
  getTextWidth,
  type MeasureColors,
  pillHeight,
} from "./measureColors.ts";

type ToolEvent = MarkerEvent & { readonly inputSource?: InputSource };

/** The number of a measurement with its value, which tells more when the cursor is over it. */
export class MeasureMarker extends Marker {
  isSelected = false;
  /** How many pixels above its place it stands, which people can then see and click. */
  rise = 0;
  private colors: MeasureColors | undefined;

  /** `value` stands beside the number. */
  constructor(
    label: string,
    title: HTMLElement | string,
    worldLocation: XYAndZ,
    size: XAndY = { x: pillHeight, y: pillHeight },
    value = "",
  ) {
    super(worldLocation, { x: size.x + (value === "" ? 0 : getTextWidth(value) + 16), y: size.y });
    this.title = title;
    const radius = size.x / 2;
    this.drawFunc = (canvas) => {
      const { colors } = this;
      if (!colors) return;
      const left = -this.size.x / 2;
      drawPill(canvas, this.size.x, colors);
      canvas.beginPath();
      canvas.arc(left + radius, 0, radius - 3, 0, 2 * Math.PI);
      canvas.fillStyle = ((this.isSelected && this._hiliteColor) || colors.line).toHexString();
      canvas.fill();
      canvas.textBaseline = "middle";
      canvas.textAlign = "center";
      canvas.font = getMeasureFont();
      canvas.fillStyle = colors.number.toHexString();
      canvas.fillText(label, left + radius, 0.5, 1.4 * radius);
      canvas.textAlign = "left";
      canvas.fillStyle = colors.text.toHexString();
      canvas.fillText(value, left + size.x + 4, 0.5);
    };
  }

  override addMarker(context: MarkerContext<MarkedViewport>): void {
    const viewport = context.viewport as ScreenViewport;
    this.colors = getMeasureColors(viewport);
    const { position, rect, rise } = this;
    position.y -= rise;
    rect.init(rect.left, rect.top - rise, rect.right, rect.bottom - rise);
    const { x, y } = findWayOut(viewport, rect);
    rect.init(rect.left + x, rect.top + y, rect.right + x, rect.bottom + y);
    const down = keepApart(context, rect);
    rect.init(rect.left, rect.top + down, rect.right, rect.bottom + down);
    position.set(position.x + x, position.y + y + down, position.z);
    super.addMarker(context);
  }

  /** Clicks are for the marker, not for the tool below. A finger can't rest over it: a tap shows what there is to tell. */
  override onMouseButton(event: MarkerEvent): boolean {
    this.showToFinger(event);
    return true;
  }

  override onMouseEnter(event: MarkerEvent): void {
    super.onMouseEnter(event);
    this.showToFinger(event);
  }

  private showToFinger({ inputSource, viewport, viewPoint }: ToolEvent): void {
    if (inputSource === InputSource.Touch && this.title !== undefined)
      viewport?.openToolTip(this.title, viewPoint, this.tooltipOptions);
  }
}
