import type { Frustum } from "#common/frustum/Frustum.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { FlashMode } from "#frontend/render/FlashSettings.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { RenderPlanEllipsoid } from "#frontend/render/RenderPlan.ts";
import { writeViewProjection } from "#frontend/webgl/draw/Camera.ts";
import { type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { writeTransform } from "#frontend/webgl/draw/matrices.ts";
import { RenderPass } from "#frontend/webgl/draw/RenderPass.ts";
import type { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { type AttachmentTexture, type TextureHandle, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { DrawCommand, RenderCommands } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { Sky } from "#frontend/webgl/graphics/Sky.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import { edgeCoverLines } from "#frontend/webgl/shaders/denseEdges.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";
import { findDepthPlace } from "./findDepthPlace.ts";
import { SceneBuffers } from "./SceneBuffers.ts";
import type { ScreenPrograms } from "./ScreenPrograms.ts";
import { ShadowMap, shadowMapSize } from "./ShadowMap.ts";
import { createSunVolumes, createWholeSunVolume, type SunVolume } from "./sunVolumes.ts";
import {
  areEdgesHeld,
  areLinesHeld,
  drawInPlaneOrder,
  drawOnSurfaces,
  findEdgeWeight,
  findLines,
  getDeepestOffset,
  getFrontOffset,
  hasLinesOnSurfaces,
} from "./surfaceOrder.ts";

/** A frame's parameters without what the compositor adds. */
export type BaseFrame = Omit<FrameParams, "output" | "projection" | "isHiddenEdges" | "sceneDepth">;

/**
 * After how long without frames to free what is only needed while one is drawn, in milliseconds. Without a graphics card
 * such textures are made in no time, compared with a frame.
 */
export function getPauseBeforeRelease({ capabilities }: GlContext): number {
  return capabilities.isSoftware ? 1000 : 30_000;
}

/** After how long without frames nobody seems to use a view, in milliseconds. */
const idleDelay = 30_000;

/** Runs a step of a frame, and may time it. */
export type RunStep = (name: string, draw: () => void) => void;

/**
 * Draws a frame step by step. The scene has a picture and depths of its own, which stay: what stands out and what lies
 * over the scene is drawn on a copy, so that a change there costs little however large the model is.
 */
export class SceneCompositor implements IDisposable {
  private readonly runStep: RunStep;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly programs: ScreenPrograms;
  private readonly buffers: SceneBuffers;
  private readonly viewProjection = new Float32Array(16);
  private readonly eyeToMap = new Float32Array(16);
  /** Whether nothing lies over the scene, so that it is the finished picture itself. */
  private isSceneBare = false;
  /** Whether the scene's depths lack those of its lines, see `joinLineDepths`. */
  private areLinesApart = false;
  /** Whether the scene's depths are those of its surfaces already, while these are drawn with several samples a pixel. */
  private hasSurfaceDepths = false;
  /** Whether the scene's picture lacks its edges, see `mixEdges`. */
  private areEdgesApart = false;
  /** Where in each pixel the scene's depths are, see `findDepthPlace`. */
  private depthPlace: readonly [x: number, y: number] = [0, 0];
  /** Keyed by the part of the view, from the nearest on; "whole" for views drawn in haste. */
  private readonly shadowMaps = new Map<number | "whole", ShadowMap>();
  private pauseTimer: ReturnType<typeof setTimeout> | undefined;

  /** Sizes are in device pixels. */
  constructor(
    context: GlContext,
    drawer: CommandDrawer,
    programs: ScreenPrograms,
    width: number,
    height: number,
    runStep: RunStep,
  ) {
    this.context = context;
    this.runStep = runStep;
    this.drawer = drawer;
    this.programs = programs;
    this.buffers = new SceneBuffers(context, width, height);
  }

  /** Draws the model and what lies behind it. In haste it does without what only pleases the eye. */
  drawScene(commands: RenderCommands, base: BaseFrame, samples: number, isHasty: boolean): void {
    const { gl, capabilities } = this.context;
    const { is3d, viewFlags } = base.plan;
    const frame = { ...this.toFrame(base, ProgramOutput.Color), areEdgesFree: isHasty };
    // Where the processor draws, a frame of textured walls takes a fifth longer with sharp ones.
    this.context.imageQuality = !capabilities.isSoftware || samples > 1 ? "sharp" : isHasty ? "rough" : "smooth";
    this.drawer.updateClassifiers(commands, frame);
    const target = samples > 1 ? this.buffers.getMultisampledScene(samples) : this.buffers.scene;
    this.depthPlace = samples > 1 ? findDepthPlace(this.context, this.programs, samples) : [0, 0];
    target.bind();
    this.areLinesApart = false;
    this.hasSurfaceDepths = false;
    this.runStep("Background", () => this.drawBackground(commands, frame, this.toViewFrame(base)));
    this.runStep("Surfaces", () => this.drawSurfaces(commands, frame));
    const clouds = commands.getCommands(RenderPass.PointCloud);
    const plainClouds = clouds.filter((command) => !hasEyeDomeLight(command));
    this.setDepth("write");
    this.drawer.draw(plainClouds, frame);
    this.areEdgesApart = false;
    this.runStep("Lines", () => this.drawLines(commands, frame, target));
    if (target !== this.buffers.scene) {
      target.blitTo(this.areEdgesApart ? this.buffers.edged : this.buffers.scene, gl.COLOR_BUFFER_BIT);
      if (!this.hasSurfaceDepths) target.blitTo(this.buffers.scene, gl.DEPTH_BUFFER_BIT);
    }
    if (this.areEdgesApart) this.runStep("Dense edges", () => this.mixEdges(commands, frame));
    const steps: [name: string, draw: () => void][] = [];
    if (plainClouds.length < clouds.length) {
      steps.push(["Point clouds", () => this.drawPointClouds(clouds.filter(hasEyeDomeLight), frame)]);
    }
    if (is3d && viewFlags.shadows) steps.push(["Shadows", () => this.drawShadows(commands, frame, isHasty)]);
    if (is3d && viewFlags.ambientOcclusion && !isHasty && this.buffers.hasFloats)
      steps.push(["Ambient occlusion", () => this.drawAmbientOcclusion(frame)]);

    if (base.plan.atmosphere && is3d) steps.push(["Atmosphere", () => this.drawAtmosphere(frame)]);
    const translucent = commands.getCommands(RenderPass.Translucent);
    const mixed = commands.getCommands(RenderPass.Opaque).filter((command) => this.hasTranslucentParts(command, frame));
    if (translucent.length + mixed.length > 0) {
      steps.push(["Translucency", () => this.drawTranslucent(translucent, mixed, this.alignToDepths(frame))]);
    }
    // All of them go by the depths of the scene.
    if (steps.length > 0) this.joinLineDepths();
    for (const [name, draw] of steps) this.runStep(name, draw);
  }

  /** The finished picture. */
  get output(): FrameBuffer {
    return this.isSceneBare ? this.buffers.scene : this.buffers.ownOutput;
  }

  /**
   * Draws the finished picture into the lower left of the canvas, or into `target`. All cores share that, unlike the copying
   * of pixels.
   */
  drawToCanvas(target?: FrameBuffer): void {
    const { gl } = this.context;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.get() ?? null);
    gl.viewport(0, 0, this.buffers.width, this.buffers.height);
    this.setBlending(false);
    this.setDepth("ignore");
    this.programs.draw("copy", { color: this.isSceneBare ? this.buffers.sceneColor : this.buffers.outputColor });
  }

  /** Copies the scene, then draws what stands out in it, decorations and overlays. */
  drawOutput(scene: RenderCommands, decorations: RenderCommands, base: BaseFrame, flashIntensity: number): void {
    clearTimeout(this.pauseTimer);
    this.pauseTimer = setTimeout(() => this.releaseScratch(), getPauseBeforeRelease(this.context));
    const { gl } = this.context;
    const { plan } = base;
    const frame = { ...this.toFrame(base, ProgramOutput.Color), contours: undefined };
    // The marks of elements that classify others may have changed.
    this.drawer.updateClassifiers(scene, frame);
    const emphasized = this.findEmphasized(scene);
    if (emphasized.length > 0) this.runStep("Emphasis", () => this.drawEmphasis(emphasized, base));

    const world = decorations.getCommands(RenderPass.WorldDecoration);
    const hasOverlays =
      decorations.hasCommands(RenderPass.WorldOverlay) || decorations.hasCommands(RenderPass.ViewOverlay);
    this.isSceneBare = emphasized.length + world.length === 0 && !hasOverlays;
    if (this.isSceneBare) return;
    if (world.length > 0) this.joinLineDepths();
    const output = world.length > 0 ? this.buffers.outputWithDepth : this.buffers.ownOutput;
    this.buffers.scene.copyColorTo(this.buffers.outputColor);
    if (world.length > 0) this.buffers.scene.blitTo(output, gl.DEPTH_BUFFER_BIT);
    this.setDepth("ignore");
    this.setBlending(true);
    if (emphasized.length > 0) {
      // Also where depths are needed later: with them, drivers would compile the program again.
      this.buffers.ownOutput.bind();
      const { hiliteSettings: hilite, emphasisSettings: emphasis, flashSettings } = plan;
      this.programs.draw("emphasize", {
        color: this.buffers.emphasisTexture,
        hilite,
        emphasis,
        flashIntensity: flashSettings.litMode === FlashMode.Hilite ? -flashIntensity : flashIntensity,
      });
    }
    output.bind();
    if (world.length > 0) {
      this.setDepth("write");
      const aligned = this.alignToDepths(frame);
      const isTranslucent = ({ primitive, branch }: DrawCommand) =>
        primitive.geometry.getPass(branch.viewFlags) === "translucent";
      drawOnSurfaces(this.context, () => {
        this.drawer.draw(
          world.filter((command) => !isTranslucent(command)),
          aligned,
        );
        this.setDepth("test");
        this.drawer.draw(world.filter(isTranslucent), aligned);
      });
    }
    this.setDepth("ignore");
    this.drawer.draw(decorations.getCommands(RenderPass.WorldOverlay), frame);
    this.drawer.draw(decorations.getCommands(RenderPass.ViewOverlay), this.toViewFrame(base));
  }

  /** Draws the finished picture again with a program that reads it. `use` returns false when there is none. */
  changeOutput(use: (picture: AttachmentTexture) => boolean): void {
    const { gl } = this.context;
    this.detachOutput();
    const picture = this.buffers.getTexture("picture", texelFormats.rgba8, 1, true);
    this.output.copyColorTo(picture);
    this.output.bind();
    this.setBlending(false);
    this.setDepth("ignore");
    gl.bindVertexArray(null);
    if (use(picture)) gl.drawArrays(gl.TRIANGLES, 0, 3);
  }

  /** Shows which features were picked, each in a colour of its own, in place of the picture. */
  showPicks(picks: TextureHandle): void {
    this.detachOutput();
    this.output.bind();
    this.setBlending(false);
    this.setDepth("ignore");
    this.programs.draw("pickedFeatures", { color: picks });
  }

  /** Leaves the scene as it is while the finished picture is changed. */
  private detachOutput(): void {
    if (this.isSceneBare) this.buffers.scene.copyColorTo(this.buffers.outputColor);
    this.isSceneBare = false;
  }

  /** Returns once the graphics card has drawn everything. */
  waitUntilDone(): void {
    const { gl } = this.context;
    this.output.bind();
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  }

  private drawBackground(commands: RenderCommands, frame: FrameParams, viewFrame: FrameParams): void {
    const { gl } = this.context;
    const { r, g, b, t } = frame.plan.bgColor.colors;
    const alpha = 1 - t / 255;
    gl.depthMask(true);
    gl.clearColor((r / 255) * alpha, (g / 255) * alpha, (b / 255) * alpha, alpha);
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
    this.setBlending(true);
    this.setDepth("ignore");
    this.drawer.draw(commands.getCommands(RenderPass.Background), viewFrame);
    if (commands.sky) this.drawSky(commands.sky, frame);
    this.drawer.draw(commands.getCommands(RenderPass.BackgroundMap), frame);
  }

  private drawSurfaces(commands: RenderCommands, frame: FrameParams): void {
    this.setDepth("write");
    this.drawLayers(commands.getCommands(RenderPass.Layers), frame);
    const isGivingWay = hasLinesOnSurfaces(this.context, commands, frame);
    this.drawOpaque(commands.getCommands(RenderPass.Opaque), frame, isGivingWay);
    // The features and texels of translucent meshes that are opaque.
    const translucent = commands.getCommands(RenderPass.Translucent);
    this.drawOpaque(
      translucent.filter((command) => this.drawer.getLookup(command)?.anyOpaque || hasMixedTexture(command)),
      frame,
      isGivingWay,
      1,
    );
  }

  private drawLines(commands: RenderCommands, base: FrameParams, target: FrameBuffer): void {
    const { gl } = this.context;
    const { lines, heldEdges, edges, surfaceOffset } = findLines(this.context, commands, base);
    const hidden = commands.getCommands(RenderPass.HiddenEdge);
    const heldHidden = areEdgesHeld(this.context, base) ? hidden : [];
    const isHeld = areLinesHeld(this.context, base) && lines.length + heldEdges.length + heldHidden.length > 0;
    const frame = isHeld ? this.holdLines({ ...base, surfaceOffset }, target, lines.length > 0) : base;
    // Held lines read the depths of surfaces, which can't be drawn into meanwhile.
    this.areLinesApart = isHeld && target === this.buffers.scene && lines.length > 0;
    if (this.areLinesApart) {
      // To copy all depths would take longer than to draw the lines, where the processor draws.
      this.buffers.lines.bind();
      gl.clear(gl.DEPTH_BUFFER_BIT);
    }
    this.setBlending(true);
    this.setDepth("write");
    this.drawer.draw(lines, frame);
    // Edges lie on surfaces, whose depths are smooth where theirs aren't: light and shadow go by them.
    if (heldEdges.length + heldHidden.length > 0) {
      this.beginEdges(target, base, true);
      this.setDepth(target === this.buffers.scene && !this.areLinesApart ? "ignore" : "test");
      this.drawer.draw(heldEdges, frame);
      this.setDepth("ignore");
      this.drawer.draw(heldHidden, { ...frame, isHiddenEdges: true });
    }
    if (edges.length + hidden.length === heldHidden.length) return;
    this.joinLineDepths();
    this.beginEdges(target, base, false);
    this.setBlending(true);
    this.setDepth("test");
    this.drawer.draw(edges, base);
    this.setDepth("behind");
    if (heldHidden.length === 0) this.drawer.draw(hidden, { ...base, isHiddenEdges: true });
  }

  /** Returns the frame for lines that go by the depths of the surfaces, which are drawn by then. */
  private holdLines(frame: FrameParams, target: FrameBuffer, hasFreeLines: boolean): FrameParams {
    const { scene, surfaces, sceneDepth, secondDepth } = this.buffers;
    if (target === scene) return { ...frame, sceneDepth };
    // Edges leave the depths as they are.
    this.hasSurfaceDepths = !hasFreeLines;
    target.blitTo(hasFreeLines ? surfaces : scene, this.context.gl.DEPTH_BUFFER_BIT);
    target.bind();
    return { ...frame, sceneDepth: hasFreeLines ? secondDepth : sceneDepth, depthPlace: this.depthPlace };
  }

  /**
   * Draws into a copy of the scene's picture from then on, which `mixEdges` takes. On coloured surfaces little bodies have no
   * edges, so that these never cover most of it: there they are drawn at once.
   */
  private beginEdges(target: FrameBuffer, { plan }: FrameParams, areHeld: boolean): void {
    const { renderMode } = plan.viewFlags;
    const isSingle = target === this.buffers.scene;
    if (renderMode === RenderMode.SmoothShade || renderMode === RenderMode.SolidFill) {
      (isSingle && areHeld ? this.buffers.lines : target).bind();
      return;
    }
    if (!this.areEdgesApart) {
      if (isSingle) this.buffers.scene.copyColorTo(this.buffers.edgedColor);
      else target.blitTo(this.buffers.scene, this.context.gl.COLOR_BUFFER_BIT);
      this.areEdgesApart = true;
    }
    (!isSingle ? target : areHeld ? this.buffers.edgedLines : this.buffers.edgedWithDepth).bind();
  }

  /** Puts edges into the scene's picture. Where they would cover most of it, they are paler. */
  private mixEdges(commands: RenderCommands, frame: FrameParams): void {
    this.setBlending(false);
    this.setDepth("ignore");
    const lineWidth = Math.max(Math.round(findEdgeWeight(commands, frame) * frame.pixelRatio), 1);
    const getSmall = (name: string) =>
      this.buffers.getTexture(`${name} ${lineWidth}`, texelFormats.r8, edgeCoverLines * lineWidth);
    const [cover, opacity] = [getSmall("edgeCover"), getSmall("edgeOpacity")];
    this.buffers.getFrameBuffer(`edgeCover ${lineWidth}`, () => [[cover]]).bind();
    this.programs.draw("edgeCover", { color: this.buffers.sceneColor, second: this.buffers.edgedColor, lineWidth });
    this.buffers.getFrameBuffer(`edgeOpacity ${lineWidth}`, () => [[opacity]]).bind();
    this.programs.draw("edgeOpacity", { color: cover });
    this.buffers.sceneWithoutDepth.bind();
    this.setBlending(true);
    this.programs.draw("mixEdges", { color: this.buffers.edgedColor, second: opacity, lineWidth });
  }

  /** Adds the depths of lines to those of the scene, if they were drawn apart. Binds a frame buffer of its own. */
  private joinLineDepths(): void {
    if (!this.areLinesApart) return;
    this.areLinesApart = false;
    this.buffers.depths.bind();
    this.setDepth("write");
    this.programs.draw("copyDepth", { color: this.buffers.secondDepth });
  }

  get shadowFrustum(): Frustum | undefined {
    return this.shadowMaps.values().next().value?.frustum;
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    this.buffers.collectStatistics(statistics);
    const { classifierBytesUsed, clipBytesUsed } = this.drawer;
    if (classifierBytesUsed > 0) statistics.addPlanarClassifier(classifierBytesUsed);
    if (clipBytesUsed > 0) statistics.addClipVolume(clipBytesUsed);
    for (const { texture } of this.shadowMaps.values())
      if (texture.isUploaded) statistics.addShadowMap(texture.bytesUsed);
  }

  /** Frees all but the scene and the finished picture. What the next frame needs of it is made again. */
  private releaseScratch(): void {
    this.joinLineDepths();
    const { sceneColor, sceneDepth, outputColor } = this.buffers;
    this.buffers.release(this.isSceneBare ? [sceneColor, sceneDepth] : [sceneColor, sceneDepth, outputColor]);
    for (const [part, map] of this.shadowMaps) if (part !== "whole") map.release();
    // That one is needed as soon as the view moves.
    this.pauseTimer = setTimeout(() => this.shadowMaps.get("whole")?.release(), idleDelay);
  }

  dispose(): void {
    clearTimeout(this.pauseTimer);
    for (const map of this.shadowMaps.values()) map.dispose();
    this.buffers.dispose();
  }

  /** @param isGivingWay whether surfaces give way to the edges that lie on them */
  private drawOpaque(commands: readonly DrawCommand[], frame: FrameParams, isGivingWay: boolean, alphaTest?: 1): void {
    const isMixed = (command: DrawCommand) => this.hasTranslucentParts(command, frame);
    this.setBlending(false);
    drawInPlaneOrder(this.context, commands, frame, isGivingWay, (surfaces) => {
      const plain = surfaces.filter((command) => !isMixed(command));
      const pictures = plain.filter(isOnOpaque);
      const grounds = pictures.length > 0 ? plain.filter((command) => !isOnOpaque(command)) : plain;
      this.drawer.draw(grounds, frame, { alphaTest });
      if (pictures.length > 0) {
        this.setBlending(true);
        this.drawer.draw(pictures, frame, { alphaTest });
        this.setBlending(false);
      }
      if (plain.length < surfaces.length) this.drawer.draw(surfaces.filter(isMixed), frame, { alphaTest: 1 });
    });
  }

  /** Whether some features of an opaque mesh, or places on it, are drawn as translucent ones. */
  private hasTranslucentParts(command: DrawCommand, frame: FrameParams): boolean {
    if (this.drawer.hasTranslucentTheme(command, frame)) return true;
    const lookup = this.drawer.getLookup(command);
    if (!lookup) return false;
    return command.branch.viewFlags.transparency ? lookup.anyTranslucent : lookup.anyAlwaysTranslucent;
  }

  /** The layers of a plan lie over each other in their order, whatever their heights are. */
  private drawLayers(commands: readonly DrawCommand[], frame: FrameParams): void {
    if (commands.length === 0) return;
    const { gl } = this.context;
    this.setBlending(true);
    gl.depthFunc(gl.ALWAYS);
    this.drawer.draw(commands, frame);
    gl.depthFunc(gl.GEQUAL);
  }

  /**
   * Moves what is drawn next by less than a pixel, to where the scene's depths were taken. What lies closely above a slanted
   * surface would be hidden otherwise.
   */
  private alignToDepths(frame: FrameParams): FrameParams {
    const [x, y] = this.depthPlace;
    if (x === 0 && y === 0) return frame;
    const projection = frame.projection.slice();
    for (let column = 0; column < 16; column += 4) {
      projection[column] -= ((2 * x) / this.buffers.width) * projection[column + 3];
      projection[column + 1] -= ((2 * y) / this.buffers.height) * projection[column + 3];
    }
    return { ...frame, projection };
  }

  private drawTranslucent(
    translucent: readonly DrawCommand[],
    mixed: readonly DrawCommand[],
    frame: FrameParams,
  ): void {
    const { gl } = this.context;
    const opened = this.drawer.findOpened([...translucent, ...mixed], frame);
    if (opened.length > 0) this.countOpenings(opened, frame);
    this.buffers.translucent.bind();
    gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 1]);
    gl.clearBufferfv(gl.COLOR, 1, [0, 0, 0, 0]);
    gl.enable(gl.BLEND);
    gl.blendFuncSeparate(gl.ONE, gl.ONE, gl.ZERO, gl.ONE_MINUS_SRC_ALPHA);
    this.setDepth("test");
    // Moved, what lies in one plane with others isn't as deep as they are to the last bit.
    gl.enable(gl.POLYGON_OFFSET_FILL);
    gl.polygonOffset(0.05, 8);
    const openings = opened.length > 0 ? this.buffers.openingsTexture : undefined;
    const params = { ...frame, output: ProgramOutput.Translucent, openings };
    const isMixed = (command: DrawCommand) =>
      this.drawer.getLookup(command)?.anyOpaque === true || hasMixedTexture(command);
    this.drawer.draw(
      translucent.filter((command) => !isMixed(command)),
      params,
    );
    this.drawer.draw([...translucent.filter(isMixed), ...mixed], params, { alphaTest: 2 });
    gl.disable(gl.POLYGON_OFFSET_FILL);

    this.buffers.sceneWithoutDepth.bind();
    this.setBlending(true);
    this.setDepth("ignore");
    this.programs.draw("mixTranslucent", { color: this.buffers.sumTexture, second: this.buffers.weightTexture });
  }

  /** Finds out where the view looks into bodies that a clip has opened. */
  private countOpenings(bodies: readonly DrawCommand[], frame: FrameParams): void {
    const { gl } = this.context;
    // Without negative numbers, nothing can be counted: then all are taken for open.
    const { hasFloats } = this.buffers;
    this.buffers.openings.bind();
    gl.clearBufferfv(gl.COLOR, 0, [hasFloats ? 0 : 1, 0, 0, 0]);
    if (!hasFloats) return;
    this.setDepth("ignore");
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE);
    // Not the opaque bodies of the same meshes.
    this.drawer.draw(bodies, { ...frame, output: ProgramOutput.Openings }, { alphaTest: 2 });
  }

  private drawSky(sky: Sky, { camera, plan }: FrameParams): void {
    const name = sky.cube ? "skyCube" : sky.sphere ? "skySphere" : "skyGradient";
    this.programs.draw(name, { sky: { sky, camera, up: plan.upVector } });
  }

  private drawAmbientOcclusion({ camera, plan }: FrameParams): void {
    const { gl } = this.context;
    const { projection: p } = camera;
    this.setBlending(false);
    this.setDepth("ignore");
    this.buffers.occlusion.bind();
    const halfWidth = 1 / p[0];
    const sceneSize = camera.isPerspective ? (camera.near + camera.far) * 0.5 * halfWidth : halfWidth;
    this.programs.draw("ambientOcclusion", {
      color: this.buffers.sceneDepth,
      camera,
      ambientOcclusion: {
        radius: plan.ao?.radius ?? Math.min(2, sceneSize * 0.045),
        intensity: plan.ao?.intensity ?? 1.8,
      },
    });
    this.buffers.blurredOcclusion.bind();
    this.programs.draw("blurOcclusion", { color: this.buffers.occlusionTexture });
    this.buffers.sceneWithoutDepth.bind();
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ZERO, gl.SRC_COLOR);
    this.programs.draw("enlargeOcclusion", { color: this.buffers.blurredTexture, second: this.buffers.sceneDepth });
  }

  /** Draws points that are shaded by their distances from each other, as they have no surface to be lit. */
  private drawPointClouds(commands: readonly DrawCommand[], frame: FrameParams): void {
    const { gl } = this.context;
    for (const [settings, clouds] of Map.groupBy(commands, ({ branch }) => branch.reality?.pointCloud)) {
      if (!settings) continue;
      this.buffers.points.bind();
      gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 0]);
      this.setBlending(false);
      this.setDepth("write");
      this.drawer.draw(clouds, frame);
      this.buffers.sceneWithoutDepth.bind();
      this.setBlending(true);
      this.setDepth("ignore");
      this.programs.draw("eyeDome", {
        color: this.buffers.sceneDepth,
        second: this.buffers.pointsTexture,
        camera: frame.camera,
        eyeDome: { settings, pixelRatio: frame.pixelRatio },
      });
    }
  }

  private drawAtmosphere({ camera, plan, lights }: FrameParams): void {
    const { atmosphere: settings, ellipsoid = RenderPlanEllipsoid.createEarth() } = plan;
    const eyeToWorld = camera.worldToEye.inverse();
    if (!settings || !eyeToWorld) return;
    writeTransform(ellipsoid.worldToUnitBall.multiplyTransformTransform(eyeToWorld), this.eyeToMap);
    const [x, y, z] = lights.values;
    this.buffers.sceneWithoutDepth.bind();
    this.setBlending(true);
    this.setDepth("ignore");
    this.programs.draw("atmosphere", {
      color: this.buffers.sceneDepth,
      camera,
      atmosphere: { settings, eyeToEarth: this.eyeToMap, toSun: { x, y, z }, radius: ellipsoid.ellipsoidRadii.z },
    });
  }

  /** In haste with one map for the whole scene, which holds while the view moves. */
  private drawShadows(commands: RenderCommands, frame: FrameParams, isHasty: boolean): void {
    const { camera, lights } = frame;
    if (lights.daylight === 0) return;
    const scene = commands.getCommands(RenderPass.Opaque);
    // The ground and scans cast none: maps would have to cover all of the earth that is seen.
    const casters = scene.filter(({ branch }) => branch.viewFlags.shadows);
    const { sunDirection } = lights;
    if (isHasty) {
      const volume = createWholeSunVolume(casters, camera, sunDirection);
      if (volume) this.drawShadowsOf("whole", volume, commands, frame);
      return;
    }
    const { isSoftware } = this.context.capabilities;
    const hasGround = casters.length < scene.length;
    const volumes = createSunVolumes(casters, hasGround, camera, sunDirection, shadowMapSize, isSoftware);
    for (const [part, volume] of volumes.entries()) this.drawShadowsOf(part, volume, commands, frame);
  }

  private drawShadowsOf(part: number | "whole", volume: SunVolume, commands: RenderCommands, frame: FrameParams): void {
    const { camera, plan, lights } = frame;
    const { gl } = this.context;
    const map = this.shadowMaps.get(part) ?? new ShadowMap(this.context, this.drawer);
    this.shadowMaps.set(part, map);
    map.update(volume, commands.getCommands(RenderPass.Opaque), frame);
    const { eyeToMap } = this;
    map.writeEyeToMap(camera, eyeToMap);
    // Surfaces that gave way to edges and other models would lie in their own shadow: all points come nearer to the eye.
    const offset = getDeepestOffset(camera);
    if (camera.isPerspective) for (let i = 0; i < 12; i++) eyeToMap[i] *= 1 - offset;
    else for (let row = 0; row < 3; row++) eyeToMap[12 + row] += offset * eyeToMap[8 + row];
    this.buffers.sceneWithoutDepth.bind();
    this.setDepth("ignore");
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ZERO, gl.SRC_COLOR);
    const [x, y, z] = lights.values;
    this.programs.draw("shadows", {
      color: this.buffers.sceneDepth,
      camera,
      shadow: {
        map: map.texture,
        eyeToMap,
        toSun: { x, y, z },
        texelSize: map.texelSize,
        color: plan.shadowColor ?? { r: 128, g: 128, b: 128 },
        strength: lights.daylight,
        // Farther away, maps are coarse enough.
        frontOffset: part === 0 && hasLinesOnSurfaces(this.context, commands, frame) ? getFrontOffset(camera) : 0,
        bias: ((plan.shadowBias ?? 0) * map.texelSize * shadowMapSize) / map.depth,
        from: volume.from,
        to: volume.to,
      },
    });
  }

  private findEmphasized(commands: RenderCommands): DrawCommand[] {
    const passes = [
      RenderPass.Opaque,
      RenderPass.Layers,
      RenderPass.Translucent,
      RenderPass.Linear,
      RenderPass.PointCloud,
    ];
    return passes.flatMap((pass) => commands.getCommands(pass).filter((command) => this.drawer.isEmphasized(command)));
  }

  private drawEmphasis(commands: readonly DrawCommand[], base: BaseFrame): void {
    const { gl } = this.context;
    this.joinLineDepths();
    this.buffers.emphasis.bind();
    gl.clearColor(0, 0, 0, 0);
    gl.clear(gl.COLOR_BUFFER_BIT);
    this.setDepth("ignore");
    gl.enable(gl.BLEND);
    gl.blendEquation(gl.MAX);
    const frame = { ...this.toFrame(base, ProgramOutput.Emphasis), sceneDepth: this.buffers.sceneDepth };
    this.drawer.draw(commands, frame, { needsFeatures: true });
    gl.blendEquation(gl.FUNC_ADD);
  }

  private toFrame(base: BaseFrame, output: ProgramOutput): FrameParams {
    return { ...base, output, projection: base.camera.projection, isHiddenEdges: false, sceneDepth: undefined };
  }

  private toViewFrame(base: BaseFrame): FrameParams {
    const { width, height, pixelRatio } = base;
    const isZeroToOne = this.context.capabilities.clipControl !== undefined;
    writeViewProjection(width / pixelRatio, height / pixelRatio, isZeroToOne, this.viewProjection);
    return { ...this.toFrame(base, ProgramOutput.Color), projection: this.viewProjection };
  }

  /** Colours are premultiplied. */
  private setBlending(isOn: boolean): void {
    const { gl } = this.context;
    if (!isOn) gl.disable(gl.BLEND);
    else {
      gl.enable(gl.BLEND);
      gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    }
  }

  private setDepth(use: "ignore" | "test" | "write" | "behind"): void {
    const { gl } = this.context;
    if (use === "ignore") gl.disable(gl.DEPTH_TEST);
    else gl.enable(gl.DEPTH_TEST);
    gl.depthMask(use === "write");
    gl.depthFunc(use === "behind" ? gl.LESS : gl.GEQUAL);
  }
}

function hasEyeDomeLight({ branch }: DrawCommand): boolean {
  return (branch.reality?.pointCloud.edlMode ?? "off") !== "off";
}

function hasMixedTexture({ primitive: { geometry }, branch }: DrawCommand): boolean {
  return geometry instanceof SurfaceGeometry && geometry.hasMixedTexture(branch.viewFlags);
}

/** Whether it has pictures for a piece of terrain that is drawn before. */
function isOnOpaque({ primitive }: DrawCommand): boolean {
  return primitive.layers?.isOnOpaque === true;
}
