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
  private readonly createTitle: (() => HTMLElement | string) | undefined;
  private readonly writeValue: () => string;
  private readonly width: number;
  /** What stands beside the number. */
  private value = "";

  /**
   * A function for the title or the value is called whenever it is to be seen, as people may choose other units meanwhile.
   * @param value stands beside the number
   */
  constructor(
    label: string,
    title: HTMLElement | string | (() => HTMLElement | string),
    worldLocation: XYAndZ,
    size: XAndY = { x: pillHeight, y: pillHeight },
    value: string | (() => string | undefined) = "",
  ) {
    super(worldLocation, size);
    this.width = size.x;
    this.createTitle = typeof title === "function" ? title : undefined;
    this.title = typeof title === "function" ? title() : title;
    this.writeValue = () => (typeof value === "function" ? (value() ?? "") : value);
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
      canvas.fillText(this.value, left + size.x + 4, 0.5);
    };
  }

  override addDecoration(context: MarkerContext<MarkedViewport>): void {
    this.value = this.writeValue();
    this.size.x = this.width + (this.value === "" ? 0 : getTextWidth(this.value) + 16);
    super.addDecoration(context);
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
    if (this.createTitle) this.title = this.createTitle();
    super.onMouseEnter(event);
    this.showToFinger(event);
  }

  private showToFinger({ inputSource, viewport, viewPoint }: ToolEvent): void {
    if (inputSource === InputSource.Touch && this.title !== undefined)
      viewport?.openToolTip(this.title, viewPoint, this.tooltipOptions);
  }
}
