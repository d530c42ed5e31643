import type { BatchType } from "#common/render/BatchType.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import type { TileReadStatus } from "#common/tile/TileReadStatus.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createWorkerProxy, type WorkerProxy } from "#frontend/services/createWorkerProxy.ts";
import type { VxtlParseOptions } from "./parseVxtlDocument.ts";
import {
  ParsedVxtl,
  readVxtlContent,
  type VxtlContent,
  type VxtlParseArgs,
  type VxtlReadArgs,
} from "./readVxtlContent.ts";
import type { VxtlDocument } from "./VxtlDocument.ts";
import type { VxtlWorkerOperations } from "./VxtlWorkerOperations.ts";

/** What a tile tree wants its tiles to be read with. */
export interface VxtlDecoderArgs {
  readonly varnix: VarnixConnection;
  /** The model that the tiles show. */
  readonly batchModelId: string;
  readonly type?: BatchType;
  /** Whether edges are left out. */
  readonly omitEdges?: boolean;
  /** Whether to parse on the calling thread, as is done anyway where there are no workers. */
  readonly noWorker?: boolean;
  /** Decoders with the same object share a worker. */
  readonly timeline?: ModelTimeline;
}

export type VxtlDecodeArgs = Omit<VxtlReadArgs, "varnix" | "modelId" | "type">;

/** Reads the content of the tiles of one tree. */
export interface VxtlDecoder {
  /** Call this when a tile is asked for: the worker that will parse it starts meanwhile. */
  expectTile(): void;
  /** Begins to parse the bytes of a tile. */
  parse(args: Omit<VxtlParseArgs, "loadEdges" | "parse">): ParsedVxtl;
  /** Makes the content of a tile. Throws a `TileReadError` if it can't be read. */
  decode(args: VxtlDecodeArgs): Promise<VxtlContent>;
  /** Gives the decoder's worker back. Called once, when nothing is decoded any more. */
  release(): void;
}

interface VxtlParser {
  expectTile(): void;
  parse(options: VxtlParseOptions): Promise<VxtlDocument | TileReadStatus>;
  release(): void;
}

/** After how long without tiles the workers end, in milliseconds: each takes as much memory as some tiles, and starts again fast. */
const idleTime = 2000;
/** The page, the backend and what draws need processors too. */
const maxWorkers = (globalThis.navigator?.hardwareConcurrency ?? 1) >= 4 ? 2 : 1;

interface ParseWorker {
  readonly proxy: WorkerProxy<VxtlWorkerOperations>;
  /** Whether its script has answered. */
  isReady: boolean;
  /** How many tiles it was given and hasn't answered. */
  numRunning: number;
}

/** Parses tiles in workers. Those that have failed or ended are replaced when they are needed. */
class WorkerParser implements VxtlParser {
  /** How many decoders use the workers. */
  refCount = 0;
  private readonly timeline: ModelTimeline | undefined;
  private workers: ParseWorker[] = [];
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(timeline?: ModelTimeline) {
    this.timeline = timeline;
  }

  async parse(options: VxtlParseOptions): Promise<VxtlDocument | TileReadStatus> {
    // Many others follow a first tile that isn't enough.
    const [first, ...others] = this.start(options.isPassing ? maxWorkers : 1);
    // One that is still starting would hold its tiles up.
    const worker = others.reduce((a, b) => (b.isReady && b.numRunning < a.numRunning ? b : a), first);
    worker.numRunning++;
    try {
      return await worker.proxy.parse(options, [options.data.buffer]);
    } finally {
      worker.numRunning--;
      this.endWhenIdle();
    }
  }

  expectTile(): void {
    this.start(1);
  }

  /** Starts workers until there are `count`, so that they are ready when tiles come. Returns all. */
  start(count: number): readonly ParseWorker[] {
    this.workers = this.workers.filter(({ proxy }) => !proxy.isTerminated);
    while (this.workers.length < count) this.workers.push(this.startWorker());
    this.endWhenIdle();
    return this.workers;
  }

  private endWhenIdle(): void {
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => {
      if (this.workers.every(({ numRunning }) => numRunning === 0)) this.endWorkers();
    }, idleTime);
  }

  private endWorkers(): void {
    for (const { proxy } of this.workers) proxy.terminate();
  }

  release(): void {
    // The parser for tiles without a timeline stays. Its workers end when they are idle.
    if (!this.timeline || --this.refCount > 0) return;
    parsersByTimeline.delete(this.timeline);
    clearTimeout(this.idleTimer);
    this.endWorkers();
  }

  private startWorker(): ParseWorker {
    const script = new Worker(new URL("./parseWorker.ts", import.meta.url), {
      type: "module",
      name: "parse-vxtl-worker",
    });
    const proxy = createWorkerProxy<VxtlWorkerOperations>(script);
    const worker: ParseWorker = { proxy, isReady: false, numRunning: 0 };
    const markReady = () => {
      worker.isReady = true;
    };
    // If this fails, so does the first parse, which reports it.
    proxy.prepare(this.timeline?.toJSON()).then(markReady, () => {});
    return worker;
  }
}

let defaultParser: WorkerParser | undefined;
const parsersByTimeline = new Map<ModelTimeline, WorkerParser>();

/**
 * Starts the workers that parse most tiles, as some will come soon.
 * @param count 1 until it is known that there are many
 */
export function startVxtlWorkers(count = maxWorkers): void {
  if (typeof Worker === "undefined") return;
  defaultParser ??= new WorkerParser();
  defaultParser.start(count);
}

/** Returns what parses the tiles of a tree, in a worker unless that isn't wanted. */
export function acquireVxtlParser({ noWorker, timeline }: VxtlDecoderArgs): VxtlParser {
  if (noWorker || typeof Worker === "undefined") {
    const parse = async (options: VxtlParseOptions) => {
      const { parseVxtlDocument } = await import("./parseVxtlDocument.ts");
      return parseVxtlDocument({ ...options, timeline });
    };
    return { expectTile: () => {}, parse, release: () => {} };
  }
  if (!timeline) {
    defaultParser ??= new WorkerParser();
    return defaultParser;
  }
  let parser = parsersByTimeline.get(timeline);
  if (!parser) {
    parser = new WorkerParser(timeline);
    parsersByTimeline.set(timeline, parser);
  }
  parser.refCount++;
  return parser;
}

export function acquireVxtlDecoder(args: VxtlDecoderArgs): VxtlDecoder {
  const parser = acquireVxtlParser(args);
  const { varnix, batchModelId: modelId, type, omitEdges } = args;
  return {
    expectTile: () => parser.expectTile(),
    parse: (parseArgs) =>
      new ParsedVxtl({ ...parseArgs, loadEdges: !omitEdges, parse: (options) => parser.parse(options) }),
    decode: (decodeArgs) => readVxtlContent({ ...decodeArgs, varnix, modelId, type }),
    release: () => parser.release(),
  };
}
