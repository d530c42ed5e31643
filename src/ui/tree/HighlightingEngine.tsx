import type { ReactNode } from "react";
import { HIGHLIGHT_ACTIVE_CLASS_NAME, HighlightedText } from "#ui/property/text/HighlightedText.tsx";
import type { TreeModelNode } from "./model/TreeModel.ts";

/** What people search for in the labels of a tree, and the match that they have reached. */
export interface HighlightableTreeProps {
  readonly searchText: string;
  readonly activeMatch?: {
    readonly nodeId: string;
    /** Which of the matches in that node's label it is. */
    readonly matchIndex: number;
  };
}

export interface HighlightableTreeNodeProps {
  readonly searchText: string;
  readonly activeMatchIndex?: number;
}

/** Marks in labels what people search for. */
export class HighlightingEngine {
  static readonly ACTIVE_CLASS_NAME = HIGHLIGHT_ACTIVE_CLASS_NAME;
  private readonly props: HighlightableTreeProps;

  constructor(props: HighlightableTreeProps) {
    this.props = props;
  }

  static renderNodeLabel(text: string, { searchText, activeMatchIndex }: HighlightableTreeNodeProps): ReactNode {
    if (searchText === "") return text;
    return <HighlightedText text={text} searchText={searchText} activeMatchIndex={activeMatchIndex} />;
  }

  createRenderProps({ id }: TreeModelNode): HighlightableTreeNodeProps {
    const { searchText, activeMatch } = this.props;
    return { searchText, activeMatchIndex: activeMatch?.nodeId === id ? activeMatch.matchIndex : undefined };
  }
}
