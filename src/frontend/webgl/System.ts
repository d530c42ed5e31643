import type { Frustum } from "#common/frustum/Frustum.ts";
import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import type { MeshParams } from "#common/render/table/MeshParams.ts";
import type { PointStringParams, PolylineParams } from "#common/render/table/PolylineParams.ts";
import { GradientMode, type GradientSymb } from "#common/symbology/Gradient.ts";
import { type ImageBuffer, ImageBufferFormat } from "#common/symbology/ImageBuffer.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import type { RenderSystemDebugControl } from "#frontend/render/DebugControls.ts";
import { GraphicBranch, type GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import type { ClipVectorLike } from "#frontend/render/RenderClipVolume.ts";
import type { GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import {
  type BatchOptions,
  type CreateRenderMaterialArgs,
  type CreateTextureArgs,
  type DrapedPicture,
  type InstancedGraphicParams,
  maxDrapedPictures,
  type PixelImage,
  type PlanarGridArgs,
  type PointCloudArgs,
  type RealityMeshGraphicArgs,
  type RenderGeometry,
  RenderSystem,
  type RenderSystemOptions,
  type SkyBoxArgs,
  type TextureLayer,
} from "#frontend/render/RenderSystem.ts";
import type { ScreenSpaceEffectBuilder, ScreenSpaceEffectParams } from "#frontend/render/ScreenSpaceEffectBuilder.ts";
import { loadImagesAhead } from "#frontend/render/TextureLoader.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ClipVolume } from "./draw/ClipVolume.ts";
import { ScreenPrograms } from "./frame/ScreenPrograms.ts";
import { ScreenSpaceEffects } from "./frame/ScreenSpaceEffects.ts";
import { GlContext } from "./gl/GlContext.ts";
import { GpuTimer } from "./gl/GpuTimer.ts";
import { LineCodes } from "./gl/lineCodes.ts";
import { DataTexture, texelFormats } from "./gl/TextureHandle.ts";
import { waitUntilDrawn } from "./gl/waitUntilDrawn.ts";
import { CachedGeometry } from "./graphics/CachedGeometry.ts";
import { divideForGrid } from "./graphics/divideForGrid.ts";
import { AnimationTransformBranch, Batch, Branch, GraphicsArray, Layer } from "./graphics/Graphic.ts";
import { GridGeometry } from "./graphics/GridGeometry.ts";
import { InstanceBuffers } from "./graphics/InstanceBuffers.ts";
import { PointStringGeometry, PolylineGeometry } from "./graphics/LinearGeometry.ts";
import { Material } from "./graphics/Material.ts";
import { MeshGeometry } from "./graphics/MeshGeometry.ts";
import { PlanarClassifier } from "./graphics/PlanarClassifier.ts";
import { PointCloudGeometry } from "./graphics/PointCloudGeometry.ts";
import { PrimitiveGraphic, SurfaceLayers } from "./graphics/Primitive.ts";
import { Sky } from "./graphics/Sky.ts";
import { Texture } from "./graphics/Texture.ts";
import { TextureArrays } from "./graphics/TextureArrays.ts";
import { VertexLookup } from "./graphics/VertexLookup.ts";
import { OffScreenTarget } from "./OffScreenTarget.ts";
import { OnScreenTarget } from "./OnScreenTarget.ts";
import { type RehearsedThing, type RehearsedUse, rehearseFrame } from "./rehearseFrame.ts";
import { Techniques } from "./shaders/Techniques.ts";
import type { SceneProgress, Target } from "./Target.ts";

/** How often to look whether programs are compiled, in milliseconds. */
const pollInterval = 5;
/** Within what time after the preparation the first picture often comes, in milliseconds. */
const pictureDelay = 150;
/** For at most this long, the programs of textures go before others, in milliseconds. */
const longLoading = 700;
/** Who opens a model at once has a view within this time, in milliseconds. */
const pointingDelay = 1000;
/** The page hears of a lost graphics card within this time. */
const lossDelay = 1000;

/**
 * The render system that draws, with WebGL 2 on a canvas of its own. All views share its context. When that is lost, as
 * after the restart of a driver, everything is made again from what graphics keep; views draw nothing until then.
 */
export class System extends RenderSystem implements RenderSystemDebugControl {
  readonly context: GlContext;
  readonly techniques: Techniques;
  readonly screenPrograms: ScreenPrograms;
  readonly screenSpaceEffects: ScreenSpaceEffects;
  readonly gpuTimer: GpuTimer;
  readonly lineCodes = new LineCodes();
  readonly lineCodeTexture: DataTexture;
  /** What is still to be drawn once, so that nobody waits for it when they point at elements. Software takes some 100 ms for each. */
  private readonly pointingSteps: [thing: RehearsedThing, use: RehearsedUse][] = [
    ["edges", "see"],
    ["body", "pick"],
    ["surface", "pick"],
    ["edges", "pick"],
    ["body", "flash"],
    ["surface", "flash"],
    ["edges", "flash"],
  ];
  /** When the graphics card was ready for textures. */
  private texturedTime = Number.POSITIVE_INFINITY;
  private blankTexture: Texture | undefined;
  private readonly targets = new Set<Target>();
  /** The textures that belong to a connection, by their keys. */
  private readonly textures = new Map<object, Map<string, Texture>>();
  /** The texture arrays of each connection. */
  private readonly textureArrays = new Map<object, TextureArrays>();

  dpiAwareLOD: boolean;

  private constructor(context: GlContext, options: RenderSystemOptions) {
    super(options);
    this.dpiAwareLOD = options.dpiAwareLOD !== false;
    this.context = context;
    this.techniques = new Techniques(context);
    this.screenSpaceEffects = new ScreenSpaceEffects(context);
    this.gpuTimer = new GpuTimer(context);
    this.screenPrograms = new ScreenPrograms(context);
    const { patterns } = this.lineCodes;
    const bytes = new Uint8Array(patterns.buffer);
    this.lineCodeTexture = new DataTexture(context, 1, patterns.length, bytes, texelFormats.rgba8ui);
    context.onLost.addListener(() => this.onContextLost.raiseEvent());
    context.onRestored.addListener(() => this.onContextRestored.raiseEvent());
    this.lineCodes.onAssigned.addListener(() => this.lineCodeTexture.invalidate());
  }

  /** Throws when the page can't draw with WebGL 2. The message says what is missing. */
  static create(options: RenderSystemOptions = {}): System {
    return new System(GlContext.create(options), options);
  }

  /** The canvas that is drawn on. A single view shows it. */
  get canvas(): HTMLCanvasElement {
    return this.context.canvas;
  }

  override get isValid(): boolean {
    return true;
  }

  override get isContextLost(): boolean {
    return this.context.isLost;
  }

  override get maxTextureSize(): number {
    return this.context.capabilities.maxTextureSize;
  }

  override get supportsLogZBuffer(): boolean {
    return this.context.capabilities.clipControl !== undefined;
  }

  override get isSoftware(): boolean {
    return this.context.capabilities.isSoftware;
  }

  override doIdleWork(): boolean {
    return !this.context.isLost && this.techniques.doIdleWork();
  }

  override get debugControl(): RenderSystemDebugControl {
    return this;
  }

  get isGLTimerSupported(): boolean {
    return this.gpuTimer.isSupported;
  }

  get onFrameTimed(): GpuTimer["onFrameTimed"] {
    return this.gpuTimer.onFrameTimed;
  }

  /**
   * Gets the graphics card ready to draw what nearly all models have. Its programs compile while the page goes on. Drawing
   * with them holds the page up, and so waits until the app has started.
   */
  async prepare(hasStarted: Promise<void>): Promise<void> {
    this.techniques.beginCompiling();
    if (!this.isSoftware) {
      this.techniques.beginCompilingLines();
      this.techniques.beginCompilingBodies();
    }
    this.screenPrograms.beginCompiling();
    this.context.gl.flush();
    await hasStarted;
    if (!(await waitUntilDrawn(this.context, pollInterval))) return;
    while (this.techniques.isCompiling || this.screenPrograms.isCompiling) await QoDuration.wait(pollInterval);
    if (this.techniques.isInUse || this.context.isLost) return;
    // First all programs: later each answer would also wait for what is drawn.
    this.techniques.finishCompiling();
    this.screenPrograms.finishCompiling();
    this.techniques.drawsBodiesAsOpen = this.techniques.omitsShine = this.isSoftware;
    await this.rehearse(this.isSoftware ? ["surface"] : ["surface", "line", "body"]);
    if (this.isSoftware) await this.prepareOthers();
    await this.preparePointing();
  }

  /**
   * Gets ready to draw closed bodies faster, and for lines. Software takes 30 to 100 ms for each and draws nothing else
   * meanwhile, so what a picture that is on its way needs goes first.
   */
  private async prepareOthers(): Promise<void> {
    const { techniques, context } = this;
    await QoDuration.wait(pictureDelay);
    techniques.omitsShine = false;
    const end = performance.now() + longLoading;
    const waitWhile = async (isBusy: () => boolean) => {
      while (isBusy() && performance.now() < end) await QoDuration.wait(pictureDelay);
    };
    const hasProgress = (...wanted: SceneProgress[]) =>
      this.targets.values().some(({ sceneProgress }) => wanted.includes(sceneProgress));
    // Those are ready long before a tile that takes long to make.
    const isTileAwaited = () => performance.now() > this.texturedTime + pictureDelay;
    const needsTextures = () =>
      techniques.hasBegunTextured && (hasProgress("partial") || (hasProgress("empty") && !isTileAwaited()));
    await waitWhile(needsTextures);
    techniques.beginCompilingBodies();
    const areBodiesCompiled = await waitUntilDrawn(context, pollInterval);
    // Tiles with textures may have come meanwhile.
    await waitWhile(needsTextures);
    techniques.drawsBodiesAsOpen = false;
    if (areBodiesCompiled) await this.rehearse(["body"]);
    await waitWhile(() => needsTextures() || hasProgress("partial"));
    techniques.beginCompilingLines();
    if (await waitUntilDrawn(context, pollInterval)) await this.rehearse(["line"]);
  }

  /** Gets ready for people who point at elements. Once there is a view, it does so while it is at rest. */
  private async preparePointing(): Promise<void> {
    if (this.targets.size > 0) return;
    await QoDuration.wait(pointingDelay);
    while ((await waitUntilDrawn(this.context, pollInterval)) && this.targets.size === 0)
      if (!(await this.prepareNextPointing(true))) return;
  }

  /** Prepares one more step of what happens when people point at elements. Returns false if all are ready. */
  async prepareNextPointing(hasEdges: boolean): Promise<boolean> {
    const next = this.pointingSteps.findIndex(([thing]) => hasEdges || thing !== "edges");
    if (next === -1) return false;
    const [[thing, use]] = this.pointingSteps.splice(next, 1);
    await this.rehearse([thing], use);
    return true;
  }

  private async rehearse(things: readonly RehearsedThing[], use?: RehearsedUse): Promise<void> {
    const { context } = this;
    const { generation } = context;
    try {
      rehearseFrame(this, things, use);
    } catch (error) {
      // A graphics card that is lost refuses all, and the page hears why only after that.
      await QoDuration.wait(lossDelay);
      if (!context.isLost && context.generation === generation) throw error;
    }
  }

  override expectTextures(...args: Parameters<RenderSystem["expectTextures"]>): void {
    const [textures] = args;
    if (textures.length === 0) return;
    // The requests for the tiles that show them leave first.
    setTimeout(() => {
      this.prepareTextured();
      loadImagesAhead(...args);
    }, 0);
  }

  override loadTexture(...args: Parameters<RenderSystem["loadTexture"]>): Promise<RenderTexture | undefined> {
    this.prepareTextured();
    return super.loadTexture(...args);
  }

  /** While the first texture is on its way, the graphics card gets ready to draw it. */
  private prepareTextured(): void {
    if (this.techniques.beginCompilingTextured()) void this.rehearseTextured().catch(UnexpectedErrors.handle);
  }

  private async rehearseTextured(): Promise<void> {
    this.pointingSteps.push(["sign", "pick"], ["sign", "flash"]);
    for (const thing of ["wall", "sign"] as const)
      if (await waitUntilDrawn(this.context, pollInterval)) await this.rehearse([thing]);
    this.texturedTime = performance.now();
  }

  /** Compiles every shader program. Returns whether all can be used; the log says why one can't. */
  compileAllShaders(): boolean {
    const areDrawn = this.techniques.compileAllShaders();
    return this.screenPrograms.compileAll() && areDrawn;
  }

  override createTarget(canvas: HTMLCanvasElement): OnScreenTarget {
    return this.addTarget(new OnScreenTarget(this, canvas));
  }

  override createOffscreenTarget(rect: ViewRect): OffScreenTarget {
    return this.addTarget(new OffScreenTarget(this, rect));
  }

  forgetTarget(target: Target): void {
    this.targets.delete(target);
  }

  override createGraphicList(graphics: GraphicList): RenderGraphic {
    return new GraphicsArray(graphics);
  }

  override createGraphicBranch(
    branch: GraphicBranch,
    transform: Transform,
    options?: GraphicBranchOptions,
  ): RenderGraphic {
    return new Branch(branch, transform, options);
  }

  override createBatch(
    graphic: RenderGraphic,
    features: PackedFeatureTable,
    range: Range3d,
    options: BatchOptions = {},
  ): RenderGraphic {
    return new Batch(this.context, graphic, features, range, options);
  }

  override createGraphicLayer(graphic: RenderGraphic, layerId: Id64String): RenderGraphic {
    return new Layer(graphic, layerId);
  }

  override createAnimationTransformNode(graphic: RenderGraphic, nodeId: number): RenderGraphic {
    return new AnimationTransformBranch(graphic, nodeId);
  }

  override createMeshGeometry(params: MeshParams, viewIndependentOrigin?: Point3d): MeshGeometry {
    return new MeshGeometry(this.context, params, viewIndependentOrigin);
  }

  override createPolylineGeometry(params: PolylineParams, viewIndependentOrigin?: Point3d): PolylineGeometry {
    const vertices = new VertexLookup(this.context, params.vertices);
    return new PolylineGeometry(this.context, vertices, params, viewIndependentOrigin);
  }

  override createPointStringGeometry(params: PointStringParams, viewIndependentOrigin?: Point3d): PointStringGeometry {
    const vertices = new VertexLookup(this.context, params.vertices);
    return new PointStringGeometry(this.context, vertices, params, viewIndependentOrigin);
  }

  override createPointCloud(args: PointCloudArgs): RenderGraphic | undefined {
    return args.points.length < 3 ? undefined : new PrimitiveGraphic(new PointCloudGeometry(this.context, args));
  }

  override createRealityMeshGraphic(args: RealityMeshGraphicArgs): RenderGraphic | undefined {
    const { realityMesh, baseColor, pictures = [], features, tileId, classifierOrDrape, disableClipStyle } = args;
    if (!(realityMesh instanceof MeshGeometry)) return undefined;
    const lowest = pictures.length > 0 ? pictures.slice(0, maxDrapedPictures) : [this.getBlankPicture()];
    const meshes = [new PrimitiveGraphic(realityMesh, undefined, new SurfaceLayers(baseColor, lowest))];
    // A shader has room for this many textures only: the others are drawn over the surface.
    for (let i = maxDrapedPictures; i < pictures.length; i += maxDrapedPictures) {
      const layers = new SurfaceLayers(undefined, pictures.slice(i, i + maxDrapedPictures), baseColor?.isOpaque);
      meshes.push(new PrimitiveGraphic(realityMesh, undefined, layers));
    }
    const mesh = meshes.length === 1 ? meshes[0] : new GraphicsArray(meshes);
    const graphic = features ? this.createBatch(mesh, features, realityMesh.computeRange(), { tileId }) : mesh;
    if (!classifierOrDrape && !disableClipStyle) return graphic;
    const branch = new GraphicBranch(true);
    branch.add(graphic);
    return new Branch(branch, Transform.createIdentity(), { classifierOrDrape, disableClipStyle });
  }

  /** Shaders need a texture also where nothing is laid over the terrain. */
  private getBlankPicture(): DrapedPicture {
    this.blankTexture ??= Texture.create(this.context, {
      ownership: "external",
      image: { source: { data: new Uint8Array(4), width: 1, height: 1 } },
    });
    return { texture: this.blankTexture, rectangle: { low: { x: 0, y: 0 }, high: { x: 1, y: 1 } } };
  }

  override createPlanarClassifier(): PlanarClassifier {
    return new PlanarClassifier(false);
  }

  override createTextureDrape(): PlanarClassifier {
    return new PlanarClassifier(true);
  }

  override createRenderGraphic(
    geometry: RenderGeometry,
    instances?: InstancedGraphicParams,
  ): RenderGraphic | undefined {
    if (instances && !geometry.isInstanceable) throw new Error("RenderGeometry is not instanceable");
    if (!(geometry instanceof MeshGeometry || geometry instanceof CachedGeometry)) return undefined;
    return new PrimitiveGraphic(geometry, instances && InstanceBuffers.create(this.context, instances));
  }

  override createTexture(args: CreateTextureArgs): RenderTexture {
    const { ownership } = args;
    if (typeof ownership !== "object") return Texture.create(this.context, args);
    const { varnix, key } = ownership;
    let textures = this.textures.get(varnix);
    if (!textures) {
      textures = new Map();
      this.textures.set(varnix, textures);
    }
    const texture = textures.get(key) ?? Texture.create(this.context, args);
    textures.set(key, texture);
    return texture;
  }

  override findTexture(key: string, varnix: object): RenderTexture | undefined {
    return this.textures.get(varnix)?.get(key);
  }

  override findTextureLayer(texture: RenderTexture, varnix: object): TextureLayer {
    let arrays = this.textureArrays.get(varnix);
    if (!arrays) {
      arrays = new TextureArrays(this.context);
      this.textureArrays.set(varnix, arrays);
    }
    return texture instanceof Texture ? arrays.findLayer(texture) : { texture, layer: 0 };
  }

  override disposeTexturesOf(varnix: object): void {
    this.textureArrays.get(varnix)?.dispose();
    this.textureArrays.delete(varnix);
    for (const texture of this.textures.get(varnix)?.values() ?? []) texture.dispose();
    this.textures.delete(varnix);
  }

  override createRenderMaterial(args: CreateRenderMaterialArgs): RenderMaterial {
    return new Material(args);
  }

  override getGradientTexture(gradient: GradientSymb, varnix?: object): RenderTexture {
    const isThematic = gradient.mode === GradientMode.Thematic;
    const size = isThematic ? { width: 1, height: this.maxTextureSize } : { width: 256, height: 256 };
    // Equal gradients of a connection share one texture.
    const ownership = varnix && { varnix, key: `gradient ${JSON.stringify(gradient.toJSON())}` };
    const known = ownership && this.findTexture(ownership.key, varnix);
    if (known) return known;
    const image = gradient.produceImage({ ...size, includeThematicMargin: true });
    const isOpaque = image.format === ImageBufferFormat.Rgb;
    const transparency = isOpaque ? TextureTransparency.Opaque : TextureTransparency.Mixed;
    return this.createTexture({ ownership, image: { source: toPixelImage(image), transparency } });
  }

  override createSkyBox(args: SkyBoxArgs): RenderGraphic {
    return new Sky(this.context, args);
  }

  override createPlanarGrid(frustum: Frustum, args: PlanarGridArgs): RenderGraphic | undefined {
    const { spacing, gridsPerRef } = args;
    const parts = divideForGrid(frustum, Math.max(spacing.x, spacing.y) * Math.max(1, gridsPerRef));
    const branch = new GraphicBranch(true);
    for (const part of parts) {
      const grid = GridGeometry.create(this.context, part, args);
      if (!grid) continue;
      const inPlace = new GraphicBranch(true);
      inPlace.add(new PrimitiveGraphic(grid.geometry));
      branch.add(new Branch(inPlace, Transform.createTranslation(grid.origin)));
    }
    return branch.isEmpty ? undefined : new Branch(branch, Transform.createIdentity());
  }

  override createScreenSpaceEffectBuilder(params: ScreenSpaceEffectParams): ScreenSpaceEffectBuilder {
    return this.screenSpaceEffects.createBuilder(params);
  }

  override createClipVolume(clip: ClipVectorLike): ClipVolume | undefined {
    return ClipVolume.create(clip);
  }

  override dispose(): void {
    for (const target of [...this.targets]) target.dispose();
    for (const varnix of [...this.textures.keys(), ...this.textureArrays.keys()]) this.disposeTexturesOf(varnix);
    this.techniques.dispose();
    this.screenSpaceEffects.dispose();
    this.gpuTimer.dispose();
    this.screenPrograms.dispose();
    this.lineCodeTexture.dispose();
    this.blankTexture?.dispose();
    this.context.dispose();
  }

  private addTarget<T extends Target>(target: T): T {
    this.targets.add(target);
    return target;
  }
}

/** Returns the image with four bytes a pixel. */
function toPixelImage({ data, format, width, height }: ImageBuffer): PixelImage {
  if (format === ImageBufferFormat.Rgba) return { data, width, height };
  const step = format === ImageBufferFormat.Rgb ? 3 : 1;
  const pixels = new Uint8Array(width * height * 4).fill(255);
  for (let from = 0, to = 0; to < pixels.length; from += step, to += 4) {
    pixels[to] = data[from];
    pixels[to + 1] = data[from + (step > 1 ? 1 : 0)];
    pixels[to + 2] = data[from + (step > 1 ? 2 : 0)];
  }
  return { data: pixels, width, height };
}
