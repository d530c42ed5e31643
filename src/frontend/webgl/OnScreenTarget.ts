import type { Frustum } from "#common/frustum/Frustum.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { CanvasDecoration, Decorations } from "#frontend/render/Decorations.ts";
import type { Scene } from "#frontend/render/Scene.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { SceneCompositor } from "./frame/SceneCompositor.ts";
import { hasEdges } from "./frame/surfaceOrder.ts";
import { waitUntilDrawn } from "./gl/waitUntilDrawn.ts";
import { findGraphic } from "./graphics/Graphic.ts";
import type { RenderCommands } from "./graphics/RenderCommands.ts";
import { Sky } from "./graphics/Sky.ts";
import type { System } from "./System.ts";
import { type SceneProgress, Target } from "./Target.ts";

/** How long a view has to stay as it is to be at rest, in milliseconds. */
const restDelay = 250;
/** Picks aren't prepared in scenes that take longer to draw, in milliseconds: the next movement would wait as long. */
const slowDrawing = 200;
/** How often to look whether a scene is drawn, in milliseconds. */
const pollInterval = 20;
/** How long the first frame waits for something of the model, in milliseconds. */
const emptyDelay = 1000;

/**
 * Draws a viewport on the screen. The system has one WebGL canvas for all views: a single view shows that itself, several
 * get copies on their own 2D canvases.
 */
export class OnScreenTarget extends Target {
  private readonly canvas: HTMLCanvasElement;
  private canvasDecorations: readonly CanvasDecoration[] = [];
  private sky: Sky | undefined;
  /** How many times the scene was drawn. */
  private sceneCount = 0;
  private isSceneNew = false;
  /** Whether the scene as it is could be drawn better. */
  private isSceneHasty = false;
  /** Whether the view has come to rest, so that the next scene is drawn well. */
  private isAtRest = false;
  /** Whether it takes long to draw the scene, even in haste. */
  private isSceneSlow = false;
  private isSceneComplete = false;
  /** What the last scene was drawn from. */
  private drawnFrustum: Frustum | undefined;
  private isSceneEmpty = true;
  /** Whether the first frame has been drawn, or waits no longer. */
  private hasBegun = false;
  private emptyTimer: ReturnType<typeof setTimeout> | undefined;
  private restTimer: ReturnType<typeof setTimeout> | undefined;
  private isToScreen = false;
  /** Whether the 2D canvas has anything on it. */
  private needsClear = false;

  constructor(system: System, canvas: HTMLCanvasElement) {
    super(system);
    this.canvas = canvas;
  }

  override get devicePixelRatio(): number {
    if (this.devicePixelRatioOverride !== undefined) return this.devicePixelRatioOverride;
    const { dpiAwareViewports, devicePixelRatioOverride } = this.system.options;
    if (dpiAwareViewports === false) return 1;
    return devicePixelRatioOverride ?? (window.devicePixelRatio || 1);
  }

  override setViewRect(): void {
    throw new Error("The size of an on-screen target is that of its canvas");
  }

  override updateViewRect(): boolean {
    const width = Math.floor(this.canvas.clientWidth * this.devicePixelRatio);
    const height = Math.floor(this.canvas.clientHeight * this.devicePixelRatio);
    // A panel that is folded away has no size. Its picture comes back as it was.
    if (width === 0 || height === 0 || (width === this.rect.width && height === this.rect.height)) return false;
    this.canvas.width = width;
    this.canvas.height = height;
    this.rect.init(0, 0, width, height);
    return true;
  }

  override onResized(): void {
    this.releaseBuffers();
  }

  override setRenderToScreen(toScreen: boolean): HTMLCanvasElement | undefined {
    if (toScreen !== this.isToScreen) {
      this.isToScreen = toScreen;
      this.releaseBuffers();
      this.clearCanvas();
    }
    return toScreen ? this.system.canvas : undefined;
  }

  override get hasPicture(): boolean {
    return this.hasBegun;
  }

  override changeScene(scene: Scene): void {
    super.changeScene(scene);
    this.isSceneComplete = scene.isComplete;
    this.isSceneEmpty = scene.foreground.length + scene.background.length + scene.overlay.length === 0;
  }

  override get sceneProgress(): SceneProgress {
    if (this.isSceneComplete) return "complete";
    return this.isSceneEmpty ? "empty" : "partial";
  }

  override changeDecorations(decorations: Decorations): void {
    super.changeDecorations(decorations);
    this.canvasDecorations = decorations.canvasDecorations ?? [];
    const sky = decorations.skyBox && findGraphic(decorations.skyBox);
    this.sky = sky instanceof Sky ? sky : undefined;
  }

  override pickOverlayDecoration(point: XAndY): CanvasDecoration | undefined {
    return this.canvasDecorations.findLast((decoration) => decoration.pick?.(point));
  }

  /** The first frame waits for the first tiles: an empty one would keep the page busy while they arrive. */
  override drawFrame(sceneMilSecElapsed?: number): void {
    if (!this.hasBegun && this.isSceneEmpty && !this.isSceneComplete) {
      this.canvas.style.backgroundColor = (this.sky?.gradient?.skyColor ?? this.plan.bgColor).toRgbaString();
      this.emptyTimer ??= setTimeout(() => {
        this.hasBegun = true;
        this.onRefinementWanted.raiseEvent();
      }, emptyDelay);
      return;
    }
    this.hasBegun = true;
    this.fitWebglCanvas();
    super.drawFrame(sceneMilSecElapsed);
    if (this.emptyTimer === undefined) return;
    clearTimeout(this.emptyTimer);
    this.emptyTimer = undefined;
    this.canvas.style.backgroundColor = "";
  }

