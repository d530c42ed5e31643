/** Where the code of a kind of thread is. It calls `serveThread`, and is an entry of its own in `rolldown.config.ts`. */
export interface ThreadScript {
  /** From `src`, such as "native/tiles/serve/tileThread.ts". */
  readonly source: string;
  /** From the folder of the built host, such as "threads/tiles.js". */
  readonly bundle: string;
}

export const ThreadOrder = { Run: 0, Close: 1 } as const;

export type ThreadMessage =
  | {
      readonly order: typeof ThreadOrder.Run;
      readonly path: string;
      readonly request: unknown;
      readonly cancelCell: Int32Array;
    }
  | { readonly order: typeof ThreadOrder.Close; readonly path: string; readonly closedCell: Int32Array };

/** A record for the log of the process. */
export interface ThreadLogRecord {
  readonly isError: boolean;
  readonly category: string;
  readonly message: string;
  readonly metaData: unknown;
}

/** The end of a task, or a log record on the way. */
export interface ThreadAnswer {
  /** Sent once, before all else: the thread takes tasks from now on. */
  readonly isReady?: true;
  readonly log?: ThreadLogRecord;
  readonly result?: unknown;
  readonly error?: { readonly message: string; readonly stack?: string; readonly errorNumber?: number };
}
