import { create } from "zustand";
import { createVarnixStore } from "#product/models/create/createVarnixStore.ts";

interface Draft {
  /** Names the person and the project. */
  readonly owner: string;
  readonly store: ReturnType<typeof createVarnixStore>;
}

export interface DraftState {
  /** The new model that somebody has begun to describe. It stays while they look around on other screens. */
  readonly draft?: Draft;
  /** Drops it. Call this when a project is chosen or a model is opened: people have gone on to something else. */
  readonly resetDraft: () => void;
}

export const useDraftState = create<DraftState>((set) => ({ resetDraft: () => set({ draft: undefined }) }));

/** Returns the draft of this owner, an empty one unless there is one. */
export function findDraft(owner: string): Draft["store"] {
  const { draft } = useDraftState.getState();
  if (draft?.owner === owner) return draft.store;
  const store = createVarnixStore();
  useDraftState.setState({ draft: { owner, store } });
  return store;
}
