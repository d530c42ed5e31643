import { useCallback, useEffect, useState } from "react";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { ModelContents } from "./ModelContents.ts";
import { openModel } from "./openModel.ts";

/** The model of the page: neither contents nor failure while it is being opened. */
export interface ModelView {
  readonly contents?: ModelContents;
  readonly failure?: string;
  readonly onRetry: () => void;
}

/** Opens the model that comes with the host. */
export function useModel(): ModelView {
  const [view, setView] = useState<Omit<ModelView, "onRetry">>({});
  const open = useCallback(() => {
    setView({});
    openModel(sampleModelName).then(
      (contents) => setView({ contents }),
      (error: unknown) => setView({ failure: CorvaneError.getErrorMessage(error) }),
    );
  }, []);
  useEffect(open, [open]);
  return { ...view, onRetry: open };
}