  override dispose(): void {
    super.dispose();
    clearTimeout(this.emptyTimer);
    clearTimeout(this.restTimer);
    this.sceneCount++;
    this.canvasDecorations = [];
  }

  /** Whether the scene is drawn in haste. Without a graphics card it is, and drawn again once the view is at rest. */
  protected override isHasty(scene: RenderCommands): boolean {
    const { frustum, viewFlags } = this.plan;
    const isMoving = this.drawnFrustum?.isSame(frustum) === false;
    this.drawnFrustum = frustum;
    const mayBeBetter =
      this.antialiasSamples > 1 ||
      viewFlags.ambientOcclusion ||
      viewFlags.shadows ||
      (isMoving && (scene.hasImages || hasEdges(scene)));
    this.isSceneHasty = mayBeBetter && this.system.isSoftware && !this.isAtRest;
    this.isAtRest = false;
    this.isSceneNew = true;
    this.sceneCount++;
    clearTimeout(this.restTimer);
    return this.isSceneHasty;
  }

  /**
   * Draws the scene well once the view is at rest and lacks no tiles, and then, if it is fast, all that picks need. A view
   * can't be at rest before its scene is drawn: meanwhile the next movement waits in line.
   */
  private async waitForRest(): Promise<void> {
    // On a graphics card, neither takes time worth mentioning.
    if (!this.system.isSoftware) return;
    const scene = this.sceneCount;
    const start = performance.now();
    if (!(await waitUntilDrawn(this.system.context, pollInterval)) || scene !== this.sceneCount) return;
    // What picks need is drawn without smooth edges too.
    if (this.isSceneHasty || this.antialiasSamples === 1) this.isSceneSlow = performance.now() - start > slowDrawing;
    this.restTimer = setTimeout(() => this.handleRest(), this.isSceneHasty ? restDelay : restDelay * 2);
  }

  private handleRest(): void {
    if (!this.isSceneComplete) {
      this.restTimer = setTimeout(() => this.handleRest(), restDelay);
    } else if (this.isSceneHasty) {
      this.isAtRest = true;
      this.redrawScene();
      this.onRefinementWanted.raiseEvent();
    } else this.preparePointing().catch(UnexpectedErrors.handle);
  }

  /** Gets ready for people who point at elements, piece by piece: a movement that begins meanwhile waits for one at most. */
  private async preparePointing(): Promise<void> {
    const { system, sceneCount: scene } = this;
    while (await system.prepareNextPointing(this.plan.viewFlags.visibleEdges))
      if (!(await waitUntilDrawn(system.context, pollInterval)) || scene !== this.sceneCount) return;
    if (!this.isSceneSlow) this.preparePicks();
  }

  /** The browser waits for all that is being drawn when a canvas gets another size: so it does before a frame, not after. */
  private fitWebglCanvas(): void {
    const { context } = this.system;
    const { canvas } = context;
    const { width, height } = this.rect;
    if (!this.isToScreen) {
      context.ensureCanvasSize(width, height);
      return;
    }
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
  }

  protected override present(compositor: SceneCompositor): void {
    const { canvas } = this.system.context;
    const { width, height } = this.rect;
    compositor.drawToCanvas();

    if (this.isSceneNew) void this.waitForRest();
    this.isSceneNew = false;
    // A canvas without a context takes no memory.
    if (this.isToScreen && !this.needsClear && this.canvasDecorations.length === 0) return;
    const context2d = this.canvas.getContext("2d", { alpha: true });
    if (!context2d) return;
    if (this.isToScreen) this.clearCanvas();
    else {
      context2d.setTransform(1, 0, 0, 1, 0, 0);
      context2d.clearRect(0, 0, width, height);
      context2d.drawImage(canvas, 0, canvas.height - height, width, height, 0, 0, width, height);
      this.needsClear = true;
    }
    this.drawCanvasDecorations(context2d);
  }

  /** Returns the image with the canvas decorations on it. */
  override readImageToCanvas(): HTMLCanvasElement {
    const image = super.readImageToCanvas();
    const context2d = image.getContext("2d");
    if (context2d) this.drawCanvasDecorations(context2d);
    return image;
  }

  private drawCanvasDecorations(context2d: CanvasRenderingContext2D): void {
    const ratio = this.devicePixelRatio;
    for (const decoration of this.canvasDecorations) {
      context2d.save();
      context2d.setTransform(ratio, 0, 0, ratio, 0, 0);
      if (decoration.position) context2d.translate(decoration.position.x, decoration.position.y);
      drawPart(decoration, () => decoration.drawDecoration(context2d));
      context2d.restore();
      this.needsClear = true;
    }
  }

  private clearCanvas(): void {
    if (!this.needsClear) return;
    const context2d = this.canvas.getContext("2d", { alpha: true });
    context2d?.setTransform(1, 0, 0, 1, 0, 0);
    context2d?.clearRect(0, 0, this.canvas.width, this.canvas.height);
    this.needsClear = false;
  }
}
