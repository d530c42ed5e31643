/*
 * Draws the triangles of a mesh from an index buffer of its own and the vertices that it is given.
 * The constructor settles what depends on the mesh alone, such as cells, textures and facets,
 * while the data is still at hand; the flags of a view decide later on the pass and on whether
 * textures show. Drawing leaves out triangles where it can, by facing or by cell. It also asks for
 * the sources to be forgotten, so later code can't count on `vertices.table.data`. Textures count
 * the surface as a user from construction until disposal.
 */
import { FillFlags } from "#common/render/FillFlags.ts";
import { type SurfaceParams, SurfaceType } from "#common/render/table/MeshParams.ts";
import { sortTriangles, type TriangleCells } from "#common/render/table/sortTriangles.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import { RenderMode, type ViewFlags } from "#common/render/ViewFlags.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { type BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { Material } from "#frontend/webgl/graphics/Material.ts";
import { Texture } from "#frontend/webgl/graphics/Texture.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { CachedGeometry, type GeometryPass } from "./CachedGeometry.ts";
import { FrontTriangles } from "./FrontTriangles.ts";
import { findVisibleTriangles } from "./findVisibleTriangles.ts";
import type { VertexLookup } from "./VertexLookup.ts";

/** The triangles of a mesh. */
export class SurfaceGeometry extends CachedGeometry {
  override readonly technique = "surface";
  override readonly renderGeometryType = "mesh";
  override readonly attributes: readonly BufferAttribute[];
  override readonly indices: GpuBuffer;
  readonly material: Material | undefined;
  readonly texture: Texture | undefined;
  /** How uneven the surface is. */
  readonly normalMap: Texture | undefined;
  /** Whether the texture is laid onto each facet, as vertices say nothing of it. */
  readonly isTextureProjected: boolean;
  /** Whether its textures look equally large at each distance. */
  readonly hasConstantLod: boolean;
  readonly isTextureAlwaysDisplayed: boolean;
  readonly surface: Omit<SurfaceParams, "indices" | "cells">;
  override readonly isPlanar: boolean;
  /** Whether edges represent the whole bodies where surfaces have no colours. They would hide half of these lines. */
  private readonly isThin: boolean;
  /** Whether the triangles below its texture are lit all over alike. Known only where software draws. */
  readonly hasFacets: boolean;
  private readonly numIndices: number;
  private readonly hasWideIndices: boolean;
  private readonly cells: Omit<TriangleCells, "facings"> | undefined;
  /**
   * Set only if the surface is closed, software draws and the cells come with facings. Cells that
   * were sorted beforehand without facings leave it undefined, and `draw` then goes by cells
   * alone.
   */
  private readonly fronts: FrontTriangles | undefined;

