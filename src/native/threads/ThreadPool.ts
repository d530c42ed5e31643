import { totalmem } from "node:os";
import { Worker } from "node:worker_threads";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { CancelToken } from "./CancelToken.ts";
import { returnFreedMemory } from "./returnFreedMemory.ts";
import { type ThreadAnswer, ThreadOrder, type ThreadScript } from "./threadMessages.ts";

const logCategory = "VarnixNative.Threads";

/** In MB: what the heap of a thread may grow to when it meets large elements. Most need a tenth of it. */
export const largeHeap = Math.min(Math.max(Math.round(totalmem() / 2 ** 20 / 8), 256), 2000);

/** Threads without work for this long end, in milliseconds: each takes 20 to 50 MB. The next task starts one again. */
const restDelay = 30_000;

/** Tasks from this priority on are for idle threads: they begin while most of the threads have nothing to do. */
export const idlePriority = 100;

export interface ThreadPoolOptions {
  readonly script: ThreadScript;
  readonly size: number;
  /** In MB: how large the heap of each thread may get. */
  readonly maxHeap?: number;
  readonly maxYoungHeap?: number;
  /** How many threads stay although they have nothing to do, so that the next task needn't wait for one; 0 unless given. */
  readonly lastingCount?: number;
}

export interface TaskOptions {
  /** The waiting task with the lowest number goes first. */
  readonly priority?: number;
  /** Ends the task early. One that waits doesn't begin. */
  readonly token?: CancelToken;
  /** Tasks of one group go to the thread that had the last of them, if it is idle: it may still know something. */
  readonly group?: string;
  /**
   * Runs the task once more when its thread ends by itself, as for want of memory: a new one has more of it. Only for tasks
   * that can be repeated.
   */
  readonly mayRepeat?: boolean;
}

/**
 * Threads that work with files: each opens the files of its tasks itself, and keeps them open. A task is one message to a
 * thread and one back, and goes to a thread that is idle, if possible one that has its file open.
 *
 * Threads start when there is work for them, or with `start`. That takes up to a second, so a task never waits for a certain
 * thread: the first one that is free takes it. Threads don't keep the process alive while they are idle.
 */
export class ThreadPool {
  private readonly options: ThreadPoolOptions;
  private readonly threads: Thread[] = [];
  private readonly queue: Task[] = [];

  constructor(options: ThreadPoolOptions) {
    this.options = options;
  }

  /** Starts threads before there is work, as many as there can be unless `count` says less. */
  start(count = this.options.size): void {
    let missing = count - this.threads.filter((thread) => !thread.isResting).length;
    while (missing > 0 && this.startAnother()) missing--;
  }

