import type { ListMarker } from "./ListMarker.ts";
import type { TextStyleSettingsProps } from "./TextStyleSettings.ts";

export interface TextBlockComponentProps {
  /** What the component changes about the style around it. */
  readonly styleOverrides?: TextStyleSettingsProps | undefined;
}

/** How a text is turned into a plain one. */
export interface TextBlockStringifyOptions {
  /** What replaces the end of a line. A space unless given. */
  readonly lineBreak?: string;
  /** How many spaces replace a tab. A tab character unless given. */
  readonly tabsAsSpaces?: number;
  /** "/" unless given. */
  readonly fractionSeparator?: string;
  /** What stands between two paragraphs, and before a list. A space unless given. */
  readonly paragraphBreak?: string;
}

/** What holds for a component because of those around it. */
export interface TextBlockStringifyContext {
  /** The marker of lists that have none of their own. */
  readonly listMarker?: ListMarker;
}

export interface ClearTextStyleOptions {
  /** Leaves what the component holds as it is. */
  readonly preserveChildrenOverrides?: boolean;
}

/** A piece of a formatted text: the whole block, a paragraph, a list or a run. */
export abstract class TextBlockComponent {
  abstract readonly type: string;
  styleOverrides: TextStyleSettingsProps;

  constructor(props?: TextBlockComponentProps) {
    this.styleOverrides = { ...props?.styleOverrides };
  }

  /** Whether it shows nothing. */
  abstract get isEmpty(): boolean;

  abstract stringify(options?: TextBlockStringifyOptions, context?: TextBlockStringifyContext): string;

  abstract clone(): TextBlockComponent;

  /** Clears the overrides of all that it holds, too, by default. */
  clearStyleOverrides(options?: ClearTextStyleOptions): void {
    this.styleOverrides = {};
    if (options?.preserveChildrenOverrides) return;
    for (const child of this.children ?? []) child.clearStyleOverrides();
  }

  /** What it is made of, in order; absent for runs. */
  readonly children?: readonly TextBlockComponent[];

  /** Whether both show the same text in the same look. */
  equals(other: TextBlockComponent): boolean {
    return this === other || (this.type === other.type && JSON.stringify(this) === JSON.stringify(other));
  }

  toJSON(): TextBlockComponentProps {
    return Object.keys(this.styleOverrides).length > 0 ? { styleOverrides: this.styleOverrides } : {};
  }
}
