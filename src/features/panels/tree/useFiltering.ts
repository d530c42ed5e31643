import { useMemo, useState } from "react";
import { findMatches } from "#ui/property/text/findMatches.ts";
import type { TreeRow } from "./state/listTreeRows.ts";

export interface TreeFiltering {
  /** What people look for; empty for nothing. */
  readonly filter: string;
  /** Which of the matches people have reached, counted from 0. */
  readonly activeMatchIndex: number;
  readonly applyFilter: (text: string) => void;
  readonly clearFilter: () => void;
  readonly setActiveMatchIndex: (index: number) => void;
}

/** What people look for in trees, by their names. */
const keptFilters = new WeakMap<object, Map<string, string>>();

/**
 * Holds what people look for in a tree.
 * @param owner what the tree is about. Another tree of the same name that comes later, such as that of another screen, begins
 * with what was looked for in this one
 */
export function useFiltering(owner: object, name: string): TreeFiltering {
  const [{ filter, activeMatchIndex }, setState] = useState(() => ({
    filter: keptFilters.get(owner)?.get(name) ?? "",
    activeMatchIndex: 0,
  }));
  const actions = useMemo(() => {
    const apply = (text: string) => {
      const filters = keptFilters.get(owner) ?? new Map<string, string>();
      keptFilters.set(owner, filters.set(name, text));
      setState({ filter: text, activeMatchIndex: 0 });
    };
    return {
      applyFilter: (text: string) => apply(text.trim()),
      clearFilter: () => apply(""),
      setActiveMatchIndex: (index: number) => setState((last) => ({ ...last, activeMatchIndex: index })),
    };
  }, [owner, name]);
  return { filter, activeMatchIndex, ...actions };
}

/** A place in a label where the text was found. */
export interface LabelMatch {
  readonly nodeId: string;
  readonly rowIndex: number;
  /** Which of the places in that label it is. */
  readonly index: number;
}

/** Lists the places where a text is found in the labels of a tree, from top to bottom. */
export function findLabelMatches(rows: readonly TreeRow[], text: string): LabelMatch[] {
  if (text === "") return [];
  return rows.flatMap(({ node }, rowIndex) =>
    "label" in node ? findMatches(node.label, text).map((_, index) => ({ nodeId: node.id, rowIndex, index })) : [],
  );
}
