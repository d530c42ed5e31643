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
  /** Begins to parse the bytes of a tile. */
  parse(args: Omit<VxtlParseArgs, "loadEdges" | "parse">): ParsedVxtl;
  /** Makes the content of a tile. Throws a `TileReadError` if it can't be read. */
  decode(args: VxtlDecodeArgs): Promise<VxtlContent>;
  /** Gives the decoder's worker back. Called once, when nothing is decoded any more. */
  release(): void;
}

interface VxtlParser {
  parse(options: VxtlParseOptions): Promise<VxtlDocument | TileReadStatus>;
  release(): void;
}

/** After how long without tiles a worker ends, in milliseconds: it takes as much memory as some tiles. */
const idleTime = 5000;

/** A worker that parses tiles. One that has failed or ended is replaced when the next tile comes. */
class WorkerParser implements VxtlParser {
  /** How many decoders use the worker. */
  refCount = 0;
  private readonly timeline: ModelTimeline | undefined;
  private worker: WorkerProxy<VxtlWorkerOperations> | undefined;
  private numRunning = 0;
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(timeline?: ModelTimeline) {
    this.timeline = timeline;
  }

  async parse(options: VxtlParseOptions): Promise<VxtlDocument | TileReadStatus> {
    this.numRunning++;
    try {
      return await this.start().parse(options, [options.data.buffer]);
    } finally {
      this.numRunning--;
      this.endWhenIdle();
    }
  }

  /** Starts the worker, so that it is there when the first tile comes. */
  start(): WorkerProxy<VxtlWorkerOperations> {
    if (!this.worker || this.worker.isTerminated) this.worker = this.startWorker();
    this.endWhenIdle();
    return this.worker;
  }

  private endWhenIdle(): void {
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => {
      if (this.numRunning === 0) this.worker?.terminate();
    }, idleTime);
  }

  release(): void {
    // The parser for tiles without a timeline stays. Its worker ends when it is idle.
    if (!this.timeline || --this.refCount > 0) return;
    parsersByTimeline.delete(this.timeline);
    clearTimeout(this.idleTimer);
    this.worker?.terminate();
  }

  private startWorker(): WorkerProxy<VxtlWorkerOperations> {
    const script = new Worker(new URL("./parseWorker.ts", import.meta.url), {
      type: "module",
      name: "parse-vxtl-worker",
    });
    const worker = createWorkerProxy<VxtlWorkerOperations>(script);
    // If this fails, so does the first parse, which reports it.
    if (this.timeline) worker.setTimeline(this.timeline.toJSON()).catch(() => {});
    return worker;
  }
}

let defaultParser: WorkerParser | undefined;
const parsersByTimeline = new Map<ModelTimeline, WorkerParser>();

/** Starts the worker that parses most tiles, as some will come soon. */
export function startVxtlWorker(): void {
  if (typeof Worker === "undefined") return;
  defaultParser ??= new WorkerParser();
  defaultParser.start();
}

/** Returns what parses the tiles of a tree, in a worker unless that isn't wanted. */
export function acquireVxtlParser({ noWorker, timeline }: VxtlDecoderArgs): VxtlParser {
  if (noWorker || typeof Worker === "undefined") {
    const parse = async (options: VxtlParseOptions) => {
      const { parseVxtlDocument } = await import("./parseVxtlDocument.ts");
      return parseVxtlDocument({ ...options, timeline });
    };
    return { parse, release: () => {} };
  }
  if (!timeline) {
    defaultParser ??= new WorkerParser();
    defaultParser.start();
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
    parse: (parseArgs) =>
      new ParsedVxtl({ ...parseArgs, loadEdges: !omitEdges, parse: (options) => parser.parse(options) }),
    decode: (decodeArgs) => readVxtlContent({ ...decodeArgs, varnix, modelId, type }),
    release: () => parser.release(),
  };
}
