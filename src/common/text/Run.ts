/*
 * Defines the pieces that a paragraph is made of, each told apart by its `type`. Every class
 * writes that `type` in `toJSON`, and `Run.fromJSON` reads it to choose the class again, so the
 * two have to stay in step. `clone` takes the way through JSON too, but calls its own constructor
 * directly. `stringify` gives the plain text, with options that replace breaks, tabs and fraction
 * bars.
 */
import { FieldRun, type FieldRunProps } from "./FieldRun.ts";
import {
  TextBlockComponent,
  type TextBlockComponentProps,
  type TextBlockStringifyOptions,
} from "./TextBlockComponent.ts";

export type BaselineShift = "none" | "subscript" | "superscript";

export interface TextRunProps extends TextBlockComponentProps {
  readonly type: "text";
  readonly content?: string;
  readonly baselineShift?: BaselineShift;
}

/** Characters in one style. */
export class TextRun extends TextBlockComponent {
  /**
   * Set only after the base constructor has returned, so that constructor can't read it.
   */
  readonly type = "text";
  content: string;
  baselineShift: BaselineShift;

  constructor(props?: Omit<TextRunProps, "type">) {
    super(props);
    this.content = props?.content ?? "";
    this.baselineShift = props?.baselineShift ?? "none";
  }

  static create(props: Omit<TextRunProps, "type">): TextRun {
    return new TextRun(props);
  }

  override get isEmpty(): boolean {
    return this.stringify() === "";
  }

  /**
   * Takes no options, since the characters are the same in every plain text.
   */
  override stringify(): string {
    return this.content;
  }

  override clone(): TextRun {
    return new TextRun(this.toJSON());
  }

  override toJSON(): TextRunProps {
    // The shift is written even when it is "none", so the JSON doesn't depend on the default.
    return { ...super.toJSON(), type: this.type, content: this.content, baselineShift: this.baselineShift };
  }
}

export interface FractionRunProps extends TextBlockComponentProps {
  readonly type: "fraction";
  readonly numerator?: string;
  readonly denominator?: string;
}

/** Two short texts above each other with a line between them. */
export class FractionRun extends TextBlockComponent {
  readonly type = "fraction";
  numerator: string;
  denominator: string;

  constructor(props?: Omit<FractionRunProps, "type">) {
    super(props);
    this.numerator = props?.numerator ?? "";
    this.denominator = props?.denominator ?? "";
  }

  static create(props: Omit<FractionRunProps, "type">): FractionRun {
    return new FractionRun(props);
  }

  override get isEmpty(): boolean {
    return this.stringify() === "";
  }

  override stringify(options?: TextBlockStringifyOptions): string {
    // Numerator 1 and denominator 2 give "1/2". An empty separator is used as given, since only a
    // missing one falls back to the slash.
    return `${this.numerator}${options?.fractionSeparator ?? "/"}${this.denominator}`;
  }

  override clone(): FractionRun {
    return new FractionRun(this.toJSON());
  }

  override toJSON(): FractionRunProps {
    const { type, numerator, denominator } = this;
    return { ...super.toJSON(), type, numerator, denominator };
  }
}

export interface LineBreakRunProps extends TextBlockComponentProps {
  readonly type: "linebreak";
}

/** Begins a new line of the same paragraph. */
export class LineBreakRun extends TextBlockComponent {
  readonly type = "linebreak";

  static create(props?: TextBlockComponentProps): LineBreakRun {
    return new LineBreakRun(props);
  }

  override get isEmpty(): boolean {
    // A break counts as content even if the options turn it into an empty string.
    return false;
  }

  override stringify(options?: TextBlockStringifyOptions): string {
    // A space by default, so that the words on both sides stay apart in a single line of text.
    return options?.lineBreak ?? " ";
  }

  override clone(): LineBreakRun {
    return new LineBreakRun(this.toJSON());
  }

  override toJSON(): LineBreakRunProps {
    return { ...super.toJSON(), type: this.type };
  }
}

export interface TabRunProps extends TextBlockComponentProps {
  readonly type: "tab";
}

/** Moves what follows to the next stop. */
export class TabRun extends TextBlockComponent {
  readonly type = "tab";

  static create(props?: TextBlockComponentProps): TabRun {
    return new TabRun(props);
  }

  override get isEmpty(): boolean {
    return false;
  }

  override stringify(options?: TextBlockStringifyOptions): string {
    // Fractions are cut off: 2.7 gives two spaces, while 0.5 becomes 0 and so gives a tab
    // character. The test below also keeps negative counts from `repeat`, which throws for them.
    const spaces = Math.trunc(options?.tabsAsSpaces ?? 0);
    return spaces > 0 ? " ".repeat(spaces) : "\t";
  }

  override clone(): TabRun {
    return new TabRun(this.toJSON());
  }

  override toJSON(): TabRunProps {
    return { ...super.toJSON(), type: this.type };
  }
}

export type RunProps = TextRunProps | FractionRunProps | LineBreakRunProps | TabRunProps | FieldRunProps;
/**
 * Shares its name with the constant below, so a single import brings both the type and `fromJSON`.
 */
export type Run = TextRun | FractionRun | LineBreakRun | TabRun | FieldRun;

export const Run = {
  /** Throws for a kind that this version doesn't know: left out, the text would say something else. */
  fromJSON(props: RunProps): Run {
    // A new kind of run needs a case here and a place in both unions above.
    switch (props.type) {
      case "text":
        return new TextRun(props);
      case "fraction":
        return new FractionRun(props);
      case "linebreak":
        return new LineBreakRun(props);
      case "tab":
        return new TabRun(props);
      case "field":
        return new FieldRun(props);
      default:
        // The types rule this branch out, but stored JSON can still reach it. The cast is needed
        // because `props` has narrowed to `never` here.
        throw new Error(`Unknown kind of run "${String((props as { type?: unknown }).type)}" in a text`);
    }
  },
} as const;
