import type { BatchType } from "#common/render/BatchType.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { ColorMap } from "#common/render/mesh/ColorMap.ts";
import { DisplayParams, DisplayParamsType } from "#common/render/mesh/DisplayParams.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { QParams3d, QPoint3dList } from "#common/render/QPoint3d.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { createMeshParams } from "#common/render/table/createMeshParams.ts";
import { createPointStringParams, createPolylineParams } from "#common/render/table/createPolylineParams.ts";
import { divideMesh } from "#common/render/table/divideMesh.ts";
import { dividePoints } from "#common/render/table/dividePoints.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import { Dictionary } from "#core/collections/Dictionary.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { InstancedGraphicParams, RenderGeometry, RenderSystem } from "#frontend/render/RenderSystem.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { type DracoMesh, decodeDracoMesh } from "./DracoDecoder.ts";
import { GltfBufferView, type GltfNumbers, getBytesPerNumber } from "./GltfBufferView.ts";
import {
  applyNodeTransform,
  computeFacetNormals,
  createInstances,
  type GltfMeshData,
  getInstanceTransforms,
  polyfaceFromQuantizedData,
  unshareVertices,
} from "./GltfMeshData.ts";
import type { GltfReaderProps } from "./GltfReaderProps.ts";
import {
  colorFromMaterial,
  compareTextureKeys,
  extractTextureId,
  getMaterialLight,
  getMaterialLineStyle,
  getScreenColor,
  getTexCoordName,
  getTextureType,
  isMaterialTransparent,
  type TextureKey,
  toScreenBrightness,
  transformTexCoords,
} from "./gltfMaterials.ts";
import { getMeshPrimitives, setTransform, TransformStack, traverseGltfNodes, trsMatrix } from "./gltfNodes.ts";
import {
  type DracoExtension,
  type Gltf,
  type GltfAccessor,
  GltfDataType,
  type GltfDictionary,
  type GltfId,
  type GltfMaterial,
  type GltfMesh,
  GltfMeshMode,
  type GltfMeshPrimitive,
  type GltfNode,
  GltfWrapMode,
  getGltfIds,
  getGltfObject,
} from "./gltfSchema.ts";
import { findBufferView, resolveGltfResources } from "./resolveGltfResources.ts";

export interface GltfReaderArgs {
  readonly props: GltfReaderProps;
  readonly varnix: VarnixConnection;
  readonly system?: RenderSystem;
  readonly type?: BatchType;
  /** Turns true when nobody needs the content any longer. */
  readonly shouldAbort?: () => boolean;
  /** Whether each corner of a triangle gets a vertex of its own. */
  readonly deduplicateVertices?: boolean;
  readonly tileData?: unknown;
  /** Whether a view without filled surfaces shows none of the model's; else it shows them all the same. */
  readonly useViewportRenderMode?: boolean;
}

/** A mesh as a node shows it. */
interface PlacedMesh {
  readonly mesh: GltfMesh;
  /** From the node to the document. */
  readonly transform: Transform | undefined;
  /** Relative to the node. */
  readonly instances: InstancedGraphicParams | undefined;
}

/** Extensions that the reader understands. */
const knownExtensions: ReadonlySet<unknown> = new Set([
  "CORVANE_materials_line_style",
  "EXT_mesh_gpu_instancing",
  "EXT_mesh_primitive_restart",
  "EXT_meshopt_compression",
  "EXT_texture_webp",
  "KHR_binary_glTF",
  "KHR_draco_mesh_compression",
  "KHR_materials_unlit",
  "KHR_mesh_quantization",
  "KHR_techniques_webgl",
  "KHR_texture_transform",
  "ORRERY_RTC",
]);

/** Takes the numbers that colours can consist of to the range of a byte. */
const colorFactors: ReadonlyMap<GltfDataType, number> = new Map([
  [GltfDataType.Float, 255],
  [GltfDataType.UnsignedByte, 1],
  [GltfDataType.SignedByte, 1],
  [GltfDataType.UnsignedShort, 255 / 65535],
]);

const levelsPerByte = 64;
let screenLevels: Uint8Array | undefined;

