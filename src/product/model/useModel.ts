import { useCallback, useEffect, useState } from "react";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { ModelContents } from "./ModelContents.ts";
import { openModel } from "./openModel.ts";

/** The model of the page: neither contents nor failure while it is being opened. */
export interface ModelView {
  readonly fileName: string;
  readonly contents?: ModelContents;
  readonly failure?: string;
  readonly onRetry: () => void;
}

/** Opens the model that comes with the host. */
export function useModel(): ModelView {
  const [view, setView] = useState<Pick<ModelView, "contents" | "failure">>({});
  const open = useCallback(() => {
    setView({});
    openModel(sampleModelName).then(
      (contents) => setView({ contents }),
      (error: unknown) => setView({ failure: reportFailure(error) }),
    );
  }, []);
  useEffect(open, [open]);
  return { ...view, fileName: sampleModelName, onRetry: open };
}
