import { create } from "zustand";
import { reportFailure } from "#product/logging/reportFailure.ts";

/** The model that is being opened, or couldn't be. */
export interface Opening {
  readonly name: string;
  /** Why it can't be opened. */
  readonly failure?: string;
  readonly onRetry: () => void;
}

export const useOpening = create<{ readonly opening?: Opening }>(() => ({}));

/** Whether a model is being opened, which can take seconds. */
export const useIsOpening = () => useOpening(({ opening }) => opening !== undefined && opening.failure === undefined);

/** Opens a model as people see it: what fails is shown, and can be tried again. */
export async function runOpening(name: string, open: () => Promise<unknown>): Promise<void> {
  const opening: Opening = { name, onRetry: () => void runOpening(name, open) };
  useOpening.setState({ opening });
  const isLatest = () => useOpening.getState().opening === opening;
  try {
    await open();
    if (isLatest()) useOpening.setState({ opening: undefined });
  } catch (error) {
    const failure = reportFailure(error);
    if (isLatest()) useOpening.setState({ opening: { ...opening, failure } });
  }
}
