import { existsSync } from "node:fs";
import { serveThread } from "#native/threads/serveThread.ts";

/** Waits until `isOver` says so, and blocks the thread meanwhile. */
function block(isOver: () => boolean): void {
  const never = new Int32Array(new SharedArrayBuffer(4));
  while (!isOver()) Atomics.wait(never, 0, 0, 5);
}

// A thread that doesn't start while a file is there. Its tasks end when their cell isn't 0.
const { GATE_FILE: gate = "" } = process.env;
block(() => !existsSync(gate));
serveThread({
  open: (path) => path,
  close: () => undefined,
  run(path, request) {
    block(() => Atomics.load(request as Int32Array, 0) !== 0);
    return { result: path };
  },
});