/** The brightness on a screen of light from 0 to 255, in steps of a 64th. */
function getScreenLevels(): Uint8Array {
  screenLevels ??= Uint8Array.from({ length: 255 * levelsPerByte + 1 }, (_, i) =>
    Math.round(255 * toScreenBrightness(i / (255 * levelsPerByte))),
  );
  return screenLevels;
}

/** Reads the meshes of a glTF document of version 1 or 2. Serves one document, once. */
export class GltfReader {
  protected readonly glTF: Gltf;
  protected readonly system: RenderSystem;
  protected readonly args: GltfReaderArgs;
  /** What the document's coordinates are relative to. */
  private readonly rtcCenter: Point3d | undefined;
  /** A place near the meshes, if they lie far away. Meshes are read relative to it, as graphics are precise only near 0. */
  protected readonly farOrigin: Point3d | undefined;
  private readonly sceneNodes: readonly GltfId[];
  private readonly dracoMeshes = new Map<DracoExtension, DracoMesh>();
  private readonly textures = new Dictionary<TextureKey, RenderTexture>(compareTextureKeys);

  constructor(args: GltfReaderArgs) {
    const { glTF, version, binaryData } = args.props;
    this.args = args;
    this.glTF = glTF;
    this.system = args.system ?? AppServices.renderSystem;
    const center = glTF.extensions?.ORRERY_RTC?.center;
    if (center?.length === 3 && center.some((value) => value !== 0)) this.rtcCenter = Point3d.create(...center);
    const binaryBuffer = getGltfObject(glTF.buffers, version === 2 ? 0 : "binary_glTF");
    if (binaryData && binaryBuffer && binaryBuffer.uri === undefined) binaryBuffer.resolvedBuffer = binaryData;
    const scene = getGltfObject(glTF.scenes, glTF.scene);
    this.sceneNodes = scene ? (scene.nodes ?? []) : findRootNodes(glTF.nodes);
    this.farOrigin = findFarOrigin(glTF.nodes, this.sceneNodes);
  }

  protected get isAborted(): boolean {
    return this.args.shouldAbort?.() === true;
  }

  /** Extensions that the document needs, and the reader doesn't know. */
  get missingExtensions(): readonly string[] {
    const { extensionsRequired: required } = this.glTF;
    return Array.isArray(required) ? required.filter((name) => !knownExtensions.has(name)) : [];
  }

  /** Returns why a document without anything to draw has nothing, if that is because it needs unknown extensions. */
  protected explainEmptiness(): string | undefined {
    const { missingExtensions } = this;
    if (missingExtensions.length === 0 || getGltfIds(this.glTF.meshes).length === 0) return undefined;
    return `A glTF document needs unknown extensions: ${missingExtensions.join(", ")}`;
  }

  /** Returns the transform from the coordinates of what is read to the tree's; `undefined` for the identity. */
  getTileTransform(transformToRoot?: Transform, bias?: Vector3d): Transform | undefined {
    const { yAxisUp } = this.args.props;
    if (!this.rtcCenter && !bias && !yAxisUp && !transformToRoot && !this.farOrigin) return undefined;
    const translation = this.rtcCenter ?? bias;
    const transform = translation ? Transform.createTranslation(translation) : Transform.createIdentity();
    const upright = yAxisUp ? transform.multiplyTransformTransform(createYToZ()) : transform;
    const placed = this.farOrigin
      ? upright.multiplyTransformTransform(Transform.createTranslation(this.farOrigin))
      : upright;
    return transformToRoot ? transformToRoot.multiplyTransformTransform(placed) : placed;
  }

  /** Fetches and decodes all that the document refers to. What fails is left out of the result. */
  async resolveResources(): Promise<void> {
    const { baseUrl, fetchFile } = this.args.props;
    await resolveGltfResources(this.glTF, baseUrl, () => this.isAborted, fetchFile);
    if (this.isAborted) return;
    const primitives = getGltfIds(this.glTF.meshes).flatMap(
      (id) => getGltfObject(this.glTF.meshes, id)?.primitives ?? [],
    );
    for (const { extensions, attributes } of primitives) {
      const extension = extensions?.KHR_draco_mesh_compression;
      const bytes = extension && findBufferView(this.glTF, extension.bufferView)?.data;
      if (!bytes) continue;
      const getAccessor = (name: string) => getGltfObject(this.glTF.accessors, attributes?.[name]);
      try {
        this.dracoMeshes.set(extension, await decodeDracoMesh(bytes, extension, getAccessor));
      } catch {
        // The mesh is left out.
      }
    }
  }

