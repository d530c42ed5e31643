/** The index of a content in its group, or a split with a part on each side. */
export type ContentPart = number | ContentSplit;

/** "vertical": the parts stand side by side. "horizontal": one above the other. */
export interface ContentSplit {
  readonly split: "vertical" | "horizontal";
  /** What the first part gets of the length. */
  readonly percentage: number;
  readonly first: ContentPart;
  readonly second: ContentPart;
  /** How small people can make a part, in pixels. */
  readonly minSize?: number;
  /** Whether people can't move the border. */
  readonly isLocked?: boolean;
}

/** Divides the middle of a screen among its contents. */
export interface ContentLayoutProps {
  readonly id: string;
  readonly description?: string;
  readonly root: ContentPart;
}

/** The layout of a group's contents, ready to be drawn. */
export class ContentLayoutDef implements ContentLayoutProps {
  readonly id: string;
  readonly description: string;
  readonly root: ContentPart;

  constructor({ id, description = "", root }: ContentLayoutProps) {
    this.id = id;
    this.description = description;
    this.root = root;
  }

  /** Returns the indexes of the contents that it shows, in the order in which they are drawn. */
  getUsedContentIndexes(): number[] {
    return listIndexes(this.root);
  }
}

function listIndexes(part: ContentPart): number[] {
  return typeof part === "number" ? [part] : [...listIndexes(part.first), ...listIndexes(part.second)];
}

/** Layouts for one to four contents. */
export const StandardContentLayouts = {
  singleView: { id: "uif:singleView", root: 0 },
  twoVerticalSplit: {
    id: "uif:twoVerticalSplit",
    root: { split: "vertical", percentage: 50, first: 0, second: 1 },
  },
  twoHorizontalSplit: {
    id: "uif:twoHorizontalSplit",
    root: { split: "horizontal", percentage: 50, first: 0, second: 1 },
  },
  fourQuadrants: {
    id: "uif:fourQuadrants",
    root: {
      split: "horizontal",
      percentage: 50,
      first: { split: "vertical", percentage: 50, first: 0, second: 1 },
      second: { split: "vertical", percentage: 50, first: 2, second: 3 },
    },
  },
} as const satisfies Record<string, ContentLayoutProps>;
