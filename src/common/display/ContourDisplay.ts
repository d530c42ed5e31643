/*
 * Reads, holds and writes the settings for contour lines: a display holds groups, a group holds
 * one contour definition, and a definition holds a major and a minor line style. Constructors
 * replace absent or unusable values by defaults, and the `toJSON` methods leave out much of what a
 * constructor would fill in again. Those two sides must agree, since `clone` and `equals` on the
 * display both work through the JSON.
 */
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { readRecords } from "#core/json/readRecords.ts";

export interface ContourStyleProps {
  readonly color?: RgbColorProps;
  readonly pixelWidth?: number;
  readonly pattern?: LinePixels;
}

/** How contour lines look. Immutable. */
export class ContourStyle {
  readonly color: RgbColor;
  readonly pixelWidth: number;
  readonly pattern: LinePixels;

  constructor(json: ContourStyleProps = {}) {
    this.color = json.color ? RgbColor.fromJSON(json.color) : new RgbColor(0, 0, 0);
    // Keeps the width from 1 to 8.5: a given 0 becomes 1, and 12 becomes 8.5. Anything but a
    // number counts as 1.
    this.pixelWidth = typeof json.pixelWidth === "number" ? Math.min(Math.max(json.pixelWidth, 1), 8.5) : 1;
    this.pattern = json.pattern ?? LinePixels.Solid;
  }

  toJSON(): ContourStyleProps {
    return {
      ...(!this.color.equals({ r: 0, g: 0, b: 0 }) && { color: this.color.toJSON() }),
      ...(this.pixelWidth !== 1 && { pixelWidth: this.pixelWidth }),
      ...(this.pattern !== LinePixels.Solid && { pattern: this.pattern }),
    };
  }
}

export interface ContourProps {
  readonly majorStyle?: ContourStyleProps;
  readonly minorStyle?: ContourStyleProps;
  readonly minorInterval?: number;
  readonly majorIntervalCount?: number;
  readonly showGeometry?: boolean;
}

/** Lines at even heights. Immutable. */
export class Contour {
  readonly majorStyle: ContourStyle;
  readonly minorStyle: ContourStyle;
  /** From one line to the next, in metres. */
  readonly minorInterval: number;
  /** Every how manieth line is a major one. */
  readonly majorIntervalCount: number;
  /** The surface under the lines is drawn too. */
  readonly showGeometry: boolean;

  /**
   * Built while the class is being set up, so `ContourStyle` has to be declared above.
   */
  static readonly defaults: Contour = new Contour({});

  private constructor(json: ContourProps) {
    // Major lines are 2 wide unless the JSON gives a width; the spread comes second so that a
    // given one wins.
    this.majorStyle = new ContourStyle({ pixelWidth: 2, ...json.majorStyle });
    this.minorStyle = new ContourStyle(json.minorStyle);
    // Zero and negative distances fall back to 1, so lines can't coincide.
    this.minorInterval = typeof json.minorInterval === "number" && json.minorInterval > 0 ? json.minorInterval : 1;
    const count = json.majorIntervalCount;
    // A whole number of at least 1: 4.6 becomes 5, and 0.2 rounds to 0 and is raised to 1.
    this.majorIntervalCount = typeof count === "number" ? Math.max(1, Math.round(count)) : 5;
    this.showGeometry = json.showGeometry !== false;
  }

  static fromJSON(json?: ContourProps): Contour {
    return json ? new Contour(json) : Contour.defaults;
  }

  /**
   * The major width is written even when it is 1. `ContourStyle.toJSON` leaves a 1 out, and the
   * constructor would read the gap as 2.
   */
  toJSON(): ContourProps {
    return {
      majorStyle: { pixelWidth: this.majorStyle.pixelWidth, ...this.majorStyle.toJSON() },
      minorStyle: this.minorStyle.toJSON(),
      minorInterval: this.minorInterval,
      majorIntervalCount: this.majorIntervalCount,
      ...(!this.showGeometry && { showGeometry: false }),
    };
  }
}

export interface ContourGroupProps {
  readonly name?: string;
  readonly contourDef?: ContourProps;
  readonly subCategories?: CompressedId64Set;
}

/** The contours of some sub-categories. Immutable. */
export class ContourGroup {
  readonly name: string;
  readonly contourDef: Contour;
  /** `undefined` for all that are in no other group. */
  readonly subCategories?: ReadonlySet<Id64String>;

  constructor(json: ContourGroupProps) {
    this.name = json.name ?? "";
    this.contourDef = Contour.fromJSON(json.contourDef);
    // A `null` from the JSON is passed over like a missing member, which leaves the set
    // `undefined`.
    if (typeof json.subCategories === "string")
      this.subCategories = CompressedId64Set.decompressSet(json.subCategories);
  }

  toJSON(): ContourGroupProps {
    return {
      ...(this.name !== "" && { name: this.name }),
      contourDef: this.contourDef.toJSON(),
      ...(this.subCategories && { subCategories: CompressedId64Set.sortAndCompress(this.subCategories) }),
    };
  }
}

export interface ContourDisplayProps {
  readonly displayContours?: boolean;
  readonly groups?: readonly ContourGroupProps[];
}

/** The contour lines of a 3D display style. Immutable. */
export class ContourDisplay {
  readonly displayContours: boolean;
  /** The first group that has a sub-category counts for it. */
  readonly groups: readonly ContourGroup[];

  /** Shows none. */
  static readonly defaults: ContourDisplay = new ContourDisplay({});

  private constructor(json: ContourDisplayProps) {
    this.displayContours = json.displayContours === true;
    // Records that can't be read, such as a `null` in the list, are dropped, and the order of the
    // others is kept because it decides which group counts.
    this.groups = readRecords(json.groups).map((group) => new ContourGroup(group));
  }

  static fromJSON(json?: ContourDisplayProps): ContourDisplay {
    return json ? new ContourDisplay(json) : ContourDisplay.defaults;
  }

  /**
   * Changes replace whole members: passing `groups` swaps the entire list, while leaving it out
   * keeps the present one.
   */
  clone(changes: ContourDisplayProps): ContourDisplay {
    return new ContourDisplay({ ...this.toJSON(), ...changes });
  }

  /**
   * Compares JSON text, so the order of groups matters. The order of ids within a group doesn't,
   * as they are sorted when written.
   */
  equals(other: ContourDisplay): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): ContourDisplayProps {
    return {
      ...(this.displayContours && { displayContours: true }),
      ...(this.groups.length > 0 && { groups: this.groups.map((group) => group.toJSON()) }),
    };
  }
}
