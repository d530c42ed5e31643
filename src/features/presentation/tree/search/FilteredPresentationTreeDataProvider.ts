/*
 * Turns the paths found by a search into a small, fully known tree and lists each place where the
 * text occurs. The constructor walks the paths once, filling the items by parent and the matches
 * in one go. Afterwards the node requests are answered from the items in memory, and
 * `getActiveMatch` reads the list of matches.
 */
import type { NodePathElementProps } from "#common/presentation/NodeProps.ts";
import { createTreeNodeItem } from "#features/presentation/tree/createTreeNodeItem.ts";
import type { PresentationTreeDataProvider } from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import type { PresentationTreeNodeItem } from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import { findMatches } from "#ui/property/text/findMatches.ts";
import type { HighlightableTreeProps } from "#ui/tree/HighlightingEngine.tsx";
import { SimpleTreeDataProvider } from "#ui/tree/load/SimpleTreeDataProvider.ts";
import type { PageOptions, TreePagedDataProvider } from "#ui/tree/load/TreeDataProvider.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";

export interface FilteredPresentationTreeDataProviderProps {
  readonly parentDataProvider: PresentationTreeDataProvider;
  readonly filter: string;
  readonly paths: readonly NodePathElementProps[];
}

type ActiveMatch = NonNullable<HighlightableTreeProps["activeMatch"]>;

/** Gives a tree only the nodes whose labels contain a text, and those that lead to them. */
export class FilteredPresentationTreeDataProvider implements TreePagedDataProvider {
  readonly parentDataProvider: PresentationTreeDataProvider;
  readonly filter: string;
  private readonly items: SimpleTreeDataProvider;
  /** From top to bottom. */
  private readonly matches: ActiveMatch[] = [];

  /**
   * Walks depth first: a node's own matches are added before those of its children, which gives
   * the order in which the rows stand in the opened tree.
   */
  constructor({ parentDataProvider, filter, paths }: FilteredPresentationTreeDataProviderProps) {
    this.parentDataProvider = parentDataProvider;
    this.filter = filter;
    // Keyed by the parent's id; the top level stands under `undefined`.
    const hierarchy = new Map<string | undefined, PresentationTreeNodeItem[]>();
    const add = (elements: readonly NodePathElementProps[], parentId?: string) => {
      const items: PresentationTreeNodeItem[] = [];
      hierarchy.set(parentId, items);
      for (const { node, children } of elements) {
        const isOpen = children.length > 0;
        // A copy with both flags set anew: a found node whose children are not on a path appears
        // as a leaf, even if it has children in the full tree.
        const shown = { ...node, hasChildren: isOpen, isExpanded: isOpen };
        const item = createTreeNodeItem(shown, parentId, parentDataProvider.props);
        items.push(item);
        // One entry for each occurrence: a label with two gives the same `nodeId` with
        // `matchIndex` 0 and 1.
        for (const matchIndex of findMatches(node.label.displayValue, filter).keys())
          this.matches.push({ nodeId: item.id, matchIndex });
        if (isOpen) add(children, item.id);
      }
    };
    add(paths);
    this.items = new SimpleTreeDataProvider(hierarchy);
  }

  getNodes(parent?: TreeNodeItem, page?: PageOptions): Promise<TreeNodeItem[]> {
    return this.items.getNodes(parent, page);
  }

  getNodesCount(parent?: TreeNodeItem): Promise<number> {
    return this.items.getNodesCount(parent);
  }

  /** How often the text occurs in the labels. */
  countFilteringResults(paths: readonly NodePathElementProps[]): number {
    // A node with one occurrence and two children with two and none gives 1 + 2 + 0 = 3. For the
    // paths given to the constructor this equals the number of matches, so valid indexes run from
    // 0 to 2.
    return paths.reduce(
      (sum, { node, children }) =>
        sum + findMatches(node.label.displayValue, this.filter).length + this.countFilteringResults(children),
      0,
    );
  }

  /** Returns the match with that index, counted from 0. */
  getActiveMatch(index: number): ActiveMatch | undefined {
    // An index past the last match gives `undefined`, and then no match is marked as active.
    return this.matches[index];
  }
}
