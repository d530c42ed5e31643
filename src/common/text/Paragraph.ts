/*
 * Builds the nested part of a text: a paragraph holds runs and lists, and a list holds paragraphs,
 * so lists can nest to any depth. Both classes create their children from props in the
 * constructor, and `stringify` and `toJSON` walk down the same tree. The caller's options and
 * context are handed on unchanged at each level.
 */
import { getMarkerText } from "./ListMarker.ts";
import { Run, type RunProps } from "./Run.ts";
import {
  TextBlockComponent,
  type TextBlockComponentProps,
  type TextBlockStringifyContext,
  type TextBlockStringifyOptions,
} from "./TextBlockComponent.ts";
import { TextStyleSettings } from "./TextStyleSettings.ts";

export interface ParagraphProps extends TextBlockComponentProps {
  readonly children?: readonly (RunProps | ListProps)[];
}

/** Runs that stand behind each other, and lists in between. */
export class Paragraph extends TextBlockComponent {
  readonly type = "paragraph";
  override readonly children: (Run | List)[];

  constructor(props?: ParagraphProps) {
    super(props);
    // Lists have to be picked out first, because `Run.fromJSON` throws for the type "list".
    this.children = (props?.children ?? []).map((child) =>
      child.type === "list" ? List.create(child) : Run.fromJSON(child),
    );
  }

  static create(props?: ParagraphProps): Paragraph {
    return new Paragraph(props);
  }

  override get isEmpty(): boolean {
    // Counts children, not characters: a paragraph whose one run has no text isn't empty.
    return this.children.length === 0;
  }

  override stringify(options?: TextBlockStringifyOptions, context?: TextBlockStringifyContext): string {
    const texts = this.children.map((child, i) => {
      // Runs join without a gap, but a list starts after a paragraph break unless it comes first.
      const gap = i > 0 && child.type === "list" ? (options?.paragraphBreak ?? " ") : "";
      return gap + child.stringify(options, context);
    });
    return texts.join("");
  }

  override clone(): Paragraph {
    // Goes through JSON so that the copy gets children of its own, which can be changed apart from
    // these.
    return new Paragraph(this.toJSON());
  }

  override toJSON(): ParagraphProps {
    return { ...super.toJSON(), children: this.children.map((child) => child.toJSON()) };
  }
}

export interface ListProps extends TextBlockComponentProps {
  readonly type: "list";
  /** One paragraph an item. */
  readonly children?: readonly ParagraphProps[];
}

/** Items below each other, each behind the marker that the style in force has for its number. */
export class List extends TextBlockComponent {
  readonly type = "list";
  override readonly children: Paragraph[];

  constructor(props?: Omit<ListProps, "type">) {
    super(props);
    this.children = (props?.children ?? []).map((child) => Paragraph.create(child));
  }

  static create(props?: Omit<ListProps, "type">): List {
    return new List(props);
  }

  override get isEmpty(): boolean {
    return this.children.length === 0;
  }

  override stringify(options?: TextBlockStringifyOptions, context?: TextBlockStringifyContext): string {
    // The list's own marker wins over the one from the context, and the defaults come last.
    const marker = this.styleOverrides.listMarker ?? context?.listMarker ?? TextStyleSettings.defaults.listMarker;
    // Markers count from 1, the index from 0: with enumerator "A" and a period, items "x" and "y"
    // give "A. x B. y".
    const items = this.children.map(
      (child, i) => `${getMarkerText(marker, i + 1)} ${child.stringify(options, context)}`,
    );
    return items.join(options?.paragraphBreak ?? " ");
  }

  override clone(): List {
    return new List(this.toJSON());
  }

  override toJSON(): ListProps {
    return { ...super.toJSON(), type: this.type, children: this.children.map((child) => child.toJSON()) };
  }
}
