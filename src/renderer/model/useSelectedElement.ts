import { useCallback, useEffect, useRef, useState } from "react";
import { reportFailure } from "#renderer/logging/reportFailure.ts";
import type { ElementPlace, ModelContents } from "./ModelContents.ts";

export interface SelectedElement {
  /** The element that was selected last, with its place in the lists. */
  readonly place: ElementPlace | undefined;
  /** How many elements are selected. */
  readonly count: number;
  /** Selects an element of a list alone. */
  readonly select: (place: ElementPlace) => void;
}

/** Follows the selection of a model, wherever it is changed. */
export function useSelectedElement(contents: ModelContents | undefined): SelectedElement {
  const [{ place, count }, setSelected] = useState<Omit<SelectedElement, "select">>({ place: undefined, count: 0 });
  /** What a list has just selected: it needn't be looked up. */
  const known = useRef<ElementPlace>(undefined);

  useEffect(() => {
    const selection = contents?.selection;
    if (!selection) return setSelected({ place: undefined, count: 0 });
    let latest: string | undefined;
    const follow = () => {
      const { size } = selection.elements;
      const id = [...selection.elements].at(-1);
      latest = id;
      if (id === undefined || known.current?.element.id === id) {
        setSelected({ place: id === undefined ? undefined : known.current, count: size });
        return;
      }
      contents.locate(id).then(
        // An answer that comes late belongs to an earlier selection.
        (found) => latest === id && setSelected({ place: found, count: size }),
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

  const select = useCallback(
    (selected: ElementPlace) => {
      known.current = selected;
      contents?.selection.replace(selected.element.id);
    },
    [contents],
  );
  return { place, count, select };
}