  /** Reads the triangles of the document as polyfaces, in the coordinates that `transformToRoot` leads to. */
  async readGltfAndCreateGeometry(
    transformToRoot?: Transform,
    needNormals = false,
    needParams = false,
  ): Promise<{ polyfaces: IndexedPolyface[] }> {
    await this.resolveResources();
    const polyfaces: IndexedPolyface[] = [];
    const tileTransform = this.getTileTransform(transformToRoot);
    for (const mesh of this.readMeshes()) {
      for (const placement of getInstanceTransforms(mesh.instances)) {
        const toTree = placement ? (tileTransform?.multiplyTransformTransform(placement) ?? placement) : tileTransform;
        const polyface = polyfaceFromQuantizedData(mesh, toTree, needNormals, needParams);
        if (polyface) polyfaces.push(polyface);
      }
    }
    return { polyfaces };
  }

  /**
   * Reads all meshes of the scene. Nodes' transforms are applied, that of the tile isn't. A mesh that several nodes show
   * is read for each of them; with `sharesMeshes` only once, with the nodes as its instances.
   */
  *readMeshes(sharesMeshes = false): Iterable<GltfMeshData> {
    // Before anything is read, as a cycle would never end.
    for (const _ of traverseGltfNodes(this.sceneNodes, this.glTF.nodes));
    const placements = new Map<GltfMesh, (Transform | undefined)[]>();
    const stack = new TransformStack(this.farOrigin && Transform.createTranslation(this.farOrigin).inverse());
    for (const { mesh, transform, instances } of this.findMeshes(this.sceneNodes, stack)) {
      if (!sharesMeshes || instances) {
        yield* this.readMesh(mesh, transform, instances);
        continue;
      }
      const others = placements.get(mesh);
      if (others) others.push(transform);
      else placements.set(mesh, [transform]);
    }
    for (const [mesh, transforms] of placements) {
      if (transforms.length === 1) yield* this.readMesh(mesh, transforms[0], undefined);
      else yield* this.readMesh(mesh, undefined, createInstances(transforms));
    }
  }

  private *readMesh(
    mesh: GltfMesh,
    transform: Transform | undefined,
    instances: InstancedGraphicParams | undefined,
  ): Iterable<GltfMeshData> {
    for (const primitive of getMeshPrimitives(mesh)) {
      let read: GltfMeshData | undefined;
      try {
        read = this.readMeshPrimitive(primitive, transform, instances);
      } catch (error) {
        Logger.logWarning(FrontendLoggerCategory.Package, "A part of a glTF document is left out", { error });
      }
      if (read) yield read;
    }
  }

  /** Visits the meshes of nodes and of all below them. */
  private *findMeshes(ids: Iterable<GltfId>, stack: TransformStack): Iterable<PlacedMesh> {
    for (const id of ids) {
      const node = getGltfObject(this.glTF.nodes, id);
      if (!node) continue;
      stack.push(node);
      const instances = this.readInstances(node);
      for (const meshId of [node.mesh, node.meshes].flat()) {
        const mesh = getGltfObject(this.glTF.meshes, meshId);
        if (mesh) yield { mesh, transform: stack.transform, instances };
      }
      if (node.children) yield* this.findMeshes(node.children, stack);
      stack.pop();
    }
  }

