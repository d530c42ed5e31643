import { FontType } from "./FontMap.ts";
import { type ListMarker, ListMarkerEnumerator } from "./ListMarker.ts";

/** The number of a `ColorDef`, or the colour of the sub-category that the text is in. */
export type TextStyleColor = number | "subcategory";
export type TextJustification = "left" | "center" | "right";

export const textAnnotationFrameShapes = [
  "none",
  "line",
  "rectangle",
  "circle",
  "equilateralTriangle",
  "diamond",
  "square",
  "pentagon",
  "hexagon",
  "octagon",
  "capsule",
  "roundedRectangle",
] as const;
export type TextAnnotationFrameShape = (typeof textAnnotationFrameShapes)[number];

export type TerminatorShape =
  "none" | "openArrow" | "closedArrow" | "closedArrowFilled" | "circle" | "circleFilled" | "slash";
export type TargetPointShape = "circle" | "cross";

/** The frame around a text. */
export interface TextFrameStyleProps {
  readonly shape: TextAnnotationFrameShape;
  /** "none" leaves what is behind the text in sight; "background" has the view's background colour. */
  readonly fillColor: TextStyleColor | "none" | "background";
  readonly borderColor: TextStyleColor;
  /** In pixels. */
  readonly borderWeight: number;
}

/** The lines that lead from a text to what it is about. Lengths are in multiples of the text's height. */
export interface TextLeaderStyleProps {
  /** "inherit" takes the colour of the text. */
  readonly color: TextStyleColor | "inherit";
  /** Whether the line leaves the text horizontally. */
  readonly wantElbow: boolean;
  readonly elbowLength: number;
  /** At the end that touches the thing. */
  readonly terminatorShape: TerminatorShape;
  readonly terminatorHeightFactor: number;
  readonly terminatorWidthFactor: number;
  readonly showLeaders: boolean;
  readonly showTerminators: boolean;
  /** Whether the point that the text is about has a mark of its own. */
  readonly showTargetPoint: boolean;
  readonly targetPointShape: TargetPointShape;
  /** How far the line ends before that mark. */
  readonly targetPointOffsetFactor: number;
}

export interface TextMargins {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

interface Settings {
  readonly font: { readonly name: string; readonly type: FontType };
  /** The height of capital letters. In metres, or on paper for drawings with a scale. */
  readonly textHeight: number;
  /** From one line to the next, in multiples of what the font asks for. */
  readonly lineSpacingFactor: number;
  /** More distance between two paragraphs, in multiples of the text's height. */
  readonly paragraphSpacingFactor: number;
  readonly widthFactor: number;
  readonly isBold: boolean;
  readonly isItalic: boolean;
  readonly isUnderlined: boolean;
  readonly color: TextStyleColor;
  /** How far the text is raised, in multiples of its height. */
  readonly subScriptOffsetFactor: number;
  readonly subScriptScale: number;
  readonly superScriptOffsetFactor: number;
  readonly superScriptScale: number;
  /** The scale of numerator and denominator, when they stand above each other. */
  readonly stackedFractionScale: number;
  /** Where the text after a tab may begin: at multiples of this, in multiples of the text's height. */
  readonly tabInterval: number;
  /** How far the items of a list stand to the right, in multiples of the text's height. */
  readonly indentation: number;
  readonly listMarker: ListMarker;
  /** Around the text, in multiples of its height. */
  readonly margins: TextMargins;
  readonly justification: TextJustification;
  readonly frame: TextFrameStyleProps;
  readonly leader: TextLeaderStyleProps;
}

/** What a style says, or changes about the style in force. Of margins, frame and leader it may name single members. */
export type TextStyleSettingsProps = Partial<Omit<Settings, "margins" | "frame" | "leader">> & {
  readonly margins?: Partial<TextMargins>;
  readonly frame?: Partial<TextFrameStyleProps>;
  readonly leader?: Partial<TextLeaderStyleProps>;
};

const defaults: Settings = {
  font: { name: "Noto Sans", type: FontType.TrueType },
  textHeight: 1,
  lineSpacingFactor: 1,
  paragraphSpacingFactor: 0.5,
  widthFactor: 1,
  isBold: false,
  isItalic: false,
  isUnderlined: false,
  color: "subcategory",
  subScriptOffsetFactor: -0.15,
  subScriptScale: 2 / 3,
  superScriptOffsetFactor: 0.5,
  superScriptScale: 2 / 3,
  stackedFractionScale: 0.7,
  tabInterval: 4,
  indentation: 2,
  listMarker: { enumerator: ListMarkerEnumerator.Number, terminator: "period" },
  margins: { left: 0, right: 0, top: 0, bottom: 0 },
  justification: "left",
  frame: { shape: "none", fillColor: "none", borderColor: "subcategory", borderWeight: 1 },
  leader: {
    color: "inherit",
    wantElbow: false,
    elbowLength: 1,
    terminatorShape: "closedArrowFilled",
    terminatorHeightFactor: 0.6,
    terminatorWidthFactor: 1,
    showLeaders: true,
    showTerminators: true,
    showTargetPoint: false,
    targetPointShape: "circle",
    targetPointOffsetFactor: 0,
  },
};

const leaderKeys = Object.keys(defaults.leader) as readonly (keyof TextLeaderStyleProps)[];

/** How texts look, with their frames and leaders. Immutable. */
export class TextStyleSettings implements Settings {
  declare readonly font: Settings["font"];
  declare readonly textHeight: Settings["textHeight"];
  declare readonly lineSpacingFactor: Settings["lineSpacingFactor"];
  declare readonly paragraphSpacingFactor: Settings["paragraphSpacingFactor"];
  declare readonly widthFactor: Settings["widthFactor"];
  declare readonly isBold: Settings["isBold"];
  declare readonly isItalic: Settings["isItalic"];
  declare readonly isUnderlined: Settings["isUnderlined"];
  declare readonly color: Settings["color"];
  declare readonly subScriptOffsetFactor: Settings["subScriptOffsetFactor"];
  declare readonly subScriptScale: Settings["subScriptScale"];
  declare readonly superScriptOffsetFactor: Settings["superScriptOffsetFactor"];
  declare readonly superScriptScale: Settings["superScriptScale"];
  declare readonly stackedFractionScale: Settings["stackedFractionScale"];
  declare readonly tabInterval: Settings["tabInterval"];
  declare readonly indentation: Settings["indentation"];
  declare readonly listMarker: Settings["listMarker"];
  declare readonly margins: Settings["margins"];
  declare readonly justification: Settings["justification"];
  declare readonly frame: Settings["frame"];
  declare readonly leader: Settings["leader"];

