/*
 * Loads the view list of a model into React state, and loads it anew whenever the model's views
 * change. Each list is stored with its model, and results that arrive after the effect has ended
 * are dropped.
 */
import { useEffect, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { ViewSpec } from "#frontend/connection/ConnectionViews.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Returns the saved views of a model, and follows their changes; `undefined` until they are known. */
export function useViewList(varnix: VarnixConnection | undefined): readonly ViewSpec[] | undefined {
  const [list, setList] = useState<{ readonly varnix: VarnixConnection; readonly views: readonly ViewSpec[] }>();
  useEffect(() => {
    if (!varnix) return;
    let isWanted = true;
    const load = () => {
      varnix.views.getViewList().then(
        (views) => isWanted && setList({ varnix, views }),
        (error: unknown) => {
          if (!isWanted) return;
          UnexpectedErrors.handle(error);
          // A failed reload keeps the list already known for this model; a failed first load gives
          // an empty one, which ends the waiting.
          setList((known) => (known?.varnix === varnix ? known : { varnix, views: [] }));
        },
      );
    };
    const stopFollowing = varnix.views.onChanged.addListener(load);
    load();
    return () => {
      isWanted = false;
      stopFollowing();
    };
  }, [varnix]);
  // Right after a switch the state still holds the former model's list, which must not show.
  return list?.varnix === varnix ? list?.views : undefined;
}