  /** Reads a primitive; `undefined` if it can't be drawn. */
  protected readMeshPrimitive(
    primitive: GltfMeshPrimitive,
    transform: Transform | undefined,
    instances: InstancedGraphicParams | undefined,
  ): GltfMeshData | undefined {
    const { mode = GltfMeshMode.Triangles } = primitive;
    const positions = this.readFloats(primitive, "POSITION", 3);
    if (!positions || positions.length < 3) return undefined;
    // Instances place the mesh as the node's children: they come before its own transform.
    const placement = instances ? undefined : transform;
    const { points, pointQParams, pointRange } = quantizePoints(positions, placement);
    const numVertices = positions.length / 3;
    const indices = this.readMeshIndices(primitive, numVertices);
    const isMesh = mode >= GltfMeshMode.Triangles;
    const lines = isMesh ? undefined : toLines(indices, mode);
    const material = getGltfObject(this.glTF.materials, primitive.material);
    const isTransparent = material !== undefined && isMaterialTransparent(this.glTF, material);
    const color = material ? colorFromMaterial(material, isTransparent) : ColorDef.white;
    const lineStyle = material && getMaterialLineStyle(material);
    const normals = isMesh ? this.readNormals(primitive, placement) : undefined;
    const uvs = isMesh ? this.readFloats(primitive, getTexCoordName(material), 2) : undefined;
    if (uvs && material) transformTexCoords(uvs, material);
    const texture = uvs && this.resolveTexture(extractTextureId(this.glTF, material), isTransparent);
    const isUnlit = material?.extensions?.KHR_materials_unlit !== undefined;
    // Surfaces without normals are facets. Only those with a picture or colours of their own may have light in these.
    const isFaceted = isMesh && !normals && !texture && !isUnlit && primitive.attributes?.COLOR_0 === undefined;
    const colorMap = new ColorMap();
    const mesh: GltfMeshData = {
      type: isMesh ? "mesh" : mode === GltfMeshMode.Points ? "point" : "polyline",
      displayParams: new DisplayParams({
        type: isMesh ? DisplayParamsType.Mesh : DisplayParamsType.Linear,
        lineColor: color,
        fillColor: color,
        fillFlags: this.args.useViewportRenderMode ? FillFlags.None : FillFlags.Always,
        width: lineStyle?.width ?? 1,
        linePixels: lineStyle?.linePixels,
        ignoreLighting: !normals && !isFaceted,
      }),
      hasBakedLighting: isUnlit || !(normals || isFaceted),
      texture,
      pointQParams,
      pointRange,
      points,
      normals,
      uvs,
      indices: isMesh ? toTriangles(indices, mode) : indices,
      lines,
      colorMap,
      colors: this.readColors(primitive, "COLOR_0", colorMap, isTransparent, material) ?? [],
      features: new FeatureIndex(),
      instances: instances && applyNodeTransform(instances, transform),
    };
    if (mesh.colors.length === 0) colorMap.insert(color.toJSON());
    this.readBatchTable(mesh, primitive);
    const triangles = mesh.indices;
    if (isFaceted || (this.args.deduplicateVertices && isMesh)) unshareVertices(mesh);
    if (isFaceted) mesh.normals = computeFacetNormals(positions, triangles, placement);
    return mesh;
  }

  /** Sets the features of a mesh's vertices. Here the whole document is one. */
  protected readBatchTable(mesh: GltfMeshData, _primitive: GltfMeshPrimitive): void {
    mesh.features.type = FeatureIndexType.Uniform;
  }

  /** Returns the data of an attribute; `undefined` if it is missing or cut short. */
  protected getAttribute({ attributes, extensions }: GltfMeshPrimitive, name: string): GltfBufferView | undefined {
    const extension = extensions?.KHR_draco_mesh_compression;
    const compressed = extension && this.dracoMeshes.get(extension)?.attributes.get(name);
    return compressed ?? this.getBufferView(attributes?.[name]);
  }

  /** Returns the data of an accessor, in place where that can be; `undefined` if it is missing or cut short. */
  private getBufferView(id: GltfId | undefined): GltfBufferView | undefined {
    const accessor = getGltfObject(this.glTF.accessors, id);
    if (!accessor?.sparse) return accessor && this.readAccessor(accessor);
    const { count, indices, values } = accessor.sparse;
    const places = this.readAccessor({ ...indices, count, type: "SCALAR" })?.toBufferData(
      indices.componentType,
    )?.buffer;
    const changes = this.readAccessor({ ...accessor, ...values, count, byteStride: undefined });
    const base = accessor.bufferView === undefined ? createZeros(accessor) : this.readAccessor(accessor);
    return places && changes && base && replaceElements(base, places, changes);
  }