  constructor(
    context: GlContext,
    vertices: VertexLookup,
    { indices: storedIndices, cells: sortedCells, ...surface }: SurfaceParams,
    isPlanar: boolean,
    viewIndependentOrigin?: Point3d,
    isThin = false,
  ) {
    super(context, vertices, viewIndependentOrigin);
    this.isThin = isThin;
    this.attributes = vertices.attributes;
    this.surface = surface;
    this.isPlanar = isPlanar;
    const indices =
      storedIndices instanceof VertexIndices ? storedIndices.decodeIndices(vertices.table.numVertices) : storedIndices;
    const hasFacings = surface.isClosed && context.capabilities.isSoftware;
    // Only `undefined` leads to sorting here. Another empty value is kept as it is and leaves both
    // `cells` and `fronts` unset, so that the whole mesh is drawn each time.
    const cells = sortedCells === undefined ? sortTriangles(indices, vertices.table, hasFacings) : sortedCells;
    if (cells) {
      const { facings, ...places } = cells;
      this.cells = places;
      if (facings) this.fronts = new FrontTriangles(indices, { ...places, facings });
    }
    this.indices = new GpuBuffer(context, indices, true);
    this.numIndices = indices.length;
    this.hasWideIndices = indices instanceof Uint32Array;
    this.material = surface.material instanceof Material ? surface.material : undefined;
    const mapping = this.material?.textureMapping;
    const texture = surface.textureMapping?.texture ?? mapping?.texture;
    // World mapping counts only where the vertices have no texture coordinates of their own.
    this.isTextureProjected = !vertices.table.uvParams && mapping?.params.worldMapping === true;
    this.hasConstantLod = mapping?.params.useConstantLod === true;
    // Without coordinates, projection or constant level of detail, nothing says where a texel
    // belongs. Texture and normal map are then dropped, and the texture no longer makes the
    // surface translucent either.
    const hasPlace = this.isTextureProjected || vertices.table.uvParams || this.hasConstantLod;
    this.texture = hasPlace && texture instanceof Texture ? texture : undefined;
    // `isLit` reads `surface`, which therefore has to be set before this. The check of the normals
    // goes through the triangles until two corners differ, so it runs only if these conditions
    // hold.
    const mayHaveFacets = context.capabilities.isSoftware && this.texture !== undefined && this.isLit;
    this.hasFacets = mayHaveFacets && vertices.hasFacets(indices);
    // Parameters that name no normal map of their own take the texture of the mapping as one.
    const normalMap = mapping?.normalMapParams && (mapping.normalMapParams.normalMap ?? mapping.texture);
    this.normalMap = hasPlace && normalMap instanceof Texture ? normalMap : undefined;
    this.isTextureAlwaysDisplayed = surface.textureMapping?.alwaysDisplayed === true;
    // This has to follow the assignment of both textures. They come as a set, so an image that
    // serves as texture and normal map has this surface as a user once.
    for (const used of this.textures) used.users.add(this);
  }

  /** Three for each triangle. */
  readIndices(): Uint16Array | Uint32Array {
    if (this.fronts) return this.fronts.indices;
    const { buffer, byteOffset } = this.indices.read();
    const { numIndices } = this;
    return this.hasWideIndices
      ? new Uint32Array(buffer, byteOffset, numIndices)
      : new Uint16Array(buffer, byteOffset, numIndices);
  }

  protected override forgetSources(): void {
    // Once the indices are disposed of, the vertices are too, so neither is touched any more.
    if (this.indices.isDisposed) return;
    this.indices.forgetSource();
    this.vertices.forgetSources();
  }

  get isLit(): boolean {
    const { type, hasBakedLighting } = this.surface;
    return (type === SurfaceType.Lit || type === SurfaceType.TexturedLit) && !hasBakedLighting;
  }

  /** Whether the surface shows its texture. */
  wantTextures(flags: ViewFlags): boolean {
    if (!this.texture) return false;
    if (this.isTextureAlwaysDisplayed) return true;
    return this.showsTextures(flags);
  }

  wantNormalMap(flags: ViewFlags): boolean {
    const isSmooth = flags.renderMode === RenderMode.SmoothShade && flags.lighting && flags.materials && flags.textures;
    return this.normalMap !== undefined && this.isLit && isSmooth;
  }

  /** Whether its texture has texels that are opaque beside others that aren't. */
  hasMixedTexture(flags: ViewFlags): boolean {
    return this.texture?.transparency === TextureTransparency.Mixed && this.wantTextures(flags);
  }

  override getPass(flags: ViewFlags): GeometryPass {
    const { renderMode } = flags;
    const hasLinesOnly = renderMode === RenderMode.Wireframe || (renderMode === RenderMode.HiddenLine && this.isThin);
    // A surface with a fill that shows regardless of the view is still drawn in these modes, and
    // so is one filled by view if the view has fill on.
    if (hasLinesOnly && !this.isFilled(flags)) return "none";
    const isTranslucent =
      this.vertices.table.hasTranslucency ||
      (this.material !== undefined && this.material.alpha < 1 && flags.materials) ||
      (this.texture?.isTranslucent === true && this.wantTextures(flags));
    // With transparency off, translucent surfaces go on to the passes of opaque ones. A material
    // with an alpha of 0.5, for example, is "translucent" if the view has materials and
    // transparency on, and "opaque" if only materials are on, unless blanking puts it into
    // "background-fill".
    if (isTranslucent && flags.transparency) return "translucent";
    return (this.surface.fillFlags & FillFlags.Blanking) !== 0 ? "background-fill" : "opaque";
  }

