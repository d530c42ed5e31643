import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { serveThread } from "#native/threads/serveThread.ts";
import { readTileModel, readTileModelState } from "./readTileModel.ts";
import { TileReader } from "./TileReader.ts";
import type { TileTaskRequest, TileTaskResults } from "./tileTasks.ts";

/** How much of a file each connection keeps in memory, in KB. */
const pageCacheSize = 64 * 1024;

// The script of a thread that makes tiles. It reads what is saved, through a connection of its own.
serveThread({
  open(path) {
    const connection = new SqliteConnection(path, { readonly: true });
    connection.execute(`PRAGMA cache_size=-${pageCacheSize}`);
    return { connection, reader: new TileReader(connection) };
  },

  close({ connection }) {
    connection.close();
  },

  run({ connection, reader }, request, token) {
    const task = request as TileTaskRequest;
    // Nothing that is saved meanwhile gets into half of a tile.
    connection.execute("BEGIN");
    try {
      if (task.kind === "model") return { result: readTileModel(connection, task.modelId) };
      if (task.kind === "graphics") {
        const graphics = reader.makeElementGraphics(task.source, task.request);
        return { result: graphics, transfer: graphics ? [graphics.buffer] : [] };
      }
      const { model, treeId, contentId } = task;
      const state = readTileModelState(connection, model.modelId);
      if (state.geometryGuid !== model.state.geometryGuid || state.qualifier !== model.state.qualifier)
        return { result: "stale" satisfies TileTaskResults["content"] };
      const start = performance.now();
      const content = reader.makeContent(model, treeId, contentId, () => token.isCanceled);
      const elapsedSeconds = (performance.now() - start) / 1000;
      const result: TileTaskResults["content"] = content && { content, elapsedSeconds };
      return { result, transfer: content ? [content.buffer] : [] };
    } finally {
      connection.execute("COMMIT");
    }
  },
});