  /**
   * Runs a task that needs a file. Fails with what the task throws, and with an `AbandonedError` when it is cancelled
   * before it begins.
   * @param request a record that can be copied between threads
   */
  run<T>(
    path: string,
    request: unknown,
    { priority = 0, token = new CancelToken(), group, mayRepeat = false }: TaskOptions = {},
  ): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      const task: Task = {
        path,
        request,
        priority,
        token,
        group,
        mayRepeat,
        resolve: resolve as (value: unknown) => void,
        reject,
      };
      this.enqueue(task);
      this.feed();
    });
  }

  /** Gives the tasks of a file that wait for idle threads the same priority as all others: somebody needs them now. */
  hurry(path: string): void {
    for (const task of this.queue.splice(0))
      this.enqueue(
        task.path === path && task.priority >= idlePriority
          ? { ...task, priority: task.priority - idlePriority }
          : task,
      );
    this.feed();
  }

  /** Cancels the tasks of a file. Threads close it as soon as they notice, and nobody waits for that. */
  leaveFile(path: string): void {
    this.cancelWaiting(path);
    for (const thread of this.threads) thread.startClosing(path);
    this.feed();
  }

  /**
   * Cancels the tasks of a file and returns when all threads have closed it: nothing is in the file's way any more. Blocks
   * for as long as a running task takes to notice, but not for more than two seconds.
   */
  closeFile(path: string): void {
    this.cancelWaiting(path);
    const deadline = Date.now() + 2000;
    const closings = this.threads.map((thread) => thread.startClosing(path));
    for (const closing of closings)
      if (closing && !closing.wait(deadline - Date.now()))
        Logger.logWarning(logCategory, `A thread still reads ${path} after it was closed`);
    this.feed();
  }

  /** Ends the threads. Tasks that are waiting or running fail. */
  async dispose(): Promise<void> {
    for (const { reject, path } of this.queue.splice(0)) reject(createAbortError(path));
    await Promise.all(this.threads.splice(0).map((thread) => thread.end()));
  }

  /** The task goes behind all that are as urgent. */
  private enqueue(task: Task): void {
    const after = this.queue.findIndex((waiting) => waiting.priority > task.priority);
    this.queue.splice(after < 0 ? this.queue.length : after, 0, task);
  }

  private cancelWaiting(path: string): void {
    for (const task of this.queue.splice(0)) {
      if (task.path === path) task.reject(createAbortError(path));
      else this.queue.push(task);
    }
  }

  /** Gives tasks to idle threads. For those that are left, further threads start. */
  private feed(): void {
    const starting = this.threads.filter((thread) => thread.isStarting);
    let busyCount = this.threads.filter((thread) => thread.isBusy).length;
    for (let i = 0; i < this.queue.length; ) {
      const task = this.queue[i];
      if (task.token.isCanceled) {
        this.queue.splice(i, 1);
        task.reject(createAbortError(task.path));
        continue;
      }
      if (task.priority >= idlePriority && 2 * busyCount >= this.options.size) return;
      busyCount++;
      const idle = this.findIdle(task);
      if (idle) {
        this.queue.splice(i, 1);
        idle.run(task);
        continue;
      }
      const next = starting.shift() ?? this.startAnother();
      if (!next) return;
      next.keepProcess();
      i++;
    }
  }

  private findIdle({ group, path }: Task): Thread | undefined {
    const idle = this.threads.filter((thread) => thread.isIdle);
    return idle.find((thread) => thread.hasServed(group)) ?? idle.find((thread) => thread.hasOpen(path)) ?? idle.at(0);
  }

  /** `undefined` when there are as many threads as there can be. */
  private startAnother(): Thread | undefined {
    const resting = this.threads.find((thread) => thread.isResting);
    if (!resting && this.threads.length === this.options.size) return undefined;
    const thread = resting ?? this.addThread();
    thread.start();
    return thread;
  }

  private addThread(): Thread {
    const isLasting = this.threads.length < (this.options.lastingCount ?? 0);
    const thread = new Thread(this.options, {
      isLasting,
      // Not at once: what follows from the last result may be more urgent than what waits.
      onIdle: () => setImmediate(() => this.feed()),
      onRest: () => {
        if (this.threads.every(({ isLasting, isResting }) => isLasting || isResting)) returnFreedMemory();
      },
      onLost: (task, error) => {
        if (task.mayRepeat && !task.token.isCanceled) this.enqueue({ ...task, mayRepeat: false });
        else task.reject(error);
      },
      // One task goes with it, so that a script that can't start doesn't start again and again.
      onFailedStart: (error) => this.queue.shift()?.reject(error),
    });
    this.threads.push(thread);
    return thread;
  }
}

interface Task {
  readonly path: string;
  readonly request: unknown;
  readonly priority: number;
  readonly token: CancelToken;
  readonly group: string | undefined;
  readonly mayRepeat: boolean;
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: Error) => void;
}

function createAbortError(path: string): AbandonedError {
  return new AbandonedError(`The task for ${path} was cancelled`);
}

interface ThreadRole {
  /** Whether it stays when it has nothing to do. */
  readonly isLasting: boolean;
  readonly onIdle: () => void;
  /** Called when it has ended because there was no work for it. */
  readonly onRest: () => void;
  /** Called with the task that it was running when it ended by itself. */
  readonly onLost: (task: Task, error: Error) => void;
  readonly onFailedStart: (error: Error) => void;
}

/** One thread, which can be started again after a rest, or when it broke. */
class Thread {
  private readonly options: ThreadPoolOptions;
  private readonly role: ThreadRole;
  private worker: Worker | undefined;
  /** Whether its script listens. */
  private isReady = false;
  private task: Task | undefined;
  private restTimer: NodeJS.Timeout | undefined;
  private readonly openFiles = new Set<string>();
  /** The groups of the last tasks, the newest last. */
  private readonly groups = new Set<string>();

  constructor(options: ThreadPoolOptions, role: ThreadRole) {
    this.options = options;
    this.role = role;
  }

  get isLasting(): boolean {
    return this.role.isLasting;
  }

  get isResting(): boolean {
    return !this.worker;
  }

  get isStarting(): boolean {
    return this.worker !== undefined && !this.isReady;
  }

  get isBusy(): boolean {
    return this.task !== undefined;
  }

  get isIdle(): boolean {
    return this.isReady && !this.task;
  }

  start(): void {
    this.worker ??= this.startWorker();
  }

