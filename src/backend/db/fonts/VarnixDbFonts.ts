import type { FontMap, FontProps, FontType } from "#common/text/FontMap.ts";
import type { FontFaceProps } from "#native/VarnixNative.ts";

/** What tells one font from another. */
export interface FontDescriptor {
  readonly name: string;
  readonly type: FontType;
}

/** A file with the faces of a font, or several. */
export interface FontFile {
  readonly type: FontType;
  readonly faces: readonly FontFaceProps[];
  readBytes(): Uint8Array;
}

/** The fonts that the texts of a model refer to, and the files that travel with it. */
export interface VarnixDbFonts {
  /** What pages know of the fonts. */
  readonly fontMap: FontMap;
  /** The id of a font; without a type, of the one with the lowest. `undefined` when the model doesn't have it. */
  findId(selector: { readonly name: string; readonly type?: FontType }): number | undefined;
  findDescriptor(id: number): FontDescriptor | undefined;
  /** The id of a font, which the model gets unless it has it. */
  acquireId(font: FontDescriptor): Promise<number>;
  queryFonts(): FontProps[];
  queryEmbeddedFontFiles(): FontFile[];
  /** Puts a font file into the model, so that its texts look the same everywhere. */
  embedFontFile(args: { readonly file: FontFile }): Promise<void>;
  /** Forgets what was read, after others have changed the file. */
  clearCache(): void;
}
