/** What the bytes of a pixel are. The numbers are how many a pixel has. */
export const ImageBufferFormat = {
  /** Opacity alone. */
  Alpha: 1,
  Rgb: 3,
  Rgba: 4,
} as const;
export type ImageBufferFormat = (typeof ImageBufferFormat)[keyof typeof ImageBufferFormat];

/** A picture as plain pixels, row by row without padding. */
export class ImageBuffer {
  readonly data: Uint8Array<ArrayBuffer>;
  readonly format: ImageBufferFormat;
  /** In pixels. */
  readonly width: number;

  private constructor(data: Uint8Array<ArrayBuffer>, format: ImageBufferFormat, width: number) {
    this.data = data;
    this.format = format;
    this.width = width;
  }

  /** Keeps the bytes themselves. Throws when they don't fill rows of this width. */
  static create(data: Uint8Array<ArrayBuffer>, format: ImageBufferFormat, width: number): ImageBuffer {
    if (!(width > 0) || data.length === 0 || data.length % (width * format) !== 0) {
      throw new RangeError(`${data.length} bytes are no picture of ${width} pixels with ${format} bytes each in a row`);
    }
    return new ImageBuffer(data, format, width);
  }

  /** In pixels. */
  get height(): number {
    return this.data.length / (this.width * this.format);
  }

  get numBytesPerPixel(): number {
    return this.format;
  }
}
