let session: object | undefined;

/** Holds the one IPC session of the process. What a session is, only its starter knows. */
export const IpcSession = {
  get active(): object | undefined {
    return session;
  },

  /** Does nothing while another session is active. */
  start(started: object): void {
    session ??= started;
  },

  stop(): void {
    session = undefined;
  },
};
