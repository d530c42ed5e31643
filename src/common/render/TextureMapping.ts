import {
  compareBooleans,
  compareBooleansOrUndefined,
  compareNumbers,
  compareNumbersOrUndefined,
  comparePossiblyUndefined,
} from "#core/collections/compare.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { RenderTexture } from "./RenderTexture.ts";

/** How a picture is laid onto a surface. The numbers are stored in materials. */
export const TextureMappingMode = {
  None: -1,
  /** Follows the surface's own parameters. */
  Parametric: 0,
  /** From above, by x and y. */
  ElevationDrape: 1,
  /** Onto the plane of each facet. */
  Planar: 2,
  /** This mode and those after it are drawn as `Parametric`. */
  DirectionalDrape: 3,
  Cubic: 4,
  Spherical: 5,
  Cylindrical: 6,
  Solid: 7,
  FrontProject: 8,
} as const;
export type TextureMappingMode = (typeof TextureMappingMode)[keyof typeof TextureMappingMode];

/** A matrix of 2 rows and 3 columns that moves texture coordinates; the third column is the offset. Immutable. */
export class Trans2x3 {
  static readonly identity: Trans2x3 = new Trans2x3(1, 0, 0, 0, 1, 0);

  private readonly values: readonly number[];

  /** Takes the values row by row. */
  constructor(m00: number, m01: number, m02: number, m10: number, m11: number, m12: number) {
    this.values = [m00, m01, m02, m10, m11, m12];
  }

  /** A new transform, which leaves z alone. */
  toTransform(): Transform {
    const [m00, m01, m02, m10, m11, m12] = this.values;
    return Transform.createRowValues(...[m00, m01, 0, m02], ...[m10, m11, 0, m12], ...[0, 0, 1, 0]);
  }

  compare(other: Trans2x3): number {
    return this.values.reduce((order, value, i) => order || compareNumbers(value, other.values[i]), 0);
  }
}

/** How a texture is repeated at each distance so that it always looks equally large. Distances are in metres. */
export interface ConstantLodParams {
  readonly repetitions: number;
  readonly offset: XAndY;
  readonly minDistClamp: number;
  readonly maxDistClamp: number;
}

/** What a `TextureMappingParams` is made of. What is left out has its default. */
export interface TextureMappingParamProps {
  readonly textureMat2x3?: Trans2x3;
  readonly textureWeight?: number;
  readonly mapMode?: TextureMappingMode;
  readonly worldMapping?: boolean;
  readonly useConstantLod?: boolean;
  readonly constantLodProps?: Partial<ConstantLodParams>;
}

/** The facet of a mesh whose texture coordinates are wanted. Visitors of meshes are such facets. */
export interface TexturedFacet {
  readonly numEdgesThisFacet: number;
  readonly point: { getPoint3dAtUncheckedPointIndex(index: number, result?: Point3d): Point3d };
  /** The parameter of a corner as the mesh has it. */
  getParam(index: number): XAndY | undefined;
  /** The parameter of a corner as distances; `undefined` when the mesh doesn't know the size of its faces. */
  tryGetDistanceParameter?(index: number): XAndY | undefined;
  /** The parameter of a corner from 0 to 1 over its face; `undefined` when the mesh doesn't know its faces. */
  tryGetNormalizedParameter?(index: number): XAndY | undefined;
}

/** How the texture coordinates of a mesh are computed, and how texture and colour are mixed. */
export class TextureMappingParams {
  readonly textureMatrix: Trans2x3;
  /** From 0, the element's colour alone, to 1, the texture alone. */
  readonly weight: number;
  readonly mode: TextureMappingMode;
  /** The texture has a size in metres, rather than one for each face. */
  readonly worldMapping: boolean;
  readonly useConstantLod: boolean;
  readonly constantLodParams: ConstantLodParams;

  constructor(props: TextureMappingParamProps = {}) {
    this.textureMatrix = props.textureMat2x3 ?? Trans2x3.identity;
    this.weight = props.textureWeight ?? 1;
    this.mode = props.mapMode ?? TextureMappingMode.Parametric;
    this.worldMapping = props.worldMapping ?? false;
    this.useConstantLod = props.useConstantLod ?? false;
    this.constantLodParams = {
      repetitions: props.constantLodProps?.repetitions ?? 1,
      offset: { x: props.constantLodProps?.offset?.x ?? 0, y: props.constantLodProps?.offset?.y ?? 0 },
      minDistClamp: props.constantLodProps?.minDistClamp ?? 1,
      maxDistClamp: props.constantLodProps?.maxDistClamp ?? 2 ** 32,
    };
  }

  compare(other: TextureMappingParams): number {
    if (this === other) return 0;
    return (
      compareNumbers(this.weight, other.weight) ||
      compareNumbers(this.mode, other.mode) ||
      compareBooleans(this.worldMapping, other.worldMapping) ||
      compareBooleans(this.useConstantLod, other.useConstantLod) ||
      this.textureMatrix.compare(other.textureMatrix) ||
      compareConstantLodParams(this.constantLodParams, other.constantLodParams)
    );
  }

