import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { ToolTipOptions } from "#frontend/services/NotificationManager.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range1dProps, XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { DecorateContext, DecoratedViewport } from "./DecorateContext.ts";

/** What markers read of the viewport that shows them. */
export interface MarkedViewport extends DecoratedViewport {
  readonly viewRect: ViewRect;
  readonly worldToViewMap: Map4d;
  readonly varnix: { readonly projectExtents: Range3d };
  readonly view: { readonly isCameraOn: boolean; getCenter(): Point3d; getZVector(): Vector3d };
  worldToView(point: XYAndZ, result?: Point3d): Point3d;
}

/** What markers read of an input event. */
export interface MarkerEvent {
  readonly viewPoint: XAndY;
  readonly viewport?:
    | {
        readonly hilite: { readonly color: ColorDef };
        openToolTip(content: HTMLElement | string, viewPoint: XAndY, options?: ToolTipOptions): void;
        clearToolTip(): void;
      }
    | undefined;
}

/** A marker as one viewport shows it: in others it lies elsewhere at the same time. It takes the mouse for the marker. */
export interface PlacedMarker extends CanvasDecoration {
  readonly marker: Marker;
  /** The CSS cursor over the marker. */
  decorationCursor?: string;
  onMouseEnter(event: MarkerEvent): void;
  onMouseMove(event: MarkerEvent): void;
  onMouseLeave(): void;
  onMouseButton(event: MarkerEvent): boolean;
}

export type MarkerImage = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

/** A picture, a text or an element of the page that stays at a point of the world, in the same size from everywhere. */
export class Marker implements CanvasDecoration {
  readonly worldLocation: Point3d;
  /** In CSS pixels. The marker takes the mouse within it. */
  readonly size: Point2d;
  /** In view coordinates, of the view that is being decorated or asks what lies under the mouse. */
  readonly position: Point3d = Point3d.createZero();
  /** What the marker covers of the view. */
  readonly rect: ViewRect = new ViewRect();

  /** Draws on a canvas whose origin is the middle of the marker. */
  drawFunc?: (context: CanvasRenderingContext2D) => void;
  image?: MarkerImage;
  /** The marker's own size when absent. */
  imageSize?: XAndY;
  /** How far the image lies relative to the left of the middle, and above it. */
  imageOffset?: XAndY;
  label?: string;
  /** How far the label lies relative to the left of the middle, and above it. */
  labelOffset?: XAndY;
  labelMaxWidth?: number;
  labelColor?: string | CanvasGradient | CanvasPattern;
  labelFont?: string;
  labelAlign?: CanvasTextAlign;
  labelBaseline?: CanvasTextBaseline;
  /** An element of the page whose middle lies at the marker. */
  htmlElement?: HTMLElement;
  /** The tool tip. */
  title?: HTMLElement | string;
  tooltipOptions?: ToolTipOptions;
  /** Whether the marker is drawn. */
  visible = true;
  /** The CSS cursor over the marker; "pointer" unless given. */
  decorationCursor?: string;

  protected _isHilited = false;
  protected _hiliteColor?: ColorDef;
  protected _scaleFactor?: Point2d;
  protected _scaleFactorRange?: Range1d;
  private openedToolTip?: MarkerEvent["viewport"];
  private readonly placements = new WeakMap<object, { readonly placed: PlacedMarker; readonly update: () => void }>();

  constructor(worldLocation: XYAndZ, size: XAndY) {
    this.worldLocation = Point3d.createFrom(worldLocation);
    this.size = Point2d.createFrom(size);
  }

  /** Returns a blank marker where another one is, as for the cluster that it represents. */
  static makeFrom<T extends Marker, A extends readonly unknown[]>(
    this: new (
      worldLocation: XYAndZ,
      size: XAndY,
      ...args: A
    ) => T,
    other: Marker,
    ...args: A
  ): T {
    const marker = new this(other.worldLocation, other.size, ...args);
    marker.rect.setFrom(other.rect);
    marker.position.setFromPoint3d(other.position);
    marker._scaleFactor = other._scaleFactor?.clone();
    marker._scaleFactorRange = other._scaleFactorRange;
    return marker;
  }

  /** Whether the image is drawn. */
  get wantImage(): boolean {
    return true;
  }

  /** Takes an image now, or once it has arrived. The viewport has to be asked for a frame then. */
  setImage(image: MarkerImage | Promise<MarkerImage>): void {
    if (!(image instanceof Promise)) {
      this.image = image;
      return;
    }
    image.then(
      (loaded) => {
        this.image = loaded;
      },
      (error: unknown) => {
        const event = error instanceof Error ? error.cause : error;
        const source = event instanceof Event && event.target instanceof HTMLImageElement && event.target.src;
        Logger.logError(`${FrontendLoggerCategory.Package}.markers`, `Could not load image ${source || "unknown"}`);
      },
    );
  }

  /** Makes the marker smaller the farther away it is in camera views: from `high` before the eye to `low` at the rear. */
  setScaleFactor(range: Range1dProps | undefined): void {
    this._scaleFactorRange = range && Range1d.fromJSON(range);
    if (!range) this._scaleFactor = undefined;
  }

