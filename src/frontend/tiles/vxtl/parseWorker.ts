import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { registerWorker } from "#frontend/services/registerWorker.ts";
import { MeshoptDecompressor } from "./MeshoptDecompressor.ts";
import { parseVxtlDocument } from "./parseVxtlDocument.ts";
import type { VxtlWorkerOperations } from "./VxtlWorkerOperations.ts";

// The script of the worker "parse-vxtl-worker": it parses the content of tiles outside the page's thread.

/** Few models are animated: what that takes isn't loaded for others. */
let timeline: Promise<ModelTimeline> | undefined;

const operations: VxtlWorkerOperations = {
  async parse(options) {
    const result = await parseVxtlDocument({ ...options, timeline: await timeline });
    return { result, transfer: typeof result === "object" ? findBuffers(result) : [] };
  },
  async prepare(props) {
    if (!props) return;
    timeline = import("#common/schedule/timelines.ts").then(({ ModelTimeline }) => ModelTimeline.fromJSON(props));
    await timeline;
  },
};

registerWorker(operations);
// The first large tile needs it.
void MeshoptDecompressor.load();

/** Collects the buffers of all typed arrays within a value, each once. */
function findBuffers(value: unknown, buffers = new Set<ArrayBuffer>()): ArrayBuffer[] {
  if (ArrayBuffer.isView(value)) {
    // A view of nothing may share its buffer with all others of its kind.
    if (value.buffer instanceof ArrayBuffer && value.buffer.byteLength > 0) buffers.add(value.buffer);
  } else if (value instanceof Map) {
    for (const member of value.values()) findBuffers(member, buffers);
  } else if (typeof value === "object" && value !== null) {
    for (const member of Object.values(value)) findBuffers(member, buffers);
  }
  return [...buffers];
}
