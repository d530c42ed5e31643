import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";

/** A connection of this page to a model that the backend has open. */
interface ModelUser {
  /** What the backend knows the model by. */
  readonly key: string;
  close(): Promise<void>;
}

const usersByKey = new Map<string, Set<ModelUser>>();

// When the backend ends, its open models are gone and must not be shown any more.
IpcApp.onDisconnected.addListener(() => {
  const users = [...usersByKey.values()].flatMap((connections) => [...connections]);
  usersByKey.clear();
  for (const user of users) user.close().catch(UnexpectedErrors.handle);
});

/** Notes that a connection uses a model. */
export function retainOpenModel(user: ModelUser): void {
  const users = usersByKey.get(user.key);
  if (users) users.add(user);
  else usersByKey.set(user.key, new Set([user]));
}

/** Removes a use. The backend closes a model without uses. */
export async function releaseOpenModel(user: ModelUser): Promise<void> {
  const users = usersByKey.get(user.key);
  if (!users?.delete(user) || users.size > 0) return;
  usersByKey.delete(user.key);
  await IpcApp.appFunctionIpc.closeVarnix(user.key);
}