  /** Finds out where the view shows the marker. Returns false when it lies outside of the view. */
  setPosition(viewport: MarkedViewport, minScaleViewW = this.computeMinScaleViewW(viewport)): boolean {
    viewport.worldToView(this.worldLocation, this.position);
    const { x, y } = this.position;
    // Behind the eye there is nothing to see.
    const { w } = viewport.worldToViewMap.transform0.multiplyPoint3d(this.worldLocation, 1);
    if (!(w > 0) || !viewport.viewRect.containsPoint(this.position)) {
      this.rect.init(0, 0, 0, 0);
      return false;
    }
    const range = this._scaleFactorRange;
    if (range && minScaleViewW > 0) {
      const nearness = Math.min(1, Math.max(0, 1 - w / minScaleViewW));
      const scale = range.low + (range.high - range.low) * nearness;
      this._scaleFactor = Point2d.create(scale, scale);
    } else this._scaleFactor = undefined;
    const halfWidth = (this.size.x * (this._scaleFactor?.x ?? 1)) / 2;
    const halfHeight = (this.size.y * (this._scaleFactor?.y ?? 1)) / 2;
    this.rect.init(x - halfWidth, y - halfHeight, x + halfWidth, y + halfHeight);
    return true;
  }

  /** Shows the marker in a frame, if it lies in the view. */
  addDecoration(context: DecorateContext<MarkedViewport>): void {
    if (this.visible && this.setPosition(context.viewport)) this.addMarker(context);
  }

  /** Shows the marker at its present position. */
  addMarker(context: DecorateContext<MarkedViewport>): void {
    const { viewport } = context;
    const placement = this.placements.get(viewport) ?? this.createPlacement();
    this.placements.set(viewport, placement);
    placement.update();
    context.addCanvasDecoration(placement.placed, this._isHilited);
    if (!this.htmlElement) return;
    context.addHtmlDecoration(this.htmlElement);
    this.positionHtml();
  }

  private createPlacement() {
    const position = Point3d.createZero();
    const rect = new ViewRect();
    let scaleFactor: Point2d | undefined;
    const restore = () => {
      this.position.setFromPoint3d(position);
      this.rect.setFrom(rect);
      this._scaleFactor = scaleFactor;
    };
    const placed: PlacedMarker = {
      marker: this,
      position,
      drawDecoration: (context) => {
        restore();
        this.drawDecoration(context);
      },
      pick: (point) => {
        restore();
        return this.pick(point);
      },
      onMouseEnter: (event) => this.onMouseEnter(event),
      onMouseMove: (event) => this.onMouseMove(event),
      onMouseLeave: () => this.onMouseLeave(),
      onMouseButton: (event) => this.onMouseButton(event),
    };
    const update = () => {
      position.setFromPoint3d(this.position);
      rect.setFrom(this.rect);
      scaleFactor = this._scaleFactor;
      placed.decorationCursor = this.decorationCursor;
    };
    return { placed, update };
  }

  drawDecoration(context: CanvasRenderingContext2D): void {
    if (this._isHilited && this.drawHilited(context)) return;
    if (this._scaleFactor) context.scale(this._scaleFactor.x, this._scaleFactor.y);
    this.drawFunc?.(context);
    if (this.wantImage && this.image) {
      const { x: width, y: height } = this.imageSize ?? this.size;
      const { x, y } = this.imageOffset ?? { x: 0, y: 0 };
      context.drawImage(this.image, -(width / 2 + x), -(height / 2 + y), width, height);
    }
    if (this.label === undefined) return;
    context.textAlign = this.labelAlign ?? "center";
    context.textBaseline = this.labelBaseline ?? "middle";
    context.font = this.labelFont ?? "14px sans-serif";
    context.fillStyle = this.labelColor ?? "white";
    const { x, y } = this.labelOffset ?? { x: 0, y: 0 };
    context.fillText(this.label, -x, -y, this.labelMaxWidth);
  }

  /** Places the element of the page with its middle at the marker. */
  positionHtml(): void {
    const element = this.htmlElement;
    if (!element) return;
    const { width, height } = element.getBoundingClientRect();
    element.style.position = "absolute";
    element.style.left = `${this.position.x - width / 2}px`;
    element.style.top = `${this.position.y - height / 2}px`;
  }

  /** Draws the marker under the mouse. Returns false to have it drawn as always with what this has set. */
  protected drawHilited(context: CanvasRenderingContext2D): boolean {
    const { r, g, b } = this._hiliteColor?.colors ?? { r: 255, g: 255, b: 255 };
    context.shadowColor = `rgb(${r},${g},${b})`;
    context.shadowBlur = 12;
    context.scale(1.2, 1.2);
    return false;
  }

  // Input

  pick(point: XAndY): boolean {
    return this.rect.containsPoint(point);
  }

  onMouseEnter(event: MarkerEvent): void {
    this._isHilited = true;
    this._hiliteColor = event.viewport?.hilite.color;
  }

  onMouseMove({ viewport, viewPoint }: MarkerEvent): void {
    if (this.title === undefined || !viewport) return;
    viewport.openToolTip(this.title, viewPoint, this.tooltipOptions);
    this.openedToolTip = viewport;
  }

  onMouseLeave(): void {
    this._isHilited = false;
    this.openedToolTip?.clearToolTip();
    this.openedToolTip = undefined;
  }

  /** Returns true to keep the button from tools. */
  onMouseButton(_event: MarkerEvent): boolean {
    return false;
  }

  private computeMinScaleViewW(viewport: MarkedViewport): number {
    return this._scaleFactorRange && viewport.view.isCameraOn ? getMinScaleViewW(viewport) : 0;
  }
}

/** Returns the weight in view coordinates of the farthest point of the project, which markers get smaller towards. */
export function getMinScaleViewW({ view, varnix, worldToViewMap }: MarkedViewport): number {
  const { projectExtents } = varnix;
  if (projectExtents.isNull) return 0;
  const center = view.getCenter();
  const away = view.getZVector().negate();
  const distances = projectExtents.corners().map((corner) => center.vectorTo(corner).dotProduct(away));
  const farthest = center.plusScaled(away, Math.max(...distances));
  return worldToViewMap.transform0.multiplyPoint3d(farthest, 1).w;
}
