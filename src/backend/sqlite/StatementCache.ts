import { LRUMap } from "#core/collections/LRUCache.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { using } from "#core/disposal/using.ts";

export interface CachedStatement extends IDisposable {
  readonly sql: string;
  readonly isPrepared: boolean;
  reset(): void;
  clearBindings(): void;
}

/**
 * Prepared statements that are not in use, by their text. A statement that is taken out isn't shared until it is given
 * back.
 */
export class StatementCache<S extends CachedStatement> {
  /** Goes up with each `clear`: what was lent before fits the database no longer. */
  generation = 0;
  private readonly statements: LRUMap<string, S>;

  constructor(limit = 40) {
    this.statements = new LRUMap(limit);
  }

  get size(): number {
    return this.statements.size;
  }

  /** Takes a statement back; it is disposed when there is another one with its text. */
  addOrDispose(statement: S): void {
    if (!statement.isPrepared) throw new Error("Only prepared statements can be kept");
    const { statements } = this;
    if (statements.limit < 1 || statements.get(statement.sql)) {
      statement.dispose();
      return;
    }
    if (statements.size >= statements.limit) statements.shift()?.[1].dispose();
    statement.reset();
    statement.clearBindings();
    statements.set(statement.sql, statement);
  }

  findAndRemove(sql: string): S | undefined {
    return this.statements.delete(sql);
  }

  /** Runs `action` with a statement of this text, which is made when there is none at hand, and takes it back. */
  withStatement<T>(sql: string, prepare: () => S, action: (statement: S) => T): T {
    const { generation } = this;
    const statement = this.findAndRemove(sql) ?? prepare();
    const release = () => {
      if (statement.isPrepared && this.generation === generation) this.addOrDispose(statement);
      else statement.dispose();
    };
    return using({ dispose: release }, () => action(statement));
  }

  clear(): void {
    this.generation++;
    for (const [, statement] of this.statements) statement.dispose();
    this.statements.clear();
  }
}
