import { randomUUID } from "node:crypto";
import { hostname } from "node:os";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { CloudStorage } from "./CloudStorage.ts";

/** How long a lock lasts without being renewed, in milliseconds: its holder may have lost the network, or power. */
const lease = 5 * 60_000;
const renewal = 60_000;

interface Holder {
  readonly user: string;
  /** Unique among the locks of one user. */
  readonly id: string;
  readonly host: string;
  readonly processId: number;
  /** In milliseconds since 1970. */
  readonly expires: number;
}

interface HeldLock {
  readonly holder: Holder;
  /** The state of the record, as we left it. */
  state: string;
}

/** The lock of a container, which one user at a time may hold: a record that runs out unless its holder renews it. */
export class WriteLock {
  private readonly storage: CloudStorage;
  private held: HeldLock | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(storage: CloudStorage) {
    this.storage = storage;
  }

  get isHeld(): boolean {
    return this.held !== undefined;
  }

  /** Throws with `QO_SQLITE_BUSY` when it is taken. */
  async acquire(user: string): Promise<void> {
    const record = await this.storage.readRecord("lock");
    const other = holderOf(record?.text);
    if (other) throw busy(`It is locked by ${other.user}`);
    const holder = { user, id: randomUUID(), host: hostname(), processId: process.pid, expires: Date.now() + lease };
    const written = await this.storage.writeRecord("lock", JSON.stringify(holder), record?.state);
    if (!written) throw busy("Somebody else has just locked it");
    this.held = { holder, state: written.state };
    this.timer = setInterval(() => this.renew().catch(() => {}), renewal).unref();
  }

  /** Throws when another user has the lock now. Without an answer of the store, it may still be ours. */
  async renew(): Promise<void> {
    const { held } = this;
    if (!held) throw busy("The write lock is not held");
    if (await this.replace(held, { ...held.holder, expires: Date.now() + lease })) return;
    if (this.held !== held) return;
    this.forget();
    throw busy("The write lock ran out, and somebody else has taken it");
  }

  async release(): Promise<void> {
    const { held } = this;
    this.forget();
    if (held) await this.replace(held, {});
  }

  /** Returns whether the lock was still ours. */
  private async replace(held: HeldLock, holder: Partial<Holder>): Promise<boolean> {
    for (let { state } = held; ; ) {
      const written = await this.storage.writeRecord("lock", JSON.stringify(holder), state);
      if (written) {
        held.state = written.state;
        return true;
      }
      // We may have changed it ourselves: with a renewal just now, or with one whose answer got lost.
      const record = await this.storage.readRecord("lock");
      if (!record || record.state === state || holderOf(record.text)?.id !== held.holder.id) return false;
      state = record.state;
    }
  }

  /** Leaves the lock to run out. */
  forget(): void {
    clearInterval(this.timer);
    this.held = undefined;
  }

  /** The user who holds the lock. */
  async queryHolder(): Promise<string | undefined> {
    return this.held?.holder.user ?? holderOf((await this.storage.readRecord("lock"))?.text)?.user;
  }
}

function busy(message: string): CorvaneError {
  return new CorvaneError(DbResult.QO_SQLITE_BUSY, message);
}

/** `undefined` when the lock is free, has run out, or was left by a process of this machine that has ended. */
function holderOf(text: string | undefined): Holder | undefined {
  const holder: Partial<Holder> = text ? JSON.parse(text) : {};
  if (!holder.user || !((holder.expires ?? 0) > Date.now())) return undefined;
  return holder.host === hostname() && !isRunning(holder.processId ?? 0) ? undefined : (holder as Holder);
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    // The process of another user may not be touched, but it is there.
    return error instanceof Error && "code" in error && error.code === "EPERM";
  }
}
