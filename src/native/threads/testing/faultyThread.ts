import { serveThread } from "#native/threads/serveThread.ts";

// A thread whose tasks return their request, and do what it says.
serveThread({
  open: (path) => path,
  close: () => undefined,
  run(_path, request) {
    if (request === "end the thread") process.exit();
    // Ends the first thread that gets it.
    if (request instanceof Int32Array && Atomics.add(request, 0, 1) === 0) process.exit();
    const afterwards = () => {
      if (request === "fail after the answer") throw new Error("Nobody waits for this any more");
    };
    return { result: request, afterwards };
  },
});
