/** The kind of a font. The numbers are stored in models. */
export const FontType = { TrueType: 1, Rsc: 2, Shx: 3 } as const;
export type FontType = (typeof FontType)[keyof typeof FontType];

/** The kind that a stored number means. */
export function toFontType(value: unknown): FontType {
  return value === FontType.Rsc || value === FontType.Shx ? value : FontType.TrueType;
}

/** A font as the texts of a model refer to it. */
export interface FontProps {
  readonly id: number;
  readonly type: FontType;
  /** The name of the family. */
  readonly name: string;
}

export interface FontMapProps {
  readonly fonts: readonly FontProps[];
}

/** The fonts of a model, by their ids. */
export class FontMap {
  readonly fonts = new Map<number, FontProps>();

  constructor(props?: FontMapProps) {
    if (props) this.addFonts(props.fonts);
  }

  /** A font takes the place of one with the same id. */
  addFonts(fonts: readonly FontProps[]): void {
    for (const font of fonts) this.fonts.set(font.id, font);
  }

  /** Finds a font by its id, or by its name in any letter case. */
  getFont(key: number | string): FontProps | undefined {
    if (typeof key === "number") return this.fonts.get(key);
    const name = key.toLowerCase();
    return this.fonts.values().find((font) => font.name.toLowerCase() === name);
  }

  toJSON(): FontMapProps {
    return { fonts: [...this.fonts.values()] };
  }
}
