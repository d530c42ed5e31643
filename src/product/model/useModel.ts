import { useCallback, useEffect, useState } from "react";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { useOpening } from "#product/models/useOpening.ts";
import { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
import type { ModelContents } from "./ModelContents.ts";
import { readModelContents } from "./readModelContents.ts";

/** The model of the page, if one is open or about to be. */
export interface ModelView {
  /** As people know it. */
  readonly name: string;
  readonly isOpening: boolean;
  readonly contents?: ModelContents;
  /** Why it can't be opened. */
  readonly failure?: string;
  readonly onRetry: () => void;
}

interface Reading {
  readonly connection: BriefcaseConnection;
  readonly contents?: ModelContents;
  readonly failure?: string;
}

/** Follows the model that the page works on. */
export function useModel(): ModelView {
  const { opening } = useOpening();
  const active = useActiveVarnixConnection();
  const connection = active instanceof BriefcaseConnection ? active : undefined;
  const [last, setLast] = useState<Reading>();
  const read = useCallback(() => {
    if (!connection) return;
    setLast({ connection });
    readModelContents(connection).then(
      // A model that was closed meanwhile is no failure.
      (contents) => connection.isOpen && setLast({ connection, contents }),
      (error: unknown) => connection.isOpen && setLast({ connection, failure: reportFailure(error) }),
    );
  }, [connection]);
  useEffect(read, [read]);
  const reading = last?.connection === connection ? last : undefined;
  const { contents } = reading ?? {};
  const failure = opening?.failure ?? reading?.failure;
  return {
    name: opening?.name ?? connection?.name ?? "",
    isOpening: failure === undefined && (opening !== undefined || (connection !== undefined && !contents)),
    contents,
    failure,
    onRetry: opening?.onRetry ?? read,
  };
}