  private readAccessor(accessor: GltfAccessor): GltfBufferView | undefined {
    const found = findBufferView(this.glTF, accessor.bufferView);
    if (!found) return undefined;
    const size = getBytesPerNumber(accessor.componentType);
    const numComponents = componentsByType[accessor.type] ?? 1;
    const stride = (found.view.byteStride || accessor.byteStride || size * numComponents) / size;
    const offset = accessor.byteOffset ?? 0;
    const length = ((accessor.count - 1) * stride + numComponents) * size;
    // Otherwise a few bytes could claim to hold any number of values.
    const isSound = [stride, accessor.count, offset + 1].every((value) => Number.isInteger(value) && value >= 1);
    if (!isSound || offset + length > found.data.length) return undefined;
    const data = found.data.subarray(offset, offset + length);
    return new GltfBufferView(data, accessor.count, accessor.componentType, accessor, stride);
  }

  /** Returns the numbers of an attribute, tightly packed; normalized whole numbers become what they represent. */
  protected readFloats(primitive: GltfMeshPrimitive, name: string, numComponents: number): Float32Array | undefined {
    const view = this.getAttribute(primitive, name);
    const data = view?.toBufferData(GltfDataType.Float);
    if (!view || !data || componentsByType[view.accessor.type] < numComponents) return undefined;
    const scale = view.accessor.normalized ? (normalizedScales.get(view.type) ?? 1) : 1;
    const floats = new Float32Array(view.count * numComponents);
    for (let i = 0, to = 0; i < view.count; i++) {
      for (let k = 0; k < numComponents; k++) floats[to++] = data.buffer[i * view.stride + k] * scale;
    }
    return floats;
  }

  private readNormals(primitive: GltfMeshPrimitive, transform: Transform | undefined): Uint16Array | undefined {
    const vectors = this.readFloats(primitive, "NORMAL", 3);
    if (!vectors) return undefined;
    const normals = new Uint16Array(vectors.length / 3);
    const turn = transform?.matrix.inverse()?.transpose();
    const vector = Vector3d.create();
    for (let i = 0; i < normals.length; i++) {
      vector.set(vectors[i * 3], vectors[i * 3 + 1], vectors[i * 3 + 2]);
      turn?.multiplyVectorInPlace(vector);
      normals[i] = OctEncodedNormal.encode(vector);
    }
    return normals;
  }

  /** Returns the indices of a primitive; for one without any the numbers of its vertices. Throws if they can't be read. */
  readMeshIndices(primitive: GltfMeshPrimitive, numVertices: number): Uint8Array | Uint16Array | Uint32Array {
    const extension = primitive.extensions?.KHR_draco_mesh_compression;
    const compressed = extension && this.dracoMeshes.get(extension);
    if (compressed) return compressed.indices;
    if (primitive.indices !== undefined) {
      const view = this.getBufferView(primitive.indices);
      const data = (view?.toBufferData(GltfDataType.UnsignedShort) ?? view?.toBufferData(GltfDataType.UInt32))?.buffer;
      if (data instanceof Uint8Array || data instanceof Uint16Array || data instanceof Uint32Array) return data;
      throw new Error("The indices of a glTF primitive can't be read");
    }
    const isTriangleList = (primitive.mode ?? GltfMeshMode.Triangles) === GltfMeshMode.Triangles;
    if (isTriangleList && numVertices % 3 !== 0) throw new Error(`${numVertices} vertices make no list of triangles`);
    const indices =
      numVertices < 255
        ? new Uint8Array(numVertices)
        : numVertices < 65535
          ? new Uint16Array(numVertices)
          : new Uint32Array(numVertices);
    for (let i = 0; i < numVertices; i++) indices[i] = i;
    return indices;
  }

