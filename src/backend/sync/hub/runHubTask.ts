import { type HubTask, runHubTask as runHere, runHubTaskInThread, type TouchedElements } from "#native/VarnixNative.ts";

/** From this many bytes on, a task would keep everybody else waiting. For less, starting a thread takes longer. */
const worthThread = 2 ** 23;

/** Does something with a model file; in a thread when it has to go through `bytes` that are many. */
export async function runHubTask(path: string, task: HubTask, bytes: number): Promise<TouchedElements | undefined> {
  return bytes >= worthThread ? runHubTaskInThread(path, task) : runHere(path, task);
}
