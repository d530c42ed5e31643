import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { EditTxnError } from "#common/errors/EditTxnError.ts";

/**
 * Takes what follows from other changes while these are being saved. It is saved with them, and nobody can write
 * through it at any other time.
 */
export class IndirectTxn extends EditTxn {
  private isOpenNow = false;

  constructor(varnix: VarnixDb) {
    super(varnix, "indirect");
  }

  get isOpen(): boolean {
    return this.isOpenNow;
  }

  /** Can be written through until the operation ends. */
  open(operation: () => void): void {
    this.isOpenNow = true;
    try {
      operation();
    } finally {
      this.isOpenNow = false;
    }
  }

  override verifyWriteable(): void {
    if (!this.isOpen) EditTxnError.throwError("not-active", "EditTxn is not active", this.varnix.key);
  }

  override start(): never {
    throw new Error("IndirectTxn cannot be started");
  }

  override end(): never {
    throw new Error("IndirectTxn cannot be ended");
  }

  override saveChanges(): never {
    throw new Error("IndirectTxn is saved with the changes that it follows");
  }

  override abandonChanges(): never {
    throw new Error("IndirectTxn is abandoned with the changes that it follows");
  }
}