  /**
   * Enters the colours of vertices in the map, and returns their indices there; `undefined` without colours.
   * @param material tints them, if given
   */
  readColors(
    primitive: GltfMeshPrimitive,
    name: string,
    colorMap: ColorMap,
    isTransparent = true,
    material: GltfMaterial = {},
  ): number[] | undefined {
    const view = this.getAttribute(primitive, name);
    const factor = view && colorFactors.get(view.type);
    const data = view?.toBufferData(view.type)?.buffer;
    if (!view || factor === undefined || !data) return undefined;
    const hasAlpha = isTransparent && view.accessor.type === "VEC4";
    // In version 2 they measure light, as those of materials do.
    const screenColor = getScreenColor(material);
    const levels = this.args.props.version === 2 && !screenColor ? getScreenLevels() : undefined;
    const [red, green, blue, alpha = 1] = screenColor ?? getMaterialLight(material);
    const toByte = (at: number, tint: number) => {
      const value = Math.min(Math.max(data[at] * factor * tint, 0), 255);
      return levels ? levels[Math.round(value * levelsPerByte)] : Math.trunc(value);
    };
    const words = Array.from({ length: view.count }, (_, i) => {
      const at = i * view.stride;
      const opacity = hasAlpha ? data[at + 3] * factor : 255;
      const transparency = isTransparent ? Math.trunc(255 - opacity * alpha) & 0xff : 0;
      return ColorDef.computeTbgrFromComponents(
        toByte(at, red),
        toByte(at + 1, green),
        toByte(at + 2, blue),
        transparency,
      );
    });
    // Photographed surfaces can have more colours than a table holds. Five bits each make few enough.
    const isTooColourful = words.length > 65535 && new Set(words).size > 65535;
    return words.map((word) => colorMap.insert(isTooColourful ? (word & 0xf0f8f8f8) >>> 0 : word));
  }

  /** Primitives share the textures of their materials. */
  private resolveTexture(id: GltfId | undefined, isTransparent: boolean): RenderTexture | undefined {
    if (id === undefined) return undefined;
    const key = { id, isTransparent };
    const known = this.textures.get(key);
    if (known) return known;
    const texture = this.createTexture(key);
    if (texture) this.textures.set(key, texture);
    return texture;
  }

  private createTexture({ id, isTransparent }: TextureKey): RenderTexture | undefined {
    const texture = getGltfObject(this.glTF.textures, id);
    const imageId = texture?.extensions?.EXT_texture_webp?.source ?? texture?.source;
    const source = getGltfObject(this.glTF.images, imageId)?.resolvedImage;
    if (!source) return undefined;
    const type = getTextureType(getGltfObject(this.glTF.samplers, texture?.sampler), GltfWrapMode.Repeat);
    const transparency = isTransparent ? TextureTransparency.Mixed : TextureTransparency.Opaque;
    return this.system.createTexture({ type, image: { source, transparency } });
  }

  private readInstances(node: GltfNode): InstancedGraphicParams | undefined {
    const attributes = node.extensions?.EXT_mesh_gpu_instancing?.attributes;
    if (!attributes) return undefined;
    const read = (name: string, numComponents: number) => this.readFloats({ attributes }, name, numComponents);
    const [translations, rotations, scales] = [read("TRANSLATION", 3), read("ROTATION", 4), read("SCALE", 3)];
    const count = (translations?.length ?? 0) / 3 || (rotations?.length ?? 0) / 4 || (scales?.length ?? 0) / 3;
    if (count === 0) return undefined;
    const transforms = new Float32Array(count * 12);
    const slice = (data: Float32Array | undefined, i: number, size: number) =>
      data && Array.from(data.subarray(i * size, (i + 1) * size));
    for (let i = 0; i < count; i++) {
      const { matrix, origin } = trsMatrix(slice(translations, i, 3), slice(rotations, i, 4), slice(scales, i, 3));
      setTransform(transforms, i, matrix, origin);
    }
    return { count, transforms, transformCenter: { x: 0, y: 0, z: 0 } };
  }

