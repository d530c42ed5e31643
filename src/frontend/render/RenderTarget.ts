import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Uint32Set } from "#core/ids/Uint32Set.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderTargetDebugControl } from "./DebugControls.ts";
import type { CanvasDecoration, Decorations } from "./Decorations.ts";
import type { PerformanceMetrics } from "./PerformanceMetrics.ts";
import type { PixelBuffer, PixelFeature, PixelReceiver, ReadPixelsArgs } from "./Pixel.ts";
import type { RenderClipVolume } from "./RenderClipVolume.ts";
import type { GraphicList } from "./RenderGraphic.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";
import type { RenderPlan } from "./RenderPlan.ts";
import type { RenderSystem } from "./RenderSystem.ts";
import type { Scene } from "./Scene.ts";

/** What stands out in a view. A connection's `HiliteSet` is one. */
export interface HiliteSet {
  readonly elements: Uint32Set;
  readonly subcategories: Uint32Set;
  readonly models: Uint32Set;
  /** Whether a feature stands out with its model or its sub-category ("union"), or only with both ("intersection"). */
  readonly modelSubCategoryMode: "union" | "intersection";
}

/** A feature of the scene, with the connection that it comes from when that isn't the viewport's own. */
export interface SceneFeature extends PixelFeature {
  readonly modelId: Id64String;
  readonly varnix?: object;
}

/** Where an animation has moved a branch, and how it cuts it. */
export interface AnimationBranchState {
  readonly transform?: Transform;
  readonly clip?: RenderClipVolume;
  /** True while the animation hides the branch. */
  readonly omit?: boolean;
}

/** Keyed by `GraphicBranch.animationId`. */
export type AnimationBranchStates = ReadonlyMap<string, AnimationBranchState>;

/** An image of a target: 4 bytes a pixel (red, green, blue, alpha), the top row first. */
export interface TargetImage {
  readonly data: Uint8Array<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
}

/** Which part of the image to read, and how large to make it. */
export interface ReadImageArgs {
  /** In CSS pixels. The whole view when absent. */
  readonly rect?: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };
}

/**
 * What a viewport draws through. The viewport tells it what has changed (scene, decorations, plan, symbology) and then
 * has it draw a frame. Made by a `RenderSystem`; the viewport disposes of it.
 */
export abstract class RenderTarget implements IDisposable {
  /** Set one to have it filled with the times of frames. */
  performanceMetrics?: PerformanceMetrics;
  /** Raised when the last frame was drawn in haste and the view has come to rest: draw another one. */
  readonly onRefinementWanted = new QoEvent<() => void>();

  /** `undefined` for a target that draws nothing. */
  abstract get renderSystem(): RenderSystem | undefined;
  /** For those who look for faults; `undefined` for a target that draws nothing. */
  get debugControl(): RenderTargetDebugControl | undefined {
    return undefined;
  }

  /** The size of the image in device pixels; left and top are 0. */
  abstract get viewRect(): ViewRect;
  /** Replaces what the page and the render system's options say of `devicePixelRatio`, from the next `updateViewRect` on. */
  devicePixelRatioOverride?: number | undefined;

  /** Device pixels in a CSS pixel. */
  get devicePixelRatio(): number {
    return 1;
  }

  /** How often each pixel is drawn to smooth edges; 1 for not at all. */
  get antialiasSamples(): number {
    return 1;
  }

  set antialiasSamples(_samples: number) {}

  /** Returns a number of CSS pixels as device pixels, rounded down. */
  cssPixelsToDevicePixels(cssPixels: number, floor = true): number {
    const pixels = cssPixels * this.devicePixelRatio;
    return floor ? Math.floor(pixels) : pixels;
  }

  /** Returns the size in metres of a device pixel as the size that the choice of tiles should go by. */
  adjustPixelSizeForLOD(pixelSize: number): number {
    return pixelSize;
  }