  /** Keeps the process alive until the thread has started: a task waits for that. */
  keepProcess(): void {
    this.worker?.ref();
  }

  hasOpen(path: string): boolean {
    return this.openFiles.has(path);
  }

  hasServed(group: string | undefined): boolean {
    return group !== undefined && this.groups.has(group);
  }

  /** The thread is idle. */
  run(task: Task): void {
    this.worker?.ref();
    this.task = task;
    this.openFiles.add(task.path);
    this.noteGroup(task.group);
    const { path, request, token } = task;
    try {
      this.worker?.postMessage({ order: ThreadOrder.Run, path, request, cancelCell: token.cell });
    } catch (error) {
      this.finish()?.reject(error as Error);
    }
  }

  private noteGroup(group: string | undefined): void {
    if (group === undefined) return;
    this.groups.delete(group);
    this.groups.add(group);
    const [oldest] = this.groups;
    if (this.groups.size > 16) this.groups.delete(oldest);
  }

  /** `undefined` when the thread doesn't have the file open. */
  startClosing(path: string): Closing | undefined {
    if (!this.worker || !this.openFiles.delete(path)) return undefined;
    if (this.task?.path === path) this.task.token.cancel();
    const closing = new Closing();
    this.worker.postMessage({ order: ThreadOrder.Close, path, closedCell: closing.cell });
    return closing;
  }

  async end(): Promise<void> {
    const { worker } = this;
    this.forgetWorker();
    await worker?.terminate();
    const task = this.finish();
    clearTimeout(this.restTimer);
    task?.reject(createAbortError(task.path));
  }

  private startWorker(): Worker {
    const { script, maxHeap, maxYoungHeap } = this.options;
    const worker = new Worker(findScript(script), {
      execArgv: ["--disable-warning=ExperimentalWarning"],
      resourceLimits: { maxOldGenerationSizeMb: maxHeap, maxYoungGenerationSizeMb: maxYoungHeap },
    });
    worker.on("message", ({ isReady, log, result, error }: ThreadAnswer) => {
      if (log) {
        const write = log.isError ? Logger.logError : Logger.logWarning;
        write(log.category, log.message, log.metaData as LoggingMetaData);
        return;
      }
      if (isReady === true) this.isReady = true;
      const task = this.finish();
      if (!error) task?.resolve(result);
      else if (error.errorNumber === undefined)
        task?.reject(Object.assign(new Error(error.message), { stack: error.stack }));
      else task?.reject(new CorvaneError(error.errorNumber, error.message));
      this.role.onIdle();
    });
    // Out of memory, or a fault in the script itself: the next task gets a new thread.
    const fail = (error: Error) => {
      if (this.worker !== worker) return;
      const hasStarted = this.isReady;
      this.forgetWorker();
      const task = this.finish();
      if (task) this.role.onLost(task, error);
      if (!hasStarted) this.role.onFailedStart(error);
      this.role.onIdle();
    };
    worker.on("error", (error) => {
      Logger.logError(logCategory, error);
      fail(error as Error);
    });
    worker.on("exit", (code) => fail(new Error(`A thread has ended by itself, with code ${code}`)));
    // After the listeners, which keep the process alive.
    worker.unref();
    return worker;
  }

  private finish(): Task | undefined {
    const { task } = this;
    this.task = undefined;
    this.worker?.unref();
    this.restLater();
    return task;
  }

  private restLater(): void {
    if (this.role.isLasting) return;
    clearTimeout(this.restTimer);
    this.restTimer = setTimeout(() => {
      if (!this.isIdle) return;
      const { worker } = this;
      this.forgetWorker();
      void worker?.terminate().then(this.role.onRest);
    }, restDelay).unref();
  }

  private forgetWorker(): void {
    this.worker = undefined;
    this.isReady = false;
    this.openFiles.clear();
    this.groups.clear();
  }
}

/** Blocks the caller until a thread has closed a file. */
class Closing {
  readonly cell = new Int32Array(new SharedArrayBuffer(4));

  /** False when the time is up. */
  wait(milliseconds: number): boolean {
    return Atomics.wait(this.cell, 0, 0, Math.max(0, milliseconds)) !== "timed-out";
  }
}

/**
 * Returns the path of a thread's script: in `src/native/threads` in the sources; in the built host, in a folder beside
 * `threads`.
 */
function findScript({ source, bundle }: ThreadScript): URL {
  return import.meta.url.endsWith(".ts")
    ? new URL(`../../${source}`, import.meta.url)
    : new URL(`../${bundle}`, import.meta.url);
}