  /** Makes the geometry of a mesh for the graphics card. Very large meshes have several. */
  createGeometries(mesh: GltfMeshData): RenderGeometry[] {
    const { system } = this;
    const { displayParams, texture, uvs, lines } = mesh;
    const points = QPoint3dList.fromTypedArray(mesh.pointQParams, mesh.points);
    const colors = new ColorIndex();
    mesh.colorMap.toColorIndex(colors, mesh.colors);
    const { features } = mesh;
    const { width, linePixels } = displayParams;
    if (lines) {
      const args = { points, colors, features, polylines: lines, width, linePixels };
      if (mesh.type === "point") {
        return dividePoints({ ...args, flags: { isDisjoint: true } }, system.maxTextureSize).flatMap((piece) => {
          const params = createPointStringParams(piece, system.maxTextureSize);
          return toList(params && system.createPointStringGeometry(params));
        });
      }
      const params = createPolylineParams(args, system.maxTextureSize);
      return toList(params && system.createPolylineGeometry(params));
    }
    const isTinted = !colors.isUniform || colors.uniform?.getRgb() !== ColorDef.white.getRgb();
    const args = {
      points,
      colors,
      features,
      vertIndices: mesh.indices,
      normals: mesh.normals,
      fillFlags: displayParams.fillFlags,
      hasBakedLighting: mesh.hasBakedLighting,
      textureMapping: texture && uvs && { texture, uvParams: toUvPoints(uvs), isTinted },
    };
    return divideMesh(args, system.maxTextureSize).flatMap((piece) => {
      const params = createMeshParams(piece, system.maxTextureSize);
      return toList(params && system.createMeshGeometry({ ...params, tileData: this.args.tileData }));
    });
  }

  /** How edges of a material are drawn; `undefined` without a material. */
  getEdgeAppearance(
    materialId: GltfId | undefined,
  ): { color: ColorDef; width?: number; linePixels?: LinePixels } | undefined {
    const material = getGltfObject(this.glTF.materials, materialId);
    if (!material) return undefined;
    const color = colorFromMaterial(material, isMaterialTransparent(this.glTF, material));
    return { color, ...getMaterialLineStyle(material) };
  }
}

/** Returns the nodes that lie in no other one; all of them if there is none, so that the cycle is found. */
function findRootNodes(nodes: GltfDictionary<GltfNode> | undefined): readonly GltfId[] {
  const ids = getGltfIds(nodes);
  const children = new Set(ids.flatMap((id) => getGltfObject(nodes, id)?.children ?? []));
  const roots = ids.filter((id) => !children.has(id));
  return roots.length > 0 ? roots : ids;
}

/** In metres: 32-bit numbers are precise to half a millimetre up to there. */
const farDistance = 8192;

/** Returns where the first node lies, else its first child and so on; `undefined` when all of them are near. */
function findFarOrigin(nodes: GltfDictionary<GltfNode> | undefined, [first]: readonly GltfId[]): Point3d | undefined {
  const stack = new TransformStack();
  const visited = new Set<GltfId>();
  for (let id: GltfId | undefined = first; id !== undefined && !visited.has(id); ) {
    visited.add(id);
    const node: GltfNode | undefined = getGltfObject(nodes, id);
    if (!node) return undefined;
    stack.push(node);
    const { origin } = stack.transform ?? {};
    if (origin && origin.magnitude() > farDistance) return Point3d.createFrom(origin);
    id = node.children?.[0];
  }
  return undefined;
}

function toList<T>(value: T | undefined): T[] {
  return value === undefined ? [] : [value];
}

const componentsByType = { SCALAR: 1, VEC2: 2, VEC3: 3, VEC4: 4, MAT2: 4, MAT3: 9, MAT4: 16 };

/** More zeros than any mesh has vertices: nothing in the document holds them, and it may claim any number. */
const maxZeros = 2 ** 26;

function createZeros(accessor: GltfAccessor): GltfBufferView | undefined {
  const { count, componentType, type } = accessor;
  const numComponents = componentsByType[type] ?? 1;
  if (!Number.isInteger(count) || count < 1 || count > maxZeros) return undefined;
  const data = new Uint8Array(count * numComponents * getBytesPerNumber(componentType));
  return new GltfBufferView(data, count, componentType, accessor, numComponents);
}