  /** Effects that are drawn over the finished scene, by name and in this order. */
  abstract get screenSpaceEffects(): readonly string[];
  abstract set screenSpaceEffects(names: readonly string[]);
  /** How far animated meshes have come, from 0 to 1. */
  abstract get analysisFraction(): number;
  abstract set analysisFraction(fraction: number);
  abstract get animationBranches(): AnimationBranchStates | undefined;
  abstract set animationBranches(branches: AnimationBranchStates | undefined);
  /** Whether white things should be drawn black, because the background is white. */
  get wantInvertBlackBackground(): boolean {
    return false;
  }

  /** Forgets the scene, as when another view is shown. `realityMapLayerChanged` also forgets the draped layers. */
  abstract reset(realityMapLayerChanged?: boolean): void;
  /** Draws another scene from the next frame on. The target never disposes of its graphics. */
  abstract changeScene(scene: Scene): void;
  /** Draws other unfinished graphics of tools. The target disposes of them. */
  abstract changeDynamics(foreground: GraphicList | undefined, overlay?: GraphicList): void;
  /** Draws other decorations. The target disposes of the ones that it had. */
  abstract changeDecorations(decorations: Decorations): void;
  abstract changeRenderPlan(plan: RenderPlan): void;
  /** Says which features are drawn, and how. Call it whenever the overrides have changed. */
  abstract overrideFeatureSymbology(overrides: FeatureOverrides): void;
  /** Makes elements stand out. Call it whenever the set has changed. */
  abstract setHiliteSet(hilited: HiliteSet): void;
  /** Brightens an element. `intensity` goes from 0 to 1. */
  abstract setFlashed(elementId: Id64String, intensity: number): void;

  /**
   * Draws what has changed since the last frame; nothing when nothing has.
   * @param sceneMilSecElapsed How long it took to choose the scene, for statistics.
   */
  abstract drawFrame(sceneMilSecElapsed?: number): void;

  /** Sets the size of an off-screen target. A `temporary` size keeps the buffers of the one before. */
  abstract setViewRect(rect: ViewRect, temporary: boolean): void;
  /** Measures an on-screen target. Returns whether its size has changed; then call `onResized`. */
  abstract updateViewRect(): boolean;
  abstract onResized(): void;

  /** Draws straight to the screen or to the viewport's own canvas again. Returns the canvas to show, if there is one. */
  setRenderToScreen(_toScreen: boolean): HTMLCanvasElement | undefined {
    return undefined;
  }

  /** Whether there is anything to show on the canvas that `setRenderToScreen` returns. */
  get hasPicture(): boolean {
    return true;
  }

  /** Calls `args.receiver`, before it returns, with what the pixels of the view show. */
  abstract readPixels(args: ReadPixelsArgs): void;

  /** Like `readPixels`, but the page needn't wait for the graphics card. The pixels are those of the moment of the call. */
  async readPixelsLater(args: Omit<ReadPixelsArgs, "receiver">): Promise<PixelBuffer | undefined> {
    let pixels: PixelBuffer | undefined;
    const receiver: PixelReceiver = (read) => {
      pixels = read;
    };
    this.readPixels({ ...args, receiver });
    return pixels;
  }

  /** Returns the features of all graphics in the scene that aren't hidden, also of those outside of the view. */
  getSceneFeatures(_includeNonLocatable: boolean): Iterable<SceneFeature> {
    return [];
  }

  /** Returns the last frame; `undefined` when there is none. */
  readImage(_args?: ReadImageArgs): TargetImage | undefined {
    return undefined;
  }

  /** Returns the last frame as a canvas, whose 2D context draws in view coordinates. */
  readImageToCanvas(): HTMLCanvasElement {
    return document.createElement("canvas");
  }

  /** Returns the topmost canvas decoration at a point in view coordinates. */
  pickOverlayDecoration(_point: XAndY): CanvasDecoration | undefined {
    return undefined;
  }

  collectStatistics(_statistics: RenderMemoryStatistics): void {}

  abstract dispose(): void;
}
