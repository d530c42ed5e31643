import { Paragraph, type ParagraphProps } from "./Paragraph.ts";
import type { Run } from "./Run.ts";
import {
  TextBlockComponent,
  type TextBlockComponentProps,
  type TextBlockStringifyContext,
  type TextBlockStringifyOptions,
} from "./TextBlockComponent.ts";

export interface TextBlockProps extends TextBlockComponentProps {
  /** See `TextBlock.width`. */
  readonly width?: number;
  readonly children?: readonly ParagraphProps[];
}

/** A formatted text: paragraphs of runs, each of which may change the style that it stands in. */
export class TextBlock extends TextBlockComponent {
  readonly type = "block";
  /** Where lines end, in metres. 0 for a text that is as wide as its longest paragraph. */
  width: number;
  override readonly children: Paragraph[];

  constructor(props?: TextBlockProps) {
    super(props);
    this.width = props?.width ?? 0;
    this.children = (props?.children ?? []).map((child) => Paragraph.create(child));
  }

  static create(props?: TextBlockProps): TextBlock {
    return new TextBlock(props);
  }

  override get isEmpty(): boolean {
    return this.children.every((paragraph) => paragraph.isEmpty);
  }

  override stringify(options?: TextBlockStringifyOptions, context?: TextBlockStringifyContext): string {
    return this.children.map((child) => child.stringify(options, context)).join(options?.paragraphBreak ?? " ");
  }

  appendParagraph(props?: ParagraphProps): Paragraph {
    const paragraph = Paragraph.create(props);
    this.children.push(paragraph);
    return paragraph;
  }

  /** Adds a run to the last paragraph, or to a first one. */
  appendRun(run: Run): void {
    const paragraph = this.children.at(-1) ?? this.appendParagraph();
    paragraph.children.push(run);
  }

  override clone(): TextBlock {
    return new TextBlock(this.toJSON());
  }

  override toJSON(): TextBlockProps {
    const { width } = this;
    return {
      ...super.toJSON(),
      ...(width !== 0 && { width }),
      children: this.children.map((child) => child.toJSON()),
    };
  }
}

/** Visits all that a component holds, each before what it holds itself. */
export function* traverseTextBlockComponent(
  parent: TextBlockComponent,
): Generator<{ readonly parent: TextBlockComponent; readonly child: TextBlockComponent }> {
  for (const child of parent.children ?? []) {
    yield { parent, child };
    yield* traverseTextBlockComponent(child);
  }
}
