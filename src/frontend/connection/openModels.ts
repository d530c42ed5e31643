import { IpcApp } from "#frontend/services/IpcApp.ts";

/** How many connections of this page use each model that the backend has open, by its key. */
const usersByKey = new Map<string, number>();

/** Notes another user of an open model. */
export function retainOpenModel(key: string): void {
  usersByKey.set(key, (usersByKey.get(key) ?? 0) + 1);
}

/** Notes one user less. The backend closes a model that nobody uses. */
export async function releaseOpenModel(key: string): Promise<void> {
  const otherUsers = (usersByKey.get(key) ?? 1) - 1;
  if (otherUsers > 0) {
    usersByKey.set(key, otherUsers);
    return;
  }
  usersByKey.delete(key);
  await IpcApp.appFunctionIpc.closeVarnix(key);
}