  override draw(
    gl: WebGL2RenderingContext,
    numInstances: number,
    _isThin: boolean,
    toClip: Float32Array | undefined,
    isCulled: boolean,
  ): void {
    this.forgetSourcesLater();
    const type = this.hasWideIndices ? gl.UNSIGNED_INT : gl.UNSIGNED_SHORT;
    if (this.fronts && toClip && isCulled) {
      // The triangles to draw are at the start of the index buffer afterwards, which is why the
      // draw begins at 0 and takes only `count` indices.
      const count = this.fronts.sendSeen(gl, toClip);
      if (count > 0) gl.drawElements(gl.TRIANGLES, count, type, 0);
      return;
    }
    // An earlier draw may have sent only the triangles seen then. The ways of drawing below count
    // on all of them in their usual places.
    this.fronts?.sendAll(gl);
    // Zero instances mean that the mesh is drawn once by itself, not that nothing is drawn.
    if (numInstances > 0) gl.drawElementsInstanced(gl.TRIANGLES, this.numIndices, type, 0, numInstances);
    else if (this.cells && toClip) {
      const stretches = findVisibleTriangles(this.cells, toClip);
      const bytesPerIndex = this.hasWideIndices ? 4 : 2;
      // Stretches are pairs of a first index and the one after the last, while WebGL wants a count
      // and an offset in bytes. The pair 300, 360 gives 60 indices from byte 600 with 16-bit
      // indices, or from byte 1200 with 32-bit ones.
      for (let i = 0; i < stretches.length; i += 2)
        gl.drawElements(gl.TRIANGLES, stretches[i + 1] - stretches[i], type, bytesPerIndex * stretches[i]);
    } else gl.drawElements(gl.TRIANGLES, this.numIndices, type, 0);
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    statistics.addBuffer("surfaces", this.indices.bytesUsed);
    statistics.addVertexTable(this.vertices.bytesUsed);
    for (const { hasOwner, bytesUsed, users } of this.textures) {
      // Each user reports its share, so that the sum over all of them is about the size of the
      // texture: with 4 users, 3,000,000 bytes count as 750,000 here. The constructor added this
      // surface, so there is no division by zero before disposal.
      if (!hasOwner) statistics.addTexture(Math.round(bytesUsed / users.size));
    }
  }

  override dispose(): void {
    this.indices.dispose();
    this.vertices.dispose();
    // A shared texture outlives this surface: it goes with its last user, or stays if it has an
    // owner.
    for (const texture of this.textures) texture.removeUser(this);
  }

  private get textures(): Set<Texture> {
    return new Set([this.texture, this.normalMap].filter((texture) => texture !== undefined));
  }

  private showsTextures(flags: ViewFlags): boolean {
    if (flags.renderMode === RenderMode.SmoothShade) return flags.textures;
    if (flags.renderMode === RenderMode.Wireframe) return this.isFilled(flags);
    // In the remaining modes the view's own setting for textures makes no difference; only
    // surfaces that are always filled keep theirs.
    return (this.surface.fillFlags & FillFlags.Always) !== 0;
  }

  private isFilled(flags: ViewFlags): boolean {
    const { fillFlags } = this.surface;
    const always = FillFlags.Always | FillFlags.Blanking;
    return (fillFlags & always) !== 0 || (flags.fill && (fillFlags & FillFlags.ByView) !== 0);
  }
}
