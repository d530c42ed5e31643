import { WebMercator } from "#common/geo/WebMercator.ts";
import { type Mark, marks } from "./madeUpPlace.ts";
import { writePng } from "./writePng.ts";

type Color = readonly [red: number, green: number, blue: number];

/** What a picture covers, in the coordinates of its system. */
export interface MapExtent {
  readonly crs: "EPSG:3857" | "EPSG:4326";
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
  readonly top: number;
}

export interface MapPictureOptions {
  readonly width?: number;
  readonly height?: number;
  /** Digits, slashes and blanks. */
  readonly label?: string;
  readonly isTransparent?: boolean;
  readonly kinds?: readonly Mark["kind"][];
}

/** The colours of the marks, so that tests find them in pictures. */
const markColors: Readonly<Record<Mark["kind"], Color>> = {
  corner: [200, 30, 30],
  tree: [20, 120, 40],
  well: [20, 60, 200],
};
const groundColor: Color = [232, 226, 208];
const lineColor: Color = [150, 140, 120];

/** Returns a PNG with a border, a label, and each mark as a square of five pixels around its place. */
export function drawMap(extent: MapExtent, options: MapPictureOptions = {}): Uint8Array {
  const { width = 256, height = 256, label = "", isTransparent = false } = options;
  const picture = new Picture(width, height);
  if (!isTransparent) picture.fill(0, 0, width, height, groundColor);
  for (const [x, y, w, h] of [
    [0, 0, width, 1],
    [0, height - 1, width, 1],
    [0, 0, 1, height],
    [width - 1, 0, 1, height],
  ])
    picture.fill(x, y, w, h, lineColor);
  picture.write(label, 8, 8, lineColor);
  // The first one lies on top of all.
  for (const mark of marks.toReversed()) {
    if (options.kinds && !options.kinds.includes(mark.kind)) continue;
    const { x, y } = toPixel(extent, mark, width, height);
    picture.fill(Math.floor(x) - 2, Math.floor(y) - 2, 5, 5, markColors[mark.kind]);
  }
  return picture.toPng();
}

/** Returns where a place lies in a picture, in pixels from its upper left corner. */
export function toPixel(
  { crs, left, right, top, bottom }: MapExtent,
  { longitude, latitude }: { readonly longitude: number; readonly latitude: number },
  width: number,
  height: number,
): { x: number; y: number } {
  const isMercator = crs === "EPSG:3857";
  const x = isMercator ? WebMercator.getEPSG3857X(longitude) : longitude;
  const y = isMercator ? WebMercator.getEPSG3857Y(latitude) : latitude;
  return { x: ((x - left) / (right - left)) * width, y: ((top - y) / (top - bottom)) * height };
}

/** Rows of three pixels, as octal digits. */
const glyphs: Readonly<Record<string, string>> = {
  0: "75557",
  1: "26227",
  2: "71747",
  3: "71717",
  4: "55711",
  5: "74717",
  6: "74757",
  7: "71122",
  8: "75757",
  9: "75717",
  "/": "11244",
};

class Picture {
  private readonly width: number;
  private readonly height: number;
  /** Four bytes a pixel. */
  private readonly pixels: Uint8Array;

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.pixels = new Uint8Array(width * height * 4);
  }

  fill(left: number, top: number, width: number, height: number, color: Color): void {
    for (let y = Math.max(0, top); y < Math.min(this.height, top + height); y++)
      for (let x = Math.max(0, left); x < Math.min(this.width, left + width); x++)
        this.pixels.set([...color, 255], (y * this.width + x) * 4);
  }

  write(text: string, left: number, top: number, color: Color): void {
    for (const [i, character] of [...text].entries())
      for (const [row, digit] of [...(glyphs[character] ?? "")].entries())
        for (let bit = 0; bit < 3; bit++)
          if (Number(digit) & (4 >> bit)) this.fill(left + i * 12 + bit * 3, top + row * 3, 3, 3, color);
  }

  toPng(): Uint8Array {
    return writePng(this.width, this.height, this.pixels);
  }
}
