/*
 * Loads the selected keys when mounted and after each change of the selection, and keeps them as
 * React state. Each request goes through one subject, and `switchMap` drops the answer to an older
 * request when a newer one starts.
 */
import { useEffect, useState } from "react";
import { from, Subject, startWith, switchMap } from "rxjs";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";

/**
 * Both members should stay the same between renders: a new one subscribes and loads again, which
 * sets state and so renders again.
 */
export interface UseUnifiedSelectionKeysProps {
  readonly getSelection: (props: { readonly level: number }) => Promise<KeySet>;
  readonly selectionChange: { addListener(listener: () => void): () => void };
}

export interface SelectionKeys {
  readonly isLoading: boolean;
  readonly keys: KeySet;
}

/** Returns what is selected. The keys stay until those of a newer selection are known. */
export function useUnifiedSelectionKeys({
  getSelection,
  selectionChange,
}: UseUnifiedSelectionKeysProps): SelectionKeys {
  const [state, setState] = useState<SelectionKeys>(() => ({ isLoading: false, keys: new KeySet() }));
  useEffect(() => {
    const requests = new Subject<void>();
    const subscription = requests
      .pipe(
        startWith(undefined),
        switchMap(() => {
          setState(({ keys }) => ({ isLoading: true, keys }));
          return from(
            getSelection({ level: 0 }).catch((error: unknown) => {
              // Caught inside the inner stream, as an error in the outer one would end it and
              // later changes would go unnoticed. `undefined` then keeps the keys before.
              UnexpectedErrors.handle(error);
              return undefined;
            }),
          );
        }),
      )
      .subscribe((keys) => setState((before) => ({ isLoading: false, keys: keys ?? before.keys })));
    const removeListener = selectionChange.addListener(() => requests.next());
    return () => {
      removeListener();
      subscription.unsubscribe();
    };
  }, [getSelection, selectionChange]);
  return state;
}