  /** The texture coordinates of the facet's corners, by the mode. `localToWorld` is only for `ElevationDrape`. */
  computeUVParams(facet: TexturedFacet, localToWorld?: Transform): Point2d[] | undefined {
    const uvTransform = this.textureMatrix.toTransform();
    switch (this.mode) {
      case TextureMappingMode.None:
        return undefined;
      case TextureMappingMode.ElevationDrape:
        return this.computeElevationDrapeUVParams(facet, uvTransform, localToWorld);
      case TextureMappingMode.Planar:
        return this.computePlanarUVParams(facet, uvTransform);
      default:
        return this.computeParametricUVParams(facet, uvTransform, !this.worldMapping);
    }
  }

  /** Throws when the facet has no parameters. */
  computeParametricUVParams(facet: TexturedFacet, uvTransform: Transform, isRelativeUnits: boolean): Point2d[] {
    return Array.from({ length: facet.numEdgesThisFacet }, (_, i) => {
      const param =
        (isRelativeUnits ? undefined : facet.tryGetDistanceParameter?.(i)) ??
        facet.tryGetNormalizedParameter?.(i) ??
        facet.getParam(i);
      if (!param) throw new Error("A mesh needs parameters to be textured by them");
      return uvTransform.multiplyPoint2d(param);
    });
  }

  computeElevationDrapeUVParams(facet: TexturedFacet, uvTransform: Transform, localToWorld?: Transform): Point2d[] {
    return Array.from({ length: facet.numEdgesThisFacet }, (_, i) => {
      const point = facet.point.getPoint3dAtUncheckedPointIndex(i);
      return uvTransform.multiplyPoint2d(localToWorld?.multiplyPoint3d(point) ?? point);
    });
  }

  /** Upright on walls; from above, by x and y, on all that is level. */
  private computePlanarUVParams(facet: TexturedFacet, uvTransform: Transform): Point2d[] {
    const points = Array.from({ length: facet.numEdgesThisFacet }, (_, i) =>
      facet.point.getPoint3dAtUncheckedPointIndex(i),
    );
    const normal = Vector3d.createZero();
    for (let i = 2; i < points.length; i++) {
      normal.addInPlace(points[0].crossProductToPoints(points[i - 1], points[i]));
    }
    const across = Vector3d.create(-normal.y, normal.x, 0);
    const isLevel = across.magnitude() <= 1e-6 * normal.magnitude();
    const u = isLevel ? Vector3d.unitX() : across.normalizeWithDefault(1, 0, 0);
    const v = isLevel ? Vector3d.unitY() : normal.unitCrossProductWithDefault(u, 0, 1, 0);
    return points.map((point) => uvTransform.multiplyPoint2d(Point2d.create(u.dotProduct(point), v.dotProduct(point))));
  }
}

/** A picture of how uneven a surface is. */
export interface NormalMapParams {
  /** The surface's texture itself when it is left out. */
  readonly normalMap?: RenderTexture;
  /** Green is up in the picture, not down. */
  readonly greenUp?: boolean;
  readonly scale?: number;
  readonly useConstantLod?: boolean;
}

/** A texture, and how it is laid onto a surface. */
export class TextureMapping {
  static readonly Mode = TextureMappingMode;
  static readonly Params = TextureMappingParams;
  static readonly Trans2x3 = Trans2x3;

  /** `undefined` when there is only a normal map. */
  readonly texture: RenderTexture | undefined;
  readonly params: TextureMappingParams;
  normalMapParams: NormalMapParams | undefined;

  constructor(
    texture: RenderTexture | undefined,
    params: TextureMappingParams = new TextureMappingParams(),
    normalMapParams?: NormalMapParams,
  ) {
    this.texture = texture;
    this.params = params;
    this.normalMapParams = normalMapParams;
  }

  /** Mappings that compare as 0 look the same, so that their meshes can be merged. */
  compare(other: TextureMapping): number {
    if (this === other) return 0;
    return (
      comparePossiblyUndefined((a, b) => a.compare(b), this.texture, other.texture) ||
      this.params.compare(other.params) ||
      comparePossiblyUndefined(compareNormalMapParams, this.normalMapParams, other.normalMapParams)
    );
  }
}

export function compareConstantLodParams(a: ConstantLodParams, b: ConstantLodParams): number {
  return (
    compareNumbers(a.repetitions, b.repetitions) ||
    compareNumbers(a.offset.x, b.offset.x) ||
    compareNumbers(a.offset.y, b.offset.y) ||
    compareNumbers(a.minDistClamp, b.minDistClamp) ||
    compareNumbers(a.maxDistClamp, b.maxDistClamp)
  );
}

export function compareNormalMapParams(a: NormalMapParams, b: NormalMapParams): number {
  return (
    comparePossiblyUndefined((x, y) => x.compare(y), a.normalMap, b.normalMap) ||
    compareBooleansOrUndefined(a.greenUp, b.greenUp) ||
    compareNumbersOrUndefined(a.scale, b.scale) ||
    compareBooleansOrUndefined(a.useConstantLod, b.useConstantLod)
  );
}
