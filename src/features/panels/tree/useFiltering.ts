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

/** Keeps what people look for in a tree. */
export function useFiltering(): TreeFiltering {
  const [{ filter, activeMatchIndex }, setState] = useState({ filter: "", activeMatchIndex: 0 });
  const actions = useMemo(
    () => ({
      applyFilter: (text: string) => setState({ filter: text.trim(), activeMatchIndex: 0 }),
      clearFilter: () => setState({ filter: "", activeMatchIndex: 0 }),
      setActiveMatchIndex: (index: number) => setState((last) => ({ ...last, activeMatchIndex: index })),
    }),
    [],
  );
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
