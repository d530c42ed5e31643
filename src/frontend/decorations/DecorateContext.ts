import type { Frustum } from "#common/frustum/Frustum.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { CanvasDecoration, Decorations } from "#frontend/render/Decorations.ts";
import { type GraphicBuilder, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { RenderGraphicOwner } from "#frontend/render/RenderGraphicOwner.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { CachedDecoration, DecorationsCache } from "./DecorationsCache.ts";

/** What decorations read of the viewport that they are drawn in. */
export interface DecoratedViewport {
  readonly target: { readonly renderSystem: RenderSystem | undefined };
  /** Holds decorations that are elements of the page. */
  readonly decorationDiv: HTMLElement;
  readonly viewingGlobe: boolean;
  readonly isGridOn: boolean;
  readonly hilite: { readonly color: ColorDef };
  readonly rotation: Matrix3d;
  npcToWorld(point: XYAndZ): Point3d;
  /** Whether the eye is above a height. */
  isAbove(z: number): boolean;
  /** Black or white, whichever stands out. */
  getContrastToBackgroundColor(): ColorDef;
  getWorldFrustum(): Frustum;
  getPixelSizeAtPoint(point?: XYAndZ): number;
}

/** Draws something in addition to the models in each viewport. */
export interface Decorator<Context = DecorateContext> {
  decorate(context: Context): void;
  /**
   * Whether a viewport may draw again what the decorator added once, until `invalidateCachedDecorations` is called.
   * Without it, `decorate` is called whenever the view has changed.
   */
  readonly useCachedDecorations?: boolean;
}

const listNames = {
  [GraphicType.Scene]: "normal",
  [GraphicType.WorldDecoration]: "world",
  [GraphicType.WorldOverlay]: "worldOverlay",
  [GraphicType.ViewOverlay]: "viewOverlay",
} as const;

/** Takes the decorations of one frame. */
export class DecorateContext<Viewport extends DecoratedViewport = DecoratedViewport> {
  readonly viewport: Viewport;
  private readonly decorations: Decorations;
  private readonly cache: DecorationsCache;
  /** Elements of the page from the last frame that weren't added again yet. */
  private readonly staleElements: Set<Element>;
  /** What the present decorator has added, if that is to be kept. */
  private recording: CachedDecoration[] | undefined;

  constructor(viewport: Viewport, decorations: Decorations, cache: DecorationsCache) {
    this.viewport = viewport;
    this.decorations = decorations;
    this.cache = cache;
    this.staleElements = new Set(viewport.decorationDiv.children);
  }

  /** Collects what all decorators add, and removes elements of the page that none has added again. */
  collect(decorators: Iterable<Decorator<this>>): void {
    try {
      this.cache.collect(() => {
        for (const decorator of decorators) drawPart(decorator, () => this.addFromDecorator(decorator));
      });
    } finally {
      for (const element of this.staleElements) element.remove();
    }
  }

  addFromDecorator(decorator: Decorator<this>): void {
    if (this.recording) throw new Error("A decorator can't call another one");
    if (!decorator.useCachedDecorations) {
      decorator.decorate(this);
      return;
    }
    const cached = this.cache.get(decorator);
    if (cached) {
      for (const { restore } of cached) restore(this);
      return;
    }
    const recording: CachedDecoration[] = [];
    this.recording = recording;
    try {
      decorator.decorate(this);
      this.cache.set(decorator, recording);
    } finally {
      this.recording = undefined;
    }
  }

  /** `undefined` when the render system draws nothing. */
  createGraphicBuilder(type: GraphicType, placement?: Transform, pickableId?: Id64String): GraphicBuilder | undefined {
    const computeChordTolerance = (range: Range3d) => {
      const isInView = type === GraphicType.ViewOverlay || type === GraphicType.ViewBackground;
      return isInView || range.isNull ? 0.25 : 0.25 * this.viewport.getPixelSizeAtPoint(range.center);
    };
    const pickable = pickableId === undefined ? undefined : { id: pickableId };
    return this.viewport.target.renderSystem?.createGraphic({ type, placement, pickable, computeChordTolerance });
  }

  addDecorationFromBuilder(builder: GraphicBuilder): void {
    const graphic = builder.finish();
    if (graphic) this.addDecoration(builder.type, graphic);
  }

  /** Adds a graphic, which the viewport disposes of. Wrap one that is to be kept in a `RenderGraphicOwner`. */
  addDecoration(type: GraphicType, graphic: RenderGraphic): void {
    let shown = graphic;
    if (this.recording) {
      const owner = new RenderGraphicOwner(graphic);
      shown = owner;
      this.recording.push({
        restore: (context) => context.addGraphic(type, owner),
        dispose: () => owner.disposeGraphic(),
      });
    }
    this.addGraphic(type, shown);
  }

  private addGraphic(type: GraphicType, graphic: RenderGraphic): void {
    const { decorations } = this;
    if (type === GraphicType.ViewBackground) {
      decorations.viewBackground?.dispose();
      decorations.viewBackground = graphic;
      return;
    }
    const name = listNames[type];
    const list = decorations[name] ?? [];
    decorations[name] = list;
    list.push(graphic);
  }

  /** Fills the view behind the model. The graphic is the viewport's, as with `addDecoration`. */
  setSkyBox(sky: RenderGraphic): void {
    this.decorations.skyBox = sky;
  }

  /** Adds a drawing on the viewport's canvas, below those that are there, or above all with `atFront`. */
  addCanvasDecoration(decoration: CanvasDecoration, atFront = false): void {
    this.recording?.push({ restore: (context) => context.addCanvasDecoration(decoration, atFront) });
    const list = this.decorations.canvasDecorations ?? [];
    this.decorations.canvasDecorations = list;
    if (atFront) list.push(decoration);
    else list.unshift(decoration);
  }

  /** Shows an element of the page over the view. It stays as long as it is added in each frame. */
  addHtmlDecoration(element: HTMLElement): void {
    this.recording?.push({ restore: (context) => context.addHtmlDecoration(element) });
    if (this.staleElements.delete(element)) return;
    const { decorationDiv } = this.viewport;
    if (element.parentElement !== decorationDiv) decorationDiv.append(element);
  }

  /** Draws a grid on a plane, which lies in the first two rows of `rMatrix`. Views of the globe have none. */
  drawStandardGrid(origin: XYAndZ, rMatrix: Matrix3d, spacing: XAndY, gridsPerRef: number): void {
    const { viewport } = this;
    if (viewport.viewingGlobe) return;
    const color = viewport.getContrastToBackgroundColor();
    const args = { origin, rMatrix, spacing, gridsPerRef, color };
    const grid = viewport.target.renderSystem?.createPlanarGrid(viewport.getWorldFrustum(), args);
    if (grid) this.addDecoration(GraphicType.WorldDecoration, grid);
  }
}
