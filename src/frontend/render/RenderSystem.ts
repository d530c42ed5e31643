import type { SkyGradient } from "#common/display/SkyBox.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { LoadedTextureProps } from "#common/ipc/IpcAppFunctions.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { type QParams3d, QPoint3dList } from "#common/render/QPoint3d.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import type { TextureMapping } from "#common/render/TextureMapping.ts";
import { createMeshParams, type MeshArgs } from "#common/render/table/createMeshParams.ts";
import {
  createPointStringParams,
  createPolylineParams,
  type PolylineArgs,
} from "#common/render/table/createPolylineParams.ts";
import { divideMesh } from "#common/render/table/divideMesh.ts";
import type { MeshParams } from "#common/render/table/MeshParams.ts";
import type { PointStringParams, PolylineParams } from "#common/render/table/PolylineParams.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { GradientSymb } from "#common/symbology/Gradient.ts";
import type { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXY, XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { GraphicAssembler } from "./builder/GraphicAssembler.ts";
import type { RenderSystemDebugControl } from "./DebugControls.ts";
import { GraphicBranch, type GraphicBranchOptions } from "./GraphicBranch.ts";
import type { GraphicBuilder, GraphicBuilderOptions } from "./GraphicBuilder.ts";
import { type CreateGraphicTemplateArgs, GraphicTemplate } from "./GraphicTemplate.ts";
import { RealityMeshParams } from "./RealityMeshParams.ts";
import type { ClipVectorLike, RenderClipVolume } from "./RenderClipVolume.ts";
import type { GraphicList, RenderGraphic } from "./RenderGraphic.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";
import type { RenderTarget } from "./RenderTarget.ts";
import type { RenderPlanarClassifier, RenderTextureDrape } from "./Scene.ts";
import type { ScreenSpaceEffectBuilder, ScreenSpaceEffectParams } from "./ScreenSpaceEffectBuilder.ts";
import { loadTexture } from "./TextureLoader.ts";

/** How a render system works. */
export interface RenderSystemOptions {
  /** Samples a pixel, which smooth edges; 4 by default. Without a graphics card views in motion do without. */
  readonly antialiasSamples?: number;
  /** Whether views use all pixels of a dense screen; true by default. */
  readonly dpiAwareViewports?: boolean;
  /** Device pixels in a CSS pixel, in place of the screen's own ratio. */
  readonly devicePixelRatioOverride?: number;
  /** Whether dense screens get finer tiles; true by default. */
  readonly dpiAwareLOD?: boolean;
  /** For the canvas's context. */
  readonly contextAttributes?: WebGLContextAttributes;
  /** WebGL extensions to do without. */
  readonly disabledExtensions?: readonly string[];
  /** Whether the system may prepare things while no view is open. */
  readonly doIdleWork?: boolean;
  /** Whether models can be drawn as plans, with layers; true by default. */
  readonly planProjections?: boolean;
}

/** Geometry on the graphics card. Several graphics may draw it. */
export interface RenderGeometry extends IDisposable {
  readonly renderGeometryType: "mesh" | "polyline" | "point-string" | "point-cloud";
  readonly isInstanceable: boolean;
  /** Whether graphics that draw it leave it when they are disposed of. */
  noDispose: boolean;
  /** In the coordinates of the geometry. */
  computeRange(): Range3d;
  collectStatistics(statistics: RenderMemoryStatistics): void;
}

/** Draws a geometry several times. */
export interface InstancedGraphicParams {
  readonly count: number;
  /** Three rows of four numbers for each instance, relative to `transformCenter`. */
  readonly transforms: Float32Array;
  readonly transformCenter: XYAndZ;
  /** The feature of each instance, 3 bytes. */
  readonly featureIds?: Uint8Array;
  /** For each instance 8 bytes: override flags, weight, line code, 0, then red, green, blue and alpha. */
  readonly symbologyOverrides?: Uint8Array;
}

/** Measured points. */
export interface PointCloudArgs {
  /** Three numbers for each point. */
  readonly points: Uint16Array | Float32Array;
  /** What the numbers in `points` mean. The scale of floats is 1. */
  readonly params: QParams3d;
  /** Red, green and blue for each point; all are white when absent. */
  readonly colors?: Uint8Array;
  /** How far apart the points are, in metres. */
  readonly voxelSize: number;
}

/** How many pictures are laid over a piece of terrain at once. With more of them it is drawn several times. */
export const maxDrapedPictures = 6;

/** A picture that is laid over a piece of terrain. */
export interface DrapedPicture {
  readonly texture: RenderTexture;
  /** What it covers, in the texture coordinates of the piece; it may reach beyond them. */
  readonly rectangle: LowAndHighXY;
  /** The part of the piece that shows it, in the same coordinates; all of it when absent. */
  readonly clip?: LowAndHighXY;
  /** From 0 (opaque) to 1. */
  readonly transparency?: number;
  /** The feature that is picked where the picture is seen. */
  readonly featureIndex?: number;
}

export interface RealityMeshGraphicArgs {
  /** Made by `createRealityMesh`. The graphic leaves it to its owner. */
  readonly realityMesh: RenderGeometry;
  /** What is seen where no picture is; nothing when absent. */
  readonly baseColor?: ColorDef;
  /** The lowest first. They stay with their owners. */
  readonly pictures?: readonly DrapedPicture[];
  readonly features?: PackedFeatureTable;
  readonly tileId?: string;
  readonly classifierOrDrape?: RenderPlanarClassifier | RenderTextureDrape;
  /** True to draw it without the view's colours for what lies inside and outside a clip. */
  readonly disableClipStyle?: boolean;
}

/** Copies of a template, as `RenderInstancesParamsBuilder` makes them. */
export interface RenderInstancesParams {
  readonly type: "renderInstancesParams";
  readonly instances: InstancedGraphicParams;
  /** What the instances belong to: the words of a `PackedFeatureTable`, its model, and how many features there are. */
  readonly features?: { readonly data: Uint32Array; readonly modelId: Id64String; readonly count: number };
}

export interface BatchOptions {
  /** Names the tile in the pixels that are read. */
  readonly tileId?: string;
  /** Whether the batch can't flash. */
  readonly noFlash?: boolean;
  /** Whether the batch can't be hilited. */
  readonly noHilite?: boolean;
  /** Whether the batch has no emphasis. */
  readonly noEmphasis?: boolean;
}

/** Pixels of 4 bytes: red, green, blue and alpha, the top row first. */
export interface PixelImage {
  readonly data: Uint8Array;
  readonly width: number;
  readonly height: number;
}

/** Who disposes of a texture: its creator, or the render system when the connection closes. */
export type TextureOwnership = "external" | { readonly varnix: object; readonly key: string };

export interface CreateTextureArgs {
  readonly type?: RenderTextureType;
  /** Without one the graphic that shows the texture owns it. */
  readonly ownership?: TextureOwnership;
  readonly image: {
    /** A bitmap must hold colours that are premultiplied by their alpha, as is the default. */
    readonly source: HTMLImageElement | ImageBitmap | HTMLCanvasElement | PixelImage;
    /** `Mixed` when absent. */
    readonly transparency?: TextureTransparency;
  };
}

/** A picture in a texture that may have several, see `VertexTable.hasLayers`. */
export interface TextureLayer {
  readonly texture: RenderTexture;
  readonly layer: number;
}

export interface CreateRenderMaterialArgs {
  readonly key?: string;
  /** From 0 (invisible) to 1. */
  readonly alpha?: number;
  readonly diffuse?: { readonly color?: ColorDef; readonly weight?: number };
  readonly specular?: { readonly color?: ColorDef; readonly weight?: number; readonly exponent?: number };
  readonly textureMapping?: TextureMapping;
}

/** What lies behind everything in a 3D view. */
export type SkyBoxArgs =
  | { readonly type: "gradient"; readonly gradient: SkyGradient }
  /** One picture of all directions. `rotation` turns it about the vertical, in radians. */
  | { readonly type: "sphere"; readonly texture: RenderTexture; readonly rotation?: number }
  /** Square pictures of one size: right, left, back, front, top and bottom. */
  | { readonly type: "cube"; readonly images: readonly HTMLImageElement[] };

/** A grid on a plane. */
export interface PlanarGridArgs {
  readonly origin: XYAndZ;
  /** Its rows are the directions of the grid's x and y, and the plane's normal. */
  readonly rMatrix: Matrix3d;
  readonly spacing: XAndY;
  /** How many lines from one stronger line to the next; 0 for no stronger ones. */
  readonly gridsPerRef: number;
  readonly color: ColorDef;
  readonly transparency?: PlanarGridTransparency;
}

/** From 0 (opaque) to 1 (invisible). */
export class PlanarGridTransparency {
  readonly planeTransparency: number = 0.9;
  readonly lineTransparency: number = 0.75;
  /** The transparency of the stronger lines. */
  readonly refTransparency: number = 0.5;
}

/** Makes everything that is drawn, and the targets that draw it. Operations return `undefined` when they fail. */
export abstract class RenderSystem implements IDisposable {
  readonly options: RenderSystemOptions;
  private Builder: typeof GraphicAssembler | undefined;

  constructor(options: RenderSystemOptions = {}) {
    this.options = options;
  }

  /** Raised when everything on the graphics card was lost. */
  readonly onContextLost = new QoEvent<() => void>();
  /** Raised when everything on the graphics card was lost and can be drawn again: views need another frame. */
  readonly onContextRestored = new QoEvent<() => void>();

  /** For those who look for faults; `undefined` for a system that draws nothing. */
  get debugControl(): RenderSystemDebugControl | undefined {
    return undefined;
  }

  /** Whether the system draws anything. */
  abstract get isValid(): boolean;
  /** While true nothing can be drawn: everything on the graphics card was lost, and it hasn't come back yet. */
  get isContextLost(): boolean {
    return false;
  }
  /** The largest width and height of a texture, which limits all tables. */
  get maxTextureSize(): number {
    return 0;
  }

  /** Whether near and far things can be drawn together in one camera view. */
  get supportsLogZBuffer(): boolean {
    return false;
  }

  /** Whether the processor draws, as no graphics card can. Then few large meshes are better than instances. */
  get isSoftware(): boolean {
    return false;
  }

  /** Whether images for textures are still being loaded. */
  get hasExternalTextureRequests(): boolean {
    return false;
  }

  /** Does some work ahead of need. Returns whether there is more. */
  doIdleWork(): boolean {
    return false;
  }

  /** Returns the target of a viewport on the screen. */
  abstract createTarget(canvas: HTMLCanvasElement): RenderTarget;
  /** Returns a target that draws an image, in device pixels. */
  abstract createOffscreenTarget(rect: ViewRect): RenderTarget;

  /** Sets what `createGraphic` makes. It needs much of the geometry library, without which models are drawn. */
  setGraphicBuilder(builder: typeof GraphicAssembler): void {
    this.Builder = builder;
  }

  /** Returns what makes a graphic of geometry; `undefined` if the system draws nothing. */
  createGraphic(options: GraphicBuilderOptions): GraphicBuilder | undefined {
    if (!this.Builder) throw new Error("There is no graphic builder yet: call setGraphicBuilder first");
    return new this.Builder(this, options);
  }

  /** Returns one graphic that draws them all, and owns them. */
  abstract createGraphicList(graphics: GraphicList): RenderGraphic | undefined;
  /** Returns a graphic that draws the branch's entries under the transform, and owns the branch. */
  abstract createGraphicBranch(
    branch: GraphicBranch,
    transform: Transform,
    options?: GraphicBranchOptions,
  ): RenderGraphic | undefined;

  createBranch(branch: GraphicBranch, transform: Transform): RenderGraphic | undefined {
    return this.createGraphicBranch(branch, transform);
  }

  /** Returns a graphic whose features can be told apart. `range` is that of the features, in the graphic's coordinates. */
  abstract createBatch(
    graphic: RenderGraphic,
    features: PackedFeatureTable,
    range: Range3d,
    options?: BatchOptions,
  ): RenderGraphic | undefined;

  /** Returns the graphic as part of a plan's layer: the id of a sub-category, whose priority decides its place. */
  createGraphicLayer(graphic: RenderGraphic, _layerId: Id64String): RenderGraphic {
    return graphic;
  }

  /** Returns the graphic so that the animation of a node moves it. */
  createAnimationTransformNode(graphic: RenderGraphic, _nodeId: number): RenderGraphic {
    return graphic;
  }

  /** `viewIndependentOrigin`: the geometry keeps facing the viewer, turned about this point. */
  createMeshGeometry(_params: MeshParams, _viewIndependentOrigin?: Point3d): RenderGeometry | undefined {
    return undefined;
  }

  createPolylineGeometry(_params: PolylineParams, _viewIndependentOrigin?: Point3d): RenderGeometry | undefined {
    return undefined;
  }

  createPointStringGeometry(_params: PointStringParams, _viewIndependentOrigin?: Point3d): RenderGeometry | undefined {
    return undefined;
  }

  /** Returns a graphic that owns the geometry, unless that says `noDispose`. Throws for instances of what can't have any. */
  abstract createRenderGraphic(geometry: RenderGeometry, instances?: InstancedGraphicParams): RenderGraphic | undefined;

  createMesh(params: MeshParams, instances?: InstancedGraphicParams | Point3d): RenderGraphic | undefined {
    return this.createGraphicFromGeometry((origin) => this.createMeshGeometry(params, origin), instances);
  }

  createPolyline(params: PolylineParams, instances?: InstancedGraphicParams | Point3d): RenderGraphic | undefined {
    return this.createGraphicFromGeometry((origin) => this.createPolylineGeometry(params, origin), instances);
  }

  createPointString(
    params: PointStringParams,
    instances?: InstancedGraphicParams | Point3d,
  ): RenderGraphic | undefined {
    return this.createGraphicFromGeometry((origin) => this.createPointStringGeometry(params, origin), instances);
  }

  /** Returns a graphic of triangles that aren't ready for the graphics card yet; `undefined` without any. */
  createTriMesh(args: MeshArgs, instances?: InstancedGraphicParams | Point3d): RenderGraphic | undefined {
    const pieces = divideMesh(args, this.maxTextureSize).flatMap((piece) => {
      const params = createMeshParams(piece, this.maxTextureSize);
      return (params && this.createMesh(params, instances)) ?? [];
    });
    return pieces.length > 1 ? this.createGraphicList(pieces) : pieces[0];
  }

  /** Like `createTriMesh`, for lines, or for points that are drawn as dots. */
  createIndexedPolylines(args: PolylineArgs, instances?: InstancedGraphicParams | Point3d): RenderGraphic | undefined {
    if (args.flags?.isDisjoint) {
      const dots = createPointStringParams(args, this.maxTextureSize);
      return dots && this.createPointString(dots, instances);
    }
    const lines = createPolylineParams(args, this.maxTextureSize);
    return lines && this.createPolyline(lines, instances);
  }

  /** Makes a graphic of a geometry, with instances or with the point about which it keeps facing the viewer. */
  createGraphicFromGeometry(
    createGeometry: (viewIndependentOrigin?: Point3d) => RenderGeometry | undefined,
    instancesOrOrigin?: InstancedGraphicParams | Point3d,
  ): RenderGraphic | undefined {
    const instances = instancesOrOrigin && "transforms" in instancesOrOrigin ? instancesOrOrigin : undefined;
    const origin = instancesOrOrigin && !("transforms" in instancesOrOrigin) ? instancesOrOrigin : undefined;
    const geometry = createGeometry(origin);
    return geometry && this.createRenderGraphic(geometry, instances);
  }

  /** Returns a graphic of measured points. All belong to the first feature of the batch that it will be in. */
  createPointCloud(_args: PointCloudArgs): RenderGraphic | undefined {
    return undefined;
  }

  /** Returns a piece of terrain, for `createRealityMeshGraphic`. The caller disposes of it. */
  createRealityMesh(params: RealityMeshParams): RenderGeometry | undefined {
    const mesh = RealityMeshParams.toMeshParams(params, this.maxTextureSize);
    const geometry = mesh && this.createMeshGeometry(mesh);
    if (geometry) geometry.noDispose = true;
    return geometry;
  }

  /** Returns a graphic of a piece of terrain with pictures on it. */
  createRealityMeshGraphic(_args: RealityMeshGraphicArgs): RenderGraphic | undefined {
    return undefined;
  }

  /** Returns what colours surfaces by the elements above and below them, or cuts holes into them. */
  createPlanarClassifier(): RenderPlanarClassifier | undefined {
    return undefined;
  }

  /** Returns what lays images over surfaces from above. */
  createTextureDrape(): RenderTextureDrape | undefined {
    return undefined;
  }

  createGraphicTemplate(args: CreateGraphicTemplateArgs): GraphicTemplate {
    return new GraphicTemplate(args);
  }

  /**
   * Returns a graphic that draws the template; with `instances` several times, if the template says that it can be.
   * Features of the instances take the place of the template's own.
   */
  createGraphicFromTemplate(args: {
    readonly template: GraphicTemplate;
    readonly instances?: RenderInstancesParams | InstancedGraphicParams;
  }): RenderGraphic | undefined {
    const { nodes, batch, branch, isInstanceable } = args.template;
    if (args.instances && !isInstanceable) throw new Error("The graphic template can't be drawn several times");
    const params = args.instances && "type" in args.instances ? args.instances : undefined;
    const copies = args.instances && "type" in args.instances ? args.instances.instances : args.instances;
    const graphics = nodes.flatMap(({ geometry, instances }) =>
      geometry.map((part) => this.createRenderGraphic(part, copies ?? instances)),
    );
    const drawn = graphics.filter((graphic) => graphic !== undefined);
    let graphic = drawn.length > 1 ? this.createGraphicList(drawn) : drawn[0];
    const own = params?.features;
    const features = own ? new PackedFeatureTable(own.data, own.modelId, own.count) : batch?.featureTable;
    if (graphic && features) {
      const range = copies || !batch ? Range3d.createNull() : batch.range;
      if (range.isNull) graphic.unionRange(range);
      graphic = this.createBatch(graphic, features, range, batch?.options);
    }
    if (!graphic || !branch) return graphic;
    const entries = new GraphicBranch(true);
    entries.add(graphic);
    return this.createBranch(entries, branch.transform);
  }

  /** Returns the texture that the connection has under the key, or a new one. */
  createTexture(_args: CreateTextureArgs): RenderTexture | undefined {
    return undefined;
  }

  findTexture(_key: string, _varnix: object): RenderTexture | undefined {
    return undefined;
  }

  /** Returns the texture of a texture element, which the connection keeps; `undefined` when it has no picture. */
  loadTexture(id: Id64String, varnix: VarnixConnection): Promise<RenderTexture | undefined> {
    return loadTexture(this, id, varnix);
  }

  /** Gets ready for textures that tiles are likely to show. */
  expectTextures(_textures: readonly LoadedTextureProps[], _varnix: VarnixConnection): void {}

  /**
   * Returns a texture that has the picture of a given one and those of others, so that one surface can show them all; the given
   * one if it stays alone.
   */
  findTextureLayer(texture: RenderTexture, _varnix: object): TextureLayer {
    return { texture, layer: 0 };
  }

  /** Frees the textures of a connection that is closed. */
  disposeTexturesOf(_varnix: object): void {}

  /** Returns a texture of the gradient, which belongs to the connection if one is given. */
  getGradientTexture(_gradient: GradientSymb, _varnix?: object): RenderTexture | undefined {
    return undefined;
  }

  createRenderMaterial(_args: CreateRenderMaterialArgs): RenderMaterial | undefined {
    return undefined;
  }

  /** Returns what fills a view behind the model, for `Decorations.skyBox`. */
  createSkyBox(_args: SkyBoxArgs): RenderGraphic | undefined {
    return undefined;
  }

  /** Returns the part of a grid that lies in a view's volume; `undefined` when none does. */
  createPlanarGrid(_frustum: Frustum, _args: PlanarGridArgs): RenderGraphic | undefined {
    return undefined;
  }

  /**
   * Returns a picture on a plane. The corners are its lower left, lower right, upper left and upper right one.
   * `featureIndex`: the feature of the batch that it will be in.
   */
  createTile(texture: RenderTexture, corners: readonly Point3d[], featureIndex?: number): RenderGraphic | undefined {
    const features = new FeatureIndex();
    if (featureIndex !== undefined) {
      features.type = FeatureIndexType.Uniform;
      features.featureID = featureIndex;
    }
    // The corners are large numbers far from the origin: the branch holds those, the mesh what is left.
    const origin = corners[0];
    const mesh = this.createTriMesh({
      points: QPoint3dList.fromPoints(corners.map((corner) => corner.minus(origin))),
      vertIndices: [0, 1, 2, 2, 1, 3],
      colors: new ColorIndex(),
      features,
      isPlanar: true,
      fillFlags: FillFlags.None,
      textureMapping: { texture, uvParams: [0, 1, 2, 3].map((corner) => ({ x: corner & 1, y: corner >> 1 })) },
    });
    if (!mesh) return undefined;
    const branch = new GraphicBranch(true);
    branch.add(mesh);
    return this.createBranch(branch, Transform.createTranslation(origin));
  }

  /** Returns what defines an effect, which views then show by its name. */
  createScreenSpaceEffectBuilder(_params: ScreenSpaceEffectParams): ScreenSpaceEffectBuilder | undefined {
    return undefined;
  }

  /** Returns `undefined` for a clip that cuts nothing. */
  createClipVolume(_clip: ClipVectorLike): RenderClipVolume | undefined {
    return undefined;
  }

  /** Frees all GPU resources. */
  abstract dispose(): void;
}
