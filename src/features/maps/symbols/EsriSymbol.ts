/*
 * Reads the JSON of ArcGIS symbols into typed objects for lines, fillings, simple markers and
 * pictures. The base class keeps the raw properties and takes style and colour from them; the
 * subclasses read the rest through its helpers, which put defaults in place of missing values. The
 * type field tells the classes apart, here and where they are drawn. Pictures alone need a second
 * step, loadImage, before their image can be used.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { imageElementFromUrl } from "#frontend/services/images.ts";

type Json = Readonly<Record<string, unknown>>;

/** Reads the four numbers, from 0 to 255, that ArcGIS servers give colours as. The last one is the opacity. */
export function colorFromArray(color: unknown): ColorDef | undefined {
  if (!Array.isArray(color)) return undefined;
  // Without a fourth number the colour is opaque. ColorDef takes transparency instead of opacity,
  // hence the subtraction: an opacity of 64 becomes a transparency of 191.
  const [red, green, blue, alpha = 255] = color.map(Number);
  return ColorDef.from(red, green, blue, 255 - alpha);
}

/** How features are drawn, as an ArcGIS server says it. Sizes are in pixels. */
export abstract class EsriSymbol {
  readonly style: string;
  readonly color: ColorDef | undefined;
  /** `color` as CSS, for a canvas. */
  readonly cssColor: string;
  protected readonly props: Json;

  constructor(props: Json) {
    // Has to come first, since getText reads from it. The fields of subclasses are set once this
    // constructor is done, so they can use props and the helpers as well.
    this.props = props;
    this.style = this.getText("style");
    this.color = colorFromArray(props.color);
    this.cssColor = this.color?.toRgbaString() ?? "";
  }

  /**
   * Throws for any other type, also for a missing one, which callers use to refuse a symbol that
   * isn't there.
   */
  static fromJSON(props: Json): EsriSFS | EsriSLS | EsriSMS | EsriPMS {
    if (props.type === "esriSFS") return EsriSFS.fromJSON(props);
    if (props.type === "esriSLS") return EsriSLS.fromJSON(props);
    if (props.type === "esriPMS") return EsriPMS.fromJSON(props);
    if (props.type === "esriSMS") return EsriSMS.fromJSON(props);
    throw new Error("Unknown ESRI symbology type}");
  }

  protected getText(name: string): string {
    return String(this.props[name] ?? "");
  }

  /** 0 when there is none. */
  protected getNumber(name: string): number {
    // Text with a number in it is accepted, so "12" gives 12, while "abc" gives NaN and thus 0.
    // Users of width and size can't tell a missing value from a real 0.
    return Number(this.props[name]) || 0;
  }
}

/** A line. */
export class EsriSLS extends EsriSymbol {
  readonly type = "esriSLS";
  readonly width = this.getNumber("width");

  static override fromJSON(props: Json): EsriSLS {
    return new EsriSLS(props);
  }
}

function readOutline({ outline }: Json): EsriSLS | undefined {
  // The outline is read as a line whatever its own type says.
  return isRecord(outline) ? EsriSLS.fromJSON(outline) : undefined;
}

/** The filling of an area. */
export class EsriSFS extends EsriSymbol {
  readonly type = "esriSFS";
  readonly outline = readOutline(this.props);

  static override fromJSON(props: Json): EsriSFS {
    return new EsriSFS(props);
  }
}

/** A simple shape at a point. */
export class EsriSMS extends EsriSymbol {
  readonly type = "esriSMS";
  readonly outline = readOutline(this.props);
  readonly size = this.getNumber("size");
  /** In degrees. */
  readonly angle = this.getNumber("angle");
  readonly xoffset = this.getNumber("xoffset");
  readonly yoffset = this.getNumber("yoffset");

  static override fromJSON(props: Json): EsriSMS {
    return new EsriSMS(props);
  }
}

/** A picture at a point. */
export class EsriPMS extends EsriSymbol {
  readonly type = "esriPMS";
  readonly url = this.getText("url");
  readonly imageData = this.getText("imageData");
  readonly contentType = this.getText("contentType");
  readonly width = this.getNumber("width");
  readonly height = this.getNumber("height");
  readonly angle = this.getNumber("angle");
  readonly xoffset = this.getNumber("xoffset");
  readonly yoffset = this.getNumber("yoffset");
  /**
   * Set by the first loadImage and never cleared.
   */
  private loading: Promise<void> | undefined;
  private loadedImage: HTMLImageElement | undefined;

  static override fromJSON(props: Json): EsriPMS {
    return new EsriPMS(props);
  }

  get imageUrl(): string {
    // Made from the data within the symbol, not from url, so loading asks no server for the
    // picture.
    return `data:${this.contentType};base64,${this.imageData}`;
  }

  /** Only after `loadImage`. */
  get image(): HTMLImageElement {
    if (!this.loadedImage) throw new Error("The picture isn't loaded yet: call loadImage first");
    return this.loadedImage;
  }

  loadImage(): Promise<void> {
    // Calls made during or after loading share one promise, so a picture is decoded once. A
    // failure is kept as well: later calls get the same rejection and don't try again.
    this.loading ??= this.decode();
    return this.loading;
  }

  private async decode(): Promise<void> {
    try {
      this.loadedImage = await imageElementFromUrl(this.imageUrl);
    } catch (error) {
      throw new Error("Failed to load image", { cause: error });
    }
  }
}

export type AnyEsriSymbol = EsriSFS | EsriSLS | EsriSMS | EsriPMS;
