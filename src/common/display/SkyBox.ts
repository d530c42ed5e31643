import { ColorDef, type ColorDefProps } from "#common/symbology/ColorDef.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** What the pictures of a sky are laid onto. The numbers are stored in display styles. */
export const SkyBoxImageType = { None: 0, Spherical: 1, Cube: 2 } as const;
export type SkyBoxImageType = (typeof SkyBoxImageType)[keyof typeof SkyBoxImageType];

/** The JSON form of a `SkyGradient`. */
export interface SkyGradientProps {
  readonly twoColor?: boolean;
  readonly skyColor?: ColorDefProps;
  readonly groundColor?: ColorDefProps;
  readonly zenithColor?: ColorDefProps;
  readonly nadirColor?: ColorDefProps;
  readonly skyExponent?: number;
  readonly groundExponent?: number;
}

/** The id of a texture element, or the address of a picture. */
export type TextureImageSpec = Id64String | string;

export interface SkyCubeProps {
  readonly front: TextureImageSpec;
  readonly back: TextureImageSpec;
  readonly top: TextureImageSpec;
  readonly bottom: TextureImageSpec;
  readonly left: TextureImageSpec;
  readonly right: TextureImageSpec;
}

export type SkyBoxImageProps =
  | { readonly type: typeof SkyBoxImageType.None }
  | { readonly type: typeof SkyBoxImageType.Spherical; readonly texture: TextureImageSpec }
  | { readonly type: typeof SkyBoxImageType.Cube; readonly textures: SkyCubeProps };

/** The JSON form of a `SkyBox`, and whether it is shown. */
export interface SkyBoxProps extends SkyGradientProps {
  readonly display?: boolean;
  readonly image?: SkyBoxImageProps;
}

/** The colours of a sky without pictures. Immutable. */
export class SkyGradient {
  /** The sky has one colour, and the ground another. Otherwise both change with the height. */
  readonly twoColor: boolean;
  /** At the horizon; that of the whole sky with two colours. */
  readonly skyColor: ColorDef;
  /** At the horizon; that of the whole ground with two colours. */
  readonly groundColor: ColorDef;
  /** Straight above. */
  readonly zenithColor: ColorDef;
  /** Straight below. */
  readonly nadirColor: ColorDef;
  /** The higher, the faster the sky takes the colour of the zenith. */
  readonly skyExponent: number;
  readonly groundExponent: number;

  static readonly defaults: SkyGradient = new SkyGradient({});

  private constructor(json: SkyGradientProps) {
    const read = (color: ColorDefProps | undefined, r: number, g: number, b: number): ColorDef =>
      typeof color === "number" ? ColorDef.fromJSON(color) : ColorDef.from(r, g, b);
    this.twoColor = json.twoColor === true;
    this.skyColor = read(json.skyColor, 214, 229, 242);
    this.groundColor = read(json.groundColor, 186, 182, 172);
    this.zenithColor = read(json.zenithColor, 92, 140, 196);
    this.nadirColor = read(json.nadirColor, 110, 104, 94);
    this.skyExponent = typeof json.skyExponent === "number" ? json.skyExponent : 4;
    this.groundExponent = typeof json.groundExponent === "number" ? json.groundExponent : 4;
  }

  static fromJSON(json?: SkyGradientProps): SkyGradient {
    return json ? new SkyGradient(json) : SkyGradient.defaults;
  }

  clone(changes: SkyGradientProps): SkyGradient {
    return new SkyGradient({ ...this.toJSON(), ...changes });
  }

  equals(other: SkyGradient): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  /** Leaves out values that are the default. */
  toJSON(): SkyGradientProps {
    const { defaults } = SkyGradient;
    const { skyColor, groundColor, zenithColor, nadirColor, skyExponent, groundExponent } = this;
    return {
      ...(this.twoColor && { twoColor: true }),
      ...(!skyColor.equals(defaults.skyColor) && { skyColor: skyColor.toJSON() }),
      ...(!groundColor.equals(defaults.groundColor) && { groundColor: groundColor.toJSON() }),
      ...(!zenithColor.equals(defaults.zenithColor) && { zenithColor: zenithColor.toJSON() }),
      ...(!nadirColor.equals(defaults.nadirColor) && { nadirColor: nadirColor.toJSON() }),
      ...(skyExponent !== defaults.skyExponent && { skyExponent }),
      ...(groundExponent !== defaults.groundExponent && { groundExponent }),
    };
  }
}

/** The sky behind a 3D view. This one has colours alone. Immutable. */
export class SkyBox {
  /** Also shown while pictures can't be had. */
  readonly gradient: SkyGradient;

  static readonly defaults: SkyBox = new SkyBox();

  constructor(gradient: SkyGradient = SkyGradient.defaults) {
    this.gradient = gradient;
  }

  static fromJSON(json?: SkyBoxProps): SkyBox {
    if (!json) return SkyBox.defaults;
    const gradient = SkyGradient.fromJSON(json);
    const { image } = json;
    if (image?.type === SkyBoxImageType.Spherical && image.texture) return new SkySphere(image.texture, gradient);
    if (image?.type === SkyBoxImageType.Cube && image.textures) return new SkyCube(image.textures, gradient);
    return new SkyBox(gradient);
  }

  /** The texture elements that the sky needs. */
  get textureIds(): readonly Id64String[] {
    return [];
  }

  toJSON(display?: boolean): SkyBoxProps {
    return { ...(display !== undefined && { display }), ...this.gradient.toJSON() };
  }
}

/** A sky of one picture on the inside of a sphere. */
export class SkySphere extends SkyBox {
  readonly image: TextureImageSpec;

  constructor(image: TextureImageSpec, gradient?: SkyGradient) {
    super(gradient);
    this.image = image;
  }

  override get textureIds(): readonly Id64String[] {
    return [this.image].filter(Id64.isValidId64);
  }

  override toJSON(display?: boolean): SkyBoxProps {
    return { ...super.toJSON(display), image: { type: SkyBoxImageType.Spherical, texture: this.image } };
  }
}

/** A sky of six square pictures of one size on the inside of a cube. */
export class SkyCube extends SkyBox {
  readonly images: SkyCubeProps;

  constructor(images: SkyCubeProps, gradient?: SkyGradient) {
    super(gradient);
    this.images = { ...images };
  }

  /** In the order front, back, top, bottom, left, right. */
  override get textureIds(): readonly Id64String[] {
    const { front, back, top, bottom, left, right } = this.images;
    return [front, back, top, bottom, left, right].filter(Id64.isValidId64);
  }

  override toJSON(display?: boolean): SkyBoxProps {
    return { ...super.toJSON(display), image: { type: SkyBoxImageType.Cube, textures: { ...this.images } } };
  }
}
