/*
 * Pairs the data of an encoded picture with its format, keeping the bytes by reference, and
 * narrows unknown values to a format by comparing them with the listed numbers.
 */
import { ImageSourceFormat } from "./ImageSourceFormat.ts";

/** An encoded picture. */
export class ImageSource {
  /** A text only for `Svg`. */
  readonly data: Uint8Array<ArrayBuffer> | string;
  readonly format: ImageSourceFormat;

  constructor(data: Uint8Array<ArrayBuffer> | string, format: ImageSourceFormat) {
    this.data = data;
    this.format = format;
  }
}

export function isValidImageSourceFormat(format: unknown): format is ImageSourceFormat {
  return Object.values(ImageSourceFormat).some((known) => known === format);
}