  static readonly defaults: TextStyleSettings = new TextStyleSettings(defaults);

  private constructor(settings: Settings) {
    Object.assign(this, settings);
    deepFreeze(this);
  }

  static fromJSON(props?: TextStyleSettingsProps): TextStyleSettings {
    return props ? TextStyleSettings.defaults.clone(props) : TextStyleSettings.defaults;
  }

  /** A copy with other values. */
  clone(changes: TextStyleSettingsProps = {}): TextStyleSettings {
    const { margins, frame, leader, ...others } = changes;
    return new TextStyleSettings({
      ...this,
      ...withoutAbsent(others),
      font: { ...(others.font ?? this.font) },
      listMarker: { ...(others.listMarker ?? this.listMarker) },
      margins: { ...this.margins, ...withoutAbsent(margins) },
      frame: { ...this.frame, ...withoutAbsent(frame) },
      leader: { ...this.leader, ...withoutAbsent(leader) },
    });
  }

  equals(other: TextStyleSettings): boolean {
    return this === other || JSON.stringify(this) === JSON.stringify(other);
  }

  leaderEquals(other: TextLeaderStyleProps): boolean {
    return leaderKeys.every((key) => this.leader[key] === other[key]);
  }

  /** What makes the settings useless anywhere, in words. */
  getValidationErrors(): string[] {
    const errors: string[] = [];
    if (String(this.font.name ?? "").trim() === "") errors.push("font name must be provided");
    if (this.textHeight <= 0) errors.push("textHeight must be greater than 0");
    if (this.stackedFractionScale <= 0) errors.push("stackedFractionScale must be greater than 0");
    return errors;
  }

  /** All settings, since the defaults of another version may be others. */
  toJSON(): Required<TextStyleSettingsProps> {
    return { ...this };
  }
}

/** Keeps a record, and all that it holds, from being changed. What is frozen already isn't looked into. */
export function deepFreeze<T>(value: T): Readonly<T> {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  for (const name of Reflect.ownKeys(value)) deepFreeze(Reflect.get(value, name));
  return Object.freeze(value);
}

function withoutAbsent<T extends object>(record?: T): T | undefined {
  return record && (Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T);
}
