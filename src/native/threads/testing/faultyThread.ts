import { serveThread } from "#native/threads/serveThread.ts";

// A thread whose tasks return their request, and do what it says.
serveThread({
  open: (path) => path,
  close: () => undefined,
  run(_path, request) {
    if (request === "end the thread") process.exit();
    const afterwards = () => {
      if (request === "fail after the answer") throw new Error("Nobody waits for this any more");
    };
    return { result: request, afterwards };
  },
});
