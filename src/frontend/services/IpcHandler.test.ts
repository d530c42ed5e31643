/*
 * Checks the round trip of a backend call into the page: a fake socket collects the listeners that
 * handlers register, a helper plays the backend by calling them, and the answers are read from the
 * mocked `send`. Results, thrown errors and refused method names all come back as answers on the
 * same channel.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { IpcListener, IpcSocketFrontend } from "#common/ipc/IpcSocket.ts";
import { ipcAnswerChannel } from "#common/ipc/ipcChannels.ts";
import type { IpcAnswer } from "#common/ipc/ipcErrors.ts";
import { IpcApp } from "./IpcApp.ts";
import { IpcHandler } from "./IpcHandler.ts";

class Doors extends IpcHandler {
  readonly channelName = "doors";

  async open(name: string): Promise<string> {
    if (name === "vault") throw new Error("It is locked");
    return `${name} is open`;
  }
}

const listeners = new Set<IpcListener>();
const send = vi.fn<(channel: string, request: number, answer: IpcAnswer) => void>();
const removals: (() => void)[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing over its functions, so no handler is removed twice
  // or stays for the next case.
  for (const remove of removals.splice(0)) remove();
  send.mockReset();
});

/** Calls the page as the backend does, and returns the results. */
async function invoke(...message: unknown[]): Promise<IpcAnswer[]> {
  for (const listener of listeners) listener({}, 7, ...message);
  // Handlers answer asynchronously, one message per listener, so the number of calls shows when
  // all are in. It has to start at zero, hence the reset after each case.
  await vi.waitUntil(() => send.mock.calls.length === listeners.size);
  return send.mock.calls.map(([channel, request, answer]) => {
    expect([channel, request]).toEqual([ipcAnswerChannel, 7]);
    return answer;
  });
}

test.each([
  ["open", "hall", { result: "hall is open" }],
  ["open", "vault", { error: { message: "It is locked", stack: expect.stringContaining("IpcHandler.test") } }],
  ["paint", "hall", { error: { message: expect.stringContaining('"Doors.paint" not found') } }],
  ["toString", "", { error: { message: 'Method "toString" not available for channel: doors' } }],
])("the backend calls %s(%s) of the page, and is answered by every handler", async (method, name, answer) => {
  IpcApp.startup({
    send,
    addListener: (_channel: string, listener: IpcListener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  } as unknown as IpcSocketFrontend);
  removals.push(Doors.register(), Doors.register());
  expect(await invoke(method, name)).toMatchObject([answer, answer]);
});