/** Copies data, with other elements at some places. */
function replaceElements(base: GltfBufferView, places: GltfNumbers, changes: GltfBufferView): GltfBufferView {
  const { count, type, accessor, stride } = base;
  const data = base.data.slice();
  const size = getBytesPerNumber(type);
  const length = changes.byteLength / changes.count;
  for (const [i, place] of places.entries())
    if (place < count) data.set(changes.data.subarray(i * length, (i + 1) * length), place * stride * size);
  return new GltfBufferView(data, count, type, accessor, stride);
}

const normalizedScales = new Map<GltfDataType, number>([
  [GltfDataType.SignedByte, 1 / 127],
  [GltfDataType.UnsignedByte, 1 / 255],
  [GltfDataType.SignedShort, 1 / 32767],
  [GltfDataType.UnsignedShort, 1 / 65535],
]);

/** Takes +y to +z. */
function createYToZ(): Transform {
  return Transform.createOriginAndMatrix(undefined, Matrix3d.createRowValues(1, 0, 0, 0, 0, -1, 0, 1, 0));
}

function quantizePoints(positions: Float32Array, transform: Transform | undefined) {
  const pointRange = Range3d.createNull();
  const placed = transform ? new Float64Array(positions.length) : positions;
  const point = Point3d.create();
  for (let i = 0; i < positions.length; i += 3) {
    point.set(positions[i], positions[i + 1], positions[i + 2]);
    if (transform) {
      transform.multiplyPoint3d(point, point);
      placed[i] = point.x;
      placed[i + 1] = point.y;
      placed[i + 2] = point.z;
    }
    pointRange.extendPoint(point);
  }
  const pointQParams = QParams3d.fromRange(pointRange);
  const { origin, scale } = pointQParams;
  const points = new Uint16Array(placed.length);
  for (let i = 0; i < placed.length; i += 3) {
    points[i] = (placed[i] - origin.x) * scale.x + 0.5;
    points[i + 1] = (placed[i + 1] - origin.y) * scale.y + 0.5;
    points[i + 2] = (placed[i + 2] - origin.z) * scale.z + 0.5;
  }
  return { points, pointQParams, pointRange };
}

type Indices = Uint8Array | Uint16Array | Uint32Array;

function toTriangles(indices: Indices, mode: number): Indices {
  if (mode === GltfMeshMode.Triangles || indices.length < 3) return indices;
  const triangles = new Uint32Array((indices.length - 2) * 3);
  let to = 0;
  // The largest index of its type ends a strip or fan.
  const restart = 2 ** (indices.BYTES_PER_ELEMENT * 8) - 1;
  for (let start = 0; start < indices.length; ) {
    let end = indices.indexOf(restart, start);
    if (end < 0) end = indices.length;
    for (let i = start; i + 2 < end; i++) {
      const isFan = mode === GltfMeshMode.TriangleFan;
      const isOdd = !isFan && (i - start) % 2 === 1;
      triangles[to++] = isFan ? indices[start] : indices[i];
      triangles[to++] = indices[isOdd ? i + 2 : i + 1];
      triangles[to++] = indices[isOdd ? i + 1 : i + 2];
    }
    start = end + 1;
  }
  return triangles.subarray(0, to);
}

function toLines(indices: Indices, mode: number): ArrayLike<number>[] {
  if (mode === GltfMeshMode.Points) return [indices];
  const lines: ArrayLike<number>[] = [];
  if (mode === GltfMeshMode.Lines) {
    for (let i = 0; i + 1 < indices.length; i += 2) lines.push(indices.subarray(i, i + 2));
    return lines;
  }
  const restart = 2 ** (indices.BYTES_PER_ELEMENT * 8) - 1;
  for (let start = 0; start < indices.length; ) {
    let end = indices.indexOf(restart, start);
    if (end < 0) end = indices.length;
    const line = Array.from(indices.subarray(start, end));
    if (mode === GltfMeshMode.LineLoop && line.length > 2) line.push(line[0]);
    if (line.length > 1) lines.push(line);
    start = end + 1;
  }
  return lines;
}

function toUvPoints(uvs: GltfNumbers): XAndY[] {
  const points: XAndY[] = [];
  // The picture's top is v = 0 here, and y = 1 for the render system.
  for (let i = 0; i + 1 < uvs.length; i += 2) points.push({ x: uvs[i], y: 1 - uvs[i + 1] });
  return points;
}
