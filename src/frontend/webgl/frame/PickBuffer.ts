/*
 * Answers which feature lies under a pixel by drawing the scene once more with feature numbers
 * instead of colours, then reading those numbers back. A request is widened to whole cells, and
 * cells not yet drawn since the last `invalidate` are drawn first. While drawing, each batch gets
 * a range of numbers, kept in a list ordered by first number. The pixel buffer handed out holds
 * its own copy of that list and searches it to turn a number back into batch, branch and feature.
 * `invalidate` must be called when the view changes, since drawn cells are otherwise taken as
 * still right.
 */
import { PackedFeature } from "#common/render/PackedFeatureTable.ts";
import { withoutCutFaceFlag } from "#common/symbology/GeometryClass.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Id64 } from "#core/ids/Id64.ts";
import {
  emptyPixel,
  type PixelBuffer,
  type PixelData,
  PixelGeometryType,
  PixelSelector,
} from "#frontend/render/Pixel.ts";
import type { BranchState } from "#frontend/webgl/draw/BranchState.ts";
import { type Camera, writeViewProjection } from "#frontend/webgl/draw/Camera.ts";
import { type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { RenderPass } from "#frontend/webgl/draw/RenderPass.ts";
import { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { readWordsLater } from "#frontend/webgl/gl/readWordsLater.ts";
import { AttachmentTexture, type TextureHandle, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Batch } from "#frontend/webgl/graphics/Graphic.ts";
import type { DrawCommand, RenderCommands } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { ClassifierFeatures } from "./ClassifierFeatures.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";
import { type BaseFrame, getPauseBeforeRelease } from "./SceneCompositor.ts";
import { areLinesHeld, drawInPlaneOrder, drawOnSurfaces, hasLinesOnSurfaces } from "./surfaceOrder.ts";

/** A rectangle in device pixels, `y` downwards; `right` and `bottom` lie outside. */
export interface PixelRect {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  /** What is wanted of the pixels; all when absent. */
  readonly selector?: PixelSelector;
}

/** Cells are drawn whole, so that a moving mouse seldom needs another one. */
const cellSize = 64;

/** A batch in a branch, and the number of its first feature. */
export interface PickedBatch {
  readonly base: number;
  readonly batch: Batch;
  readonly branch: BranchState;
}

/**
 * Knows for each pixel of a view which feature it shows, and how near. It is drawn only on request, only around
 * what they ask for, and stays until the view changes.
 */
export class PickBuffer implements IDisposable {
  readonly width: number;
  readonly height: number;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly picks: AttachmentTexture;
  private readonly depth: AttachmentTexture;
  /** Picks and depth, while they are drawn. */
  private readonly frameBuffer: FrameBuffer;
  /**
   * Has the picks without the depth, so that pixels can still be read after `releaseDepth` has
   * given the depth up.
   */
  private readonly drawnPicks: FrameBuffer;
  private pauseTimer: ReturnType<typeof setTimeout> | undefined;
  /** The depth of surfaces alone, which lines are held against. */
  private surfaces: { readonly depth: AttachmentTexture; readonly frameBuffer: FrameBuffer } | undefined;
  /**
   * One byte for each cell, row after row from the top left; 1 means that its picks are drawn.
   */
  private readonly drawnCells: Uint8Array;
  private readonly numColumns: number;
  private readonly batches: PickedBatch[] = [];
  /**
   * Keyed by batch and then by the branch's origin: a batch shown under two origins gets two
   * ranges of numbers, which lets a pixel tell them apart.
   */
  private readonly bases = new Map<Batch, Map<BranchState["origin"], number>>();
  private readonly classifierBases = new Map<readonly PickedBatch[], number>();
  /**
   * Starts at 1 because cleared pixels hold 0, which `getPixel` takes as no feature.
   */
  private nextBase = 1;
  private readonly viewProjection = new Float32Array(16);

  constructor(context: GlContext, drawer: CommandDrawer, width: number, height: number) {
    this.context = context;
    this.drawer = drawer;
    this.width = width;
    this.height = height;
    this.picks = new AttachmentTexture(context, width, height, texelFormats.rg32ui);
    this.depth = new AttachmentTexture(context, width, height, texelFormats.depth32f);
    this.frameBuffer = new FrameBuffer(context, [this.picks], this.depth);
    this.drawnPicks = new FrameBuffer(context, [this.picks]);
    // Rounded up so that a partial cell at the edge counts too: a width of 1000 gives 16 columns,
    // the last one 40 pixels wide.
    this.numColumns = Math.ceil(width / cellSize);
    this.drawnCells = new Uint8Array(this.numColumns * Math.ceil(height / cellSize));
  }

  get bytesUsed(): number {
    const textures = [this.picks, this.depth, this.surfaces?.depth];
    return textures.reduce((sum, texture) => sum + (texture?.isUploaded ? texture.bytesUsed : 0), 0);
  }

  /** Forgets everything: the view has changed. */
  invalidate(): void {
    // These go together: a base kept in the maps without its entry in `batches` would yield
    // numbers that lead to a wrong batch or to none. The old picks may stay in the texture, since
    // each cell is cleared before it is drawn again.
    this.drawnCells.fill(0);
    this.batches.length = 0;
    this.bases.clear();
    this.classifierBases.clear();
    this.nextBase = 1;
  }

  /** Returns what the pixels of the rectangle show. Draws what hasn't been drawn yet. */
  read(rect: PixelRect, scene: RenderCommands, decorations: RenderCommands, base: BaseFrame): PixelBuffer | undefined {
    const whole = this.toWholePixels(rect);
    if (!whole) return undefined;
    const { left, top, right, bottom } = whole;
    this.drawCells(whole, scene, decorations, base);
    const { gl } = this.context;
    const words = new Uint32Array((right - left) * (bottom - top) * 4);
    this.drawnPicks.bind();
    // WebGL counts rows from the bottom, hence the flip: in a view 600 high, rows 10 to 20 are
    // read from 580 upwards.
    gl.readPixels(left, this.height - bottom, right - left, bottom - top, gl.RGBA_INTEGER, gl.UNSIGNED_INT, words);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    // The list is copied because `invalidate` empties it in place, while the caller may keep the
    // result for longer.
    return new ReadPixels(whole, words, [...this.batches]);
  }

  /** Like `read`, without making the page wait for the graphics card. */
  async readLater(
    rect: PixelRect,
    scene: RenderCommands,
    decorations: RenderCommands,
    base: BaseFrame,
  ): Promise<PixelBuffer | undefined> {
    const whole = this.toWholePixels(rect);
    if (!whole) return undefined;
    const { left, top, right, bottom } = whole;
    this.drawCells(whole, scene, decorations, base);
    // Copied before waiting: by the time the words arrive, the view may have changed and the
    // numbers may belong to other batches.
    const batches = [...this.batches];
    const words = new Uint32Array((right - left) * (bottom - top) * 4);
    this.drawnPicks.bind();
    // Started while the picks are bound, but awaited only after the frame buffer is unbound, so
    // that other drawing can go on in between.
    const isRead = readWordsLater(this.context, left, this.height - bottom, right - left, bottom - top, words);
    this.context.gl.bindFramebuffer(this.context.gl.FRAMEBUFFER, null);
    return (await isRead) ? new ReadPixels(whole, words, batches) : undefined;
  }

  /** `undefined` when nothing of the rectangle can be read. */
  private toWholePixels(rect: PixelRect): PixelRect | undefined {
    // Rounds outwards, then clips to the view: 10.4 to 12.2 becomes 10 to 13. A rectangle wholly
    // outside ends up with its edges crossed and is turned down below, as is any request while the
    // context is lost.
    const left = Math.max(0, Math.floor(rect.left));
    const top = Math.max(0, Math.floor(rect.top));
    const right = Math.min(this.width, Math.ceil(rect.right));
    const bottom = Math.min(this.height, Math.ceil(rect.bottom));
    if (left >= right || top >= bottom || this.context.isLost) return undefined;
    return { left, top, right, bottom, selector: rect.selector };
  }

  /** Draws the whole view ahead of `read`, without waiting for it. Returns the numbers of the features. */
  prepare(scene: RenderCommands, decorations: RenderCommands, base: BaseFrame): { readonly texture: TextureHandle } {
    const { gl } = this.context;
    this.drawCells({ left: 0, top: 0, right: this.width, bottom: this.height }, scene, decorations, base);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    // Hands the commands to the graphics card now; unlike reading pixels, this doesn't wait for
    // them to finish. The texture returned is the buffer's own, so later draws change it and
    // `dispose` ends it.
    gl.flush();
    return { texture: this.picks };
  }

  /** Cells are drawn whole, so that depths are of no use afterwards. */
  private releaseDepth(): void {
    this.frameBuffer.release();
    this.depth.release();
    this.surfaces?.frameBuffer.release();
    this.surfaces?.depth.release();
  }

  dispose(): void {
    // Otherwise the timer could still fire and release resources that are already disposed of.
    clearTimeout(this.pauseTimer);
    this.frameBuffer.dispose();
    this.drawnPicks.dispose();
    this.picks.dispose();
    this.depth.dispose();
    this.surfaces?.frameBuffer.dispose();
    this.surfaces?.depth.dispose();
  }

  private drawCells(rect: PixelRect, scene: RenderCommands, decorations: RenderCommands, base: BaseFrame): void {
    const firstColumn = Math.floor(rect.left / cellSize);
    const firstRow = Math.floor(rect.top / cellSize);
    // `right` lies outside, so one is taken off: a rectangle from 60 to 128 touches columns 0 and
    // 1, not 2.
    const lastColumn = Math.floor((rect.right - 1) / cellSize);
    const lastRow = Math.floor((rect.bottom - 1) / cellSize);
    let isDrawn = true;
    for (let row = firstRow; row <= lastRow; row++) {
      for (let column = firstColumn; column <= lastColumn; column++) {
        const cell = row * this.numColumns + column;
        // The loop doesn't stop at the first missing cell, because all of them must be marked: the
        // draw below covers the whole block.
        isDrawn &&= this.drawnCells[cell] === 1;
        this.drawnCells[cell] = 1;
      }
    }
    if (isDrawn) return;
    // One missing cell has the whole block drawn again, including cells that were there before.
    // Batches keep their bases until `invalidate`, so numbers in cells outside the block stay
    // valid.
    this.draw(
      {
        left: firstColumn * cellSize,
        top: firstRow * cellSize,
        right: Math.min(this.width, (lastColumn + 1) * cellSize),
        bottom: Math.min(this.height, (lastRow + 1) * cellSize),
      },
      scene,
      decorations,
      base,
    );
  }

  /** Returns what is added to the numbers of a classification's elements: they follow all features before them. */
  private getClassifierBase({ batches, numFeatures }: ClassifierFeatures): number {
    let base = this.classifierBases.get(batches);
    if (base === undefined) {
      // One less than the next free number, as the elements' own numbers are added to it. With
      // `nextBase` at 11 and 5 features, the base is 10, element 1 becomes 11, and the next batch
      // starts at 16.
      base = this.nextBase - 1;
      this.nextBase += numFeatures;
      this.classifierBases.set(batches, base);
      for (const numbered of batches) this.batches.push({ ...numbered, base: base + numbered.base });
    }
    return base;
  }

  private draw(rect: PixelRect, scene: RenderCommands, decorations: RenderCommands, base: BaseFrame): void {
    clearTimeout(this.pauseTimer);
    // Started anew by each draw, so the depth is given up only after a pause without drawing.
    this.pauseTimer = setTimeout(() => this.releaseDepth(), getPauseBeforeRelease(this.context));
    const { gl } = this.context;
    const { camera } = base;
    const frame: FrameParams = {
      ...base,
      output: ProgramOutput.Pick,
      projection: camera.projection,
      isHiddenEdges: false,
      sceneDepth: undefined,
    };
    this.drawer.updateClassifiers(scene, frame);
    this.frameBuffer.bind();
    gl.enable(gl.SCISSOR_TEST);
    // Bounds the clearing as well as the drawing. Without it, the clears below would wipe cells
    // that are marked as drawn.
    gl.scissor(rect.left, this.height - rect.bottom, rect.right - rect.left, rect.bottom - rect.top);
    gl.disable(gl.BLEND);
    gl.enable(gl.DEPTH_TEST);
    // Must come before the clears, since a depth buffer whose mask is off isn't cleared either.
    gl.depthMask(true);
    gl.depthFunc(gl.GEQUAL);
    gl.clearBufferuiv(gl.COLOR, 0, [0, 0, 0, 0]);
    // Greater depths are nearer here, as `GEQUAL` shows, so 0 is the farthest and lets everything
    // pass.
    gl.clearBufferfv(gl.DEPTH, 0, [0]);
    const draw = (commands: readonly DrawCommand[], drawnFrame = frame) =>
      this.drawer.draw(
        commands.filter((command) => mayMeet(command, camera, rect, this.width, this.height)),
        drawnFrame,
        {
          getBatchBase: (command) => this.getBatchBase(command),
          getClassifierBase: (features) => this.getClassifierBase(features),
          needsFeatures: base.hasPickExclusions,
        },
      );
    // With the test off, WebGL writes no depth either: the map leaves it at 0, and whatever is
    // drawn later covers it.
    gl.disable(gl.DEPTH_TEST);
    draw(scene.getCommands(RenderPass.BackgroundMap));
    gl.enable(gl.DEPTH_TEST);
    // Layers cover each other in the order they are drawn, whatever their depth, yet still write
    // it for the passes that follow.
    gl.depthFunc(gl.ALWAYS);
    draw(scene.getCommands(RenderPass.Layers));
    gl.depthFunc(gl.GEQUAL);
    const isGivingWay = hasLinesOnSurfaces(this.context, scene, frame);
    drawInPlaneOrder(this.context, scene.getCommands(RenderPass.Opaque), frame, isGivingWay, draw);
    draw(scene.getCommands(RenderPass.Translucent));
    draw(scene.getCommands(RenderPass.PointCloud));
    const held = scene.getCommands(RenderPass.Linear);
    const isHeld = held.length > 0 && areLinesHeld(this.context, frame);
    // Surfaces must be drawn by now, as their depth is copied here. A copy is needed because a
    // texture can't be sampled while it is attached to the frame buffer being drawn into.
    draw(held, isHeld ? { ...frame, sceneDepth: this.copySurfaceDepth() } : frame);
    drawOnSurfaces(this.context, () => draw(decorations.getCommands(RenderPass.WorldDecoration).filter(isPickable)));
    gl.disable(gl.DEPTH_TEST);
    draw(decorations.getCommands(RenderPass.WorldOverlay).filter(isPickable));
    const viewOverlay = decorations.getCommands(RenderPass.ViewOverlay).filter(isPickable);
    if (viewOverlay.length > 0) {
      const { width, height, pixelRatio } = base;
      const isZeroToOne = this.context.capabilities.clipControl !== undefined;
      // The view's size in device pixels is divided by the pixel ratio: 1600 at a ratio of 2 gives
      // 800.
      writeViewProjection(width / pixelRatio, height / pixelRatio, isZeroToOne, this.viewProjection);
      draw(viewOverlay, { ...frame, projection: this.viewProjection });
    }
    gl.disable(gl.SCISSOR_TEST);
  }

  private copySurfaceDepth(): TextureHandle {
    const { context, width, height } = this;
    if (!this.surfaces) {
      const depth = new AttachmentTexture(context, width, height, texelFormats.depth32f);
      this.surfaces = { depth, frameBuffer: new FrameBuffer(context, [], depth) };
    }
    this.frameBuffer.blitTo(this.surfaces.frameBuffer, context.gl.DEPTH_BUFFER_BIT);
    // The lines that follow must go into the picks again, not into the copy.
    this.frameBuffer.bind();
    return this.surfaces.depth;
  }

  private getBatchBase({ batch, branch }: DrawCommand): number {
    // No batch has base 0, since numbering starts at 1.
    if (!batch) return 0;
    let byOrigin = this.bases.get(batch);
    if (!byOrigin) {
      byOrigin = new Map();
      this.bases.set(batch, byOrigin);
    }
    let base = byOrigin.get(branch.origin);
    if (base === undefined) {
      base = this.nextBase;
      this.nextBase += batch.features.numFeatures;
      byOrigin.set(branch.origin, base);
      // Pushed as the number is given out, which keeps `batches` in ascending order; `findBatch`
      // relies on that.
      this.batches.push({ base, batch, branch });
    }
    return base;
  }
}

/**
 * Decorations without a batch have no feature to report, and drawing them would overwrite the
 * picks of what lies behind. Scene commands aren't filtered this way, so they still hide what is
 * behind them.
 */
function isPickable({ batch }: DrawCommand): boolean {
  return batch !== undefined;
}

/** Returns whether any part of a command can lie in the rectangle. Only batches know where they are. */
function mayMeet(
  { batch, batchBranch }: DrawCommand,
  camera: Camera,
  rect: PixelRect,
  width: number,
  height: number,
): boolean {
  // In doubt the answer is yes: a needless draw costs time, whereas a skipped one would lose
  // features.
  if (!batch || batch.range.isNull || batchBranch.isViewCoords) return true;
  const m = batchBranch.getModelView(camera);
  const p = camera.projection;
  const { low, high } = batch.range;
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let corner = 0; corner < 8; corner++) {
    // The bits of `corner` choose the sides: 5 is high x, low y, high z.
    const x = corner & 1 ? high.x : low.x;
    const y = corner & 2 ? high.y : low.y;
    const z = corner & 4 ? high.z : low.z;
    const eyeX = m[0] * x + m[4] * y + m[8] * z + m[12];
    const eyeY = m[1] * x + m[5] * y + m[9] * z + m[13];
    const eyeZ = m[2] * x + m[6] * y + m[10] * z + m[14];
    const w = p[11] * eyeZ + p[15];
    // A corner at or behind the eye has no usable place in the window; dividing by its `w` would
    // mirror it or give infinity.
    if (w <= 0) return true;
    const windowX = (((p[0] * eyeX + p[8] * eyeZ + p[12]) / w) * 0.5 + 0.5) * width;
    // Turned over, since window rows go downwards: 1 in clip space becomes 0, and -1 becomes
    // `height`.
    const windowY = (0.5 - ((p[5] * eyeY + p[9] * eyeZ + p[13]) / w) * 0.5) * height;
    minX = Math.min(minX, windowX);
    maxX = Math.max(maxX, windowX);
    minY = Math.min(minY, windowY);
    maxY = Math.max(maxY, windowY);
  }
  // Wide lines reach out of their batch's box.
  const margin = 8;
  // With the margin, a box that ends at 95 still meets a rectangle that starts at 100, because 95
  // + 8 is 103.
  return (
    minX - margin < rect.right && maxX + margin > rect.left && minY - margin < rect.bottom && maxY + margin > rect.top
  );
}

/**
 * Two views of the same four bytes: writing the bits to one and reading the other gives the float
 * without converting its value.
 */
const floatWord = new Uint32Array(1);
const float = new Float32Array(floatWord.buffer);

/** Pixels in the order of WebGL, the bottom row first: the feature, then how near it is (a float) with its kind. */
class ReadPixels implements PixelBuffer {
  private readonly rect: PixelRect;
  private readonly words: Uint32Array;
  private readonly batches: readonly PickedBatch[];

  constructor(rect: PixelRect, words: Uint32Array, batches: readonly PickedBatch[]) {
    this.rect = rect;
    this.words = words;
    this.batches = batches;
  }

  getPixel(x: number, y: number): PixelData {
    const { left, top, right, bottom, selector = PixelSelector.All } = this.rect;
    // Written as a negation so that NaN, which fails each comparison, also gives the empty pixel.
    if (!(x >= left && x < right && y >= top && y < bottom)) return emptyPixel;
    // Four words a pixel, bottom row first. For a rectangle from (10, 20) to (14, 23), the pixel
    // (12, 20) is at (2 * 4 + 2) * 4 = 40.
    const at = ((bottom - 1 - Math.floor(y)) * (right - left) + Math.floor(x) - left) * 4;
    const nearness = this.words[at + 1];
    if (nearness === 0) return emptyPixel;
    // The lowest four bits hold the kind and are cleared, which costs the float a little
    // precision. A kind of 11 is type 3 with the planar bit 8.
    floatWord[0] = nearness & ~15;
    const kind = nearness & 15;
    const pixel =
      (selector & PixelSelector.GeometryAndDistance) === 0
        ? { distanceFraction: -1, type: PixelGeometryType.Unknown }
        : {
            distanceFraction: float[0],
            type: ((kind & 7) as PixelGeometryType) || PixelGeometryType.Unknown,
            isPlanar: (kind & 8) !== 0,
          };
    const id = (selector & PixelSelector.Feature) === 0 ? 0 : this.words[at];
    const picked = id === 0 ? undefined : this.findBatch(id);
    if (!picked) return pixel;
    const { batch, branch, base } = picked;
    // Numbers count on from the base: 6 in a batch with base 4 is the feature at index 2.
    const packed = batch.features.getPackedFeature(id - base, PackedFeature.create());
    return {
      ...pixel,
      feature: {
        elementId: Id64.fromUint32PairObject(packed.elementId),
        subCategoryId: Id64.fromUint32PairObject(packed.subCategoryId),
        geometryClass: withoutCutFaceFlag(packed.geometryClass),
      },
      modelId: Id64.fromUint32PairObject(packed.modelId),
      tileId: batch.options.tileId,
      varnix: branch.origin?.varnix,
      viewAttachmentId: branch.origin?.viewAttachmentId,
      inSectionDrawingAttachment: branch.origin?.inSectionDrawingAttachment,
    };
  }

  /** The batch with the greatest base that isn't above the id. */
  private findBatch(id: number): PickedBatch | undefined {
    // Finds the first base above the id, then steps back one. With bases 1, 4 and 9, the id 6
    // stops at index 2 and yields the batch at 4. An id below the first base gives `undefined`.
    let low = 0;
    let high = this.batches.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.batches[middle].base <= id) low = middle + 1;
      else high = middle;
    }
    return this.batches[low - 1];
  }
}
