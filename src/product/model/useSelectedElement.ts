import { useCallback, useEffect, useRef, useState } from "react";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { SelectedIds } from "./ElementSelection.ts";
import type { ElementPlace, ModelContents } from "./ModelContents.ts";

interface Selected {
  /** The element that was selected last, with its place in the lists. */
  readonly place: ElementPlace | undefined;
  /** Where the lists are: at that element, or at one that people have just taken out of the selection. */
  readonly reached: ElementPlace | undefined;
  /** How many elements are selected. */
  readonly count: number;
}

export interface SelectedElement extends Selected {
  /** Selects an element of a list: alone, unless `change` does something else with the selection. */
  readonly select: (place: ElementPlace, change?: (selection: SelectedIds) => void) => void;
}

const nothing: Selected = { place: undefined, reached: undefined, count: 0 };

/** Follows the selection of a model, wherever it is changed. */
export function useSelectedElement(contents: ModelContents | undefined): SelectedElement {
  const [selected, setSelected] = useState(nothing);
  /** Where a list is changing the selection: that place needn't be looked up. */
  const clicked = useRef<ElementPlace>(undefined);

  useEffect(() => {
    const selection = contents?.selection;
    if (!selection) return setSelected(nothing);
    let latest: string | undefined;
    const follow = () => {
      const { size } = selection.elements;
      const reached = clicked.current;
      const isKnown = selection.has(reached?.element.id);
      const id = isKnown ? reached?.element.id : [...selection.elements].at(-1);
      latest = id;
      if (id === undefined || isKnown) {
        setSelected({ place: id === undefined ? undefined : reached, reached, count: size });
        return;
      }
      contents.locate(id).then(
        // An answer that comes late belongs to an earlier selection.
        (found) => latest === id && setSelected({ place: found, reached: reached ?? found, count: size }),
        reportFailure,
      );
    };
    follow();
    const stopFollowing = selection.onChanged.addListener(follow);
    return () => {
      latest = undefined;
      stopFollowing();
    };
  }, [contents]);

  const select = useCallback<SelectedElement["select"]>(
    (place, change = (selection) => selection.replace(place.element.id)) => {
      if (!contents) return;
      clicked.current = place;
      try {
        change(contents.selection);
      } finally {
        clicked.current = undefined;
      }
    },
    [contents],
  );
  return { ...selected, select };
}
